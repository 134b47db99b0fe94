/*
 * Renders the badge of a goal run as a plain span, or as a button once a click handler is given.
 * Attributes and content are built once and go to both forms, so the two differ only in how they
 * take the mouse. The state's word is looked up through the key table and translated, and
 * goalColorVariables puts the run's colours on the outer element as style variables.
 */
import type { GoalParticipantState } from '../../shared/autopilot/goalRuns';
import { t } from '../../shared/language';
import './AutopilotGoalBadge.css';
import { tooltip } from '../layers/tooltip';
import { goalColorVariables } from './goalColors';

export const PARTICIPANT_STATE_KEY: Record<GoalParticipantState, string> = {
  idle: 'autopilot.participant.idle',
  working: 'autopilot.participant.working',
  steering: 'autopilot.participant.steering',
  waiting_worktree: 'autopilot.participant.waitingWorktree',
  waiting_user: 'autopilot.participant.waitingUser',
  settled: 'autopilot.participant.settled',
  exited: 'autopilot.participant.exited',
};

export interface AutopilotGoalBadgeProps {
  tag: string;
  colorKey: string;
  goalText?: string;
  participantState?: GoalParticipantState;
  /**
   * Only being above zero matters: 1 and 5 both show a single "!".
   */
  pendingCount?: number;
  /** Leaves the state to the tooltip. */
  compact?: boolean;
  onClick?: () => void;
  testId?: string;
}

/** Shows that a session takes part in a goal run, in the run's colours. */
export function AutopilotGoalBadge(props: AutopilotGoalBadgeProps) {
  const { tag, colorKey, goalText, participantState, pendingCount = 0, compact, onClick, testId } = props;
  const state = participantState && t(PARTICIPANT_STATE_KEY[participantState]);
  // Missing pieces are dropped before joining, so no separator is left hanging. Tag "A1", state
  // "Working" and text "Fix login" give "A1 · Working — Fix login"; without a state it is "A1 —
  // Fix login".
  const title = [[tag, state].filter(Boolean).join(' · '), goalText].filter(Boolean).join(' — ');
  const attributes = {
    className: 'ui-goal-badge',
    style: goalColorVariables(colorKey),
    'data-goal-tag': tag,
    'data-goal-color': colorKey,
    'data-testid': testId,
    ...tooltip(title),
  };
  const content = (
    <>
      <span className="ui-goal-badge-square" />
      <span className="ui-goal-badge-tag">{tag}</span>
      {!compact && state && <span className="ui-goal-badge-state">{state}</span>}
      {pendingCount > 0 && (
        <span className="ui-goal-badge-pending" {...tooltip(t('autopilot.decision.pendingHint'))}>
          !
        </span>
      )}
    </>
  );
  if (!onClick) return <span {...attributes}>{content}</span>;
  return (
    <button
      type="button"
      {...attributes}
      // What lies beneath must not be selected as well.
      onMouseDown={(event) => event.stopPropagation()}
      onClick={(event) => {
        // A click is an event of its own, so stopping the mouse press above does not keep it from
        // a surrounding row's click handler.
        event.stopPropagation();
        onClick();
      }}
    >
      {content}
    </button>
  );
}
