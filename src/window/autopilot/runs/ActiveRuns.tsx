/*
 * Draws one card for each run in activeRunsAtom, and nothing at all when there is none. The list
 * settles two things for its cards: which one is selected and scrolls itself into view, and which
 * one offers the first focus. Each card hands its run on to the controls, the participants and the
 * gate results, but gives the decisions only the run's id. The controls read from atoms which run
 * is being continued or stopped, so the cards need not pass that state around.
 */
import { useAtomValue } from 'jotai';
import { Clock, FileText, GitBranch, Play } from 'lucide-react';
import { memo, useEffect, useRef } from 'react';
import type { GoalParticipant, GoalParticipantState } from '../../../shared/autopilot/goalRuns';
import { t } from '../../../shared/language';
import {
  AgentMark,
  AutopilotGoalBadge,
  Button,
  Chip,
  Count,
  type GlyphStatus,
  goalColorVariables,
  PARTICIPANT_STATE_KEY,
  StatusGlyph,
  Tag,
  tooltip,
} from '../../../ui';
import { RunDecisions } from '../decisions/Decisions';
import { FreedomTags, GateResults } from '../marks';
import { useAutopilot } from '../state/context';
import { isAutopilotOpenAtom, selectedReportIdAtom, showReport } from '../state/dialog';
import { activeRunsAtom } from '../state/lists';
import { useOpenTerminal } from '../state/useOpenTerminal';
import './ActiveRuns.css';
import { continuingIdAtom, handleContinueGoal, stoppingIdAtom } from './actions';
import { ReviewerFailure, RunDuration, type RunProps, StopButton } from './runMarks';

const GATE_ROWS_WITHOUT_PLAN = 3;

/**
 * Typed by GoalParticipantState, so a new state does not compile until it has a glyph here.
 * Participant looks the glyph up directly, without the fallback that nameOf gives for unknown
 * words.
 */
const GLYPHS: Record<GoalParticipantState, GlyphStatus> = {
  idle: 'waiting_input',
  working: 'running',
  steering: 'starting',
  waiting_worktree: 'starting',
  waiting_user: 'needs_attention',
  settled: 'completed',
  exited: 'exited',
};

/** A card for each goal that is being worked on. */
export function ActiveRuns() {
  const runs = useAtomValue(activeRunsAtom);
  const selectedId = useAtomValue(selectedReportIdAtom);
  if (runs.length === 0) return null;
  // The focus needs a card even if the selected run is not active. With active runs a and b and c
  // selected, a gets the focus, yet no card counts as selected and none scrolls. The return above
  // ensures that runs[0] exists.
  const meant = runs.find(({ id }) => id === selectedId) ?? runs[0];
  return (
    <section className="active-runs" data-testid="autopilot-active-goals-section">
      <h3 className="autopilot-heading">
        {t('autopilot.activeGoals.title')}
        <Count>{runs.length}</Count>
      </h3>
      {runs.map((run) => (
        <RunCard key={run.id} run={run} isSelected={run.id === selectedId} hasFirstFocus={run === meant} />
      ))}
    </section>
  );
}

interface CardProps extends RunProps {
  /** The dialog was opened for this run, or has just started it. */
  isSelected: boolean;
  /**
   * True for one card of the list. It ends as data-autofocus on the report button, where false is
   * turned into undefined: React would write a false data attribute out as "false", and the
   * attribute would still be there.
   */
  hasFirstFocus: boolean;
}

/**
 * Thanks to memo, a change in one run does not draw the other cards again. This holds only as long
 * as an unchanged run keeps its object, and a run changed in place would not be redrawn.
 */
const RunCard = memo(function RunCard({ run, isSelected, hasFirstFocus }: CardProps) {
  const card = useRef<HTMLElement>(null);
  // Depends on isSelected alone, so later updates of the run do not pull the user back to this
  // card. With "nearest", a card that is already in view stays where it is.
  useEffect(() => {
    if (isSelected) card.current?.scrollIntoView({ block: 'nearest' });
  }, [isSelected]);
  const { advancedPlan: plan, advancedState: state } = run;
  // Shows as many of the last gate records as the plan has gates: four gates give the last four.
  // The operator must be || and not ??, because a plan with an empty gate list would give
  // slice(-0), which is the whole history instead of three rows.
  const gateRows = plan?.gates.length || GATE_ROWS_WITHOUT_PLAN;
  return (
    <article
      ref={card}
      className="active-run"
      style={goalColorVariables(run.colorKey)}
      data-testid={`active-goal-card-${run.tag}`}
    >
      <div className="active-run-body">
        <header className="autopilot-line">
          <div className="autopilot-line active-run-marks">
            <AutopilotGoalBadge tag={run.tag} colorKey={run.colorKey} />
            <h4>{run.projectName}</h4>
            {run.mode === 'advanced' && (
              <Tag tone="accent">{plan ? `ADVANCED · v${plan.planVersion}` : 'ADVANCED'}</Tag>
            )}
            {state && state.phase !== 'idle' && <Tag tone="ask">{state.phase.toUpperCase()}</Tag>}
            <FreedomTags run={run} />
          </div>
          <Controls run={run} hasFirstFocus={hasFirstFocus} />
        </header>
        <p className="autopilot-goal">{run.goal}</p>
        <ReviewerFailure run={run} />
        <div className="autopilot-line">
          {run.participants.map((participant) => (
            <Participant key={participant.sessionId} participant={participant} />
          ))}
        </div>
        <GateResults results={state?.gateHistory.slice(-gateRows) ?? []} />
      </div>
      <RunDecisions goalRunId={run.id} />
    </article>
  );
});

function Controls({ run, hasFirstFocus }: Omit<CardProps, 'isSelected'>) {
  const window = useAutopilot();
  // Continue is disabled for the run that is itself being continued or stopped. The buttons of
  // other runs stay enabled meanwhile.
  const busyIds = [useAtomValue(continuingIdAtom), useAtomValue(stoppingIdAtom)];
  return (
    <div className="autopilot-line autopilot-end">
      <Chip icon={<Clock />}>
        <RunDuration run={run} />
      </Chip>
      <Button
        size="small"
        icon={<FileText />}
        data-autofocus={hasFirstFocus || undefined}
        onClick={() => showReport(window.store, run.id)}
      >
        {t('autopilot.viewLiveReport')}
      </Button>
      <Button
        size="small"
        icon={<Play />}
        data-testid={`continue-goal-btn-${run.tag}`}
        disabled={busyIds.includes(run.id)}
        onClick={() => handleContinueGoal(window, run.id)}
      >
        {t('autopilot.continueGoal')}
      </Button>
      <StopButton run={run} testId={`stop-goal-btn-${run.tag}`} />
    </div>
  );
}

/**
 * The whole participant is one button that opens the terminal of its session. The state appears
 * three times: as data-state for the styles, as a glyph and as text.
 */
function Participant({ participant }: { participant: GoalParticipant }) {
  const { sessionId, agentType, title, worktreeLabel, state, cwd } = participant;
  const openTerminal = useOpenTerminal(isAutopilotOpenAtom);
  return (
    <button
      type="button"
      className="active-run-agent"
      data-state={state}
      {...tooltip(cwd)}
      onClick={() => openTerminal(sessionId)}
    >
      <AgentMark agent={agentType} size={13} />
      <b className="autopilot-name">{title}</b>
      {worktreeLabel && <Chip icon={<GitBranch />}>{worktreeLabel}</Chip>}
      <StatusGlyph status={GLYPHS[state]} size={13} />
      {t(PARTICIPANT_STATE_KEY[state])}
    </button>
  );
}
