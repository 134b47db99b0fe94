/*
 * Draws one session as a card: its name or the rename field, its tools, its facts, and the
 * permission bar while it waits for an answer. Shared atoms supply the selection, the goal, the
 * chosen card items and the id being renamed; changes go out through the frame actions. A click on
 * the card opens the session, so controls inside it that mean something else must keep their
 * clicks from reaching it. Status and title come from the session prop.
 */
import { atom, useAtom, useAtomValue } from 'jotai';
import { Columns2 } from 'lucide-react';
import { type ComponentType, memo, useEffect, useMemo, useRef } from 'react';
import { agentProfileOf } from '../../../shared/agents/profiles';
import { say } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import {
  AgentMark,
  AutopilotGoalBadge,
  classNames,
  goalColorVariables,
  IconButton,
  STATUS_META,
  STATUS_NEEDS_USER,
  Tag,
  TerminalStatus,
  tooltip,
} from '../../../ui';
import { activeSessionIdAtom, layoutModeAtom, workbenchViewAtom } from '../../state/cells';
import { effectiveVisibleIdsAtom } from '../../state/sessions/sessionLists';
import { useFrameActions } from '../actions';
import { renamingSessionIdAtom, sessionActiveGoalMapAtom } from '../cells';
import { AgentSessionActions } from './AgentSessionActions';
import { terminalCardItemsAtom } from './cardItems';
import { PermissionBar } from './PermissionBar';
import { RenameField } from './RenameField';
import './SessionCard.css';

/** Shows where a session works: its branch and its folder, each only when asked for. */
export type SessionPlace = ComponentType<{
  session: WorkspaceSession;
  projectPath: string;
  /**
   * Both flags come from the items the user chose for the cards. The component is rendered even
   * when both are false, so it has to cope with having nothing to show.
   */
  branch: boolean;
  folder: boolean;
}>;

interface SessionCardProps {
  session: WorkspaceSession;
  project: EnrichedProject;
  SessionPlace: SessionPlace;
}

/** One terminal. White ground is selected, a left bar is a goal run, amber is a question. */
export const SessionCard = memo(function SessionCard({ session, project, SessionPlace }: SessionCardProps) {
  const actions = useFrameActions();
  const { isActive, isOnStage } = useStagePlace(session.id);
  const items = useAtomValue(terminalCardItemsAtom);
  // Undefined when the session takes part in no goal; the bar, the color variables, the data
  // attributes and the badge then all drop out together.
  const goal = useAtomValue(sessionActiveGoalMapAtom).get(session.id);
  // One id for the whole window, so at most one session is being renamed, and starting on another
  // card ends the first one's field. Both the double click on the name and the menu entry set it.
  const [renamingId, setRenamingId] = useAtom(renamingSessionIdAtom);
  // A session that has not reported a status yet is shown as starting.
  const status = session.lastStatus ?? 'starting';
  const isAsking = status === 'waiting_permission';
  const card = useRef<HTMLDivElement>(null);
  // Runs on mount and when isActive changes, so a card that is already active does not scroll
  // again on later renders. 'nearest' moves the list only as far as needed and not at all if the
  // card is in full view.
  useEffect(() => {
    // What lies under the pointer stays there, for the second press of a double one.
    if (isActive && !card.current?.matches(':hover')) card.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  // The name button has no click handler of its own; its click bubbles to the card. detail counts
  // the presses: 0 from the keyboard and 1 from a single press open the session, while 2 is left
  // to onDoubleClick. That is how the keyboard opens a session through the name.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the name inside is the button for the keyboard
    // biome-ignore lint/a11y/noStaticElementInteractions: the name inside is the button for the keyboard
    <div
      ref={card}
      className={classNames('session-card', isOnStage && 'selected', isAsking && 'asking', goal && 'in-goal')}
      style={goal && goalColorVariables(goal.colorKey)}
      data-session-id={session.id}
      data-goal-tag={goal?.tag}
      data-goal-color={goal?.colorKey}
      // The second press of a double one is for the name.
      onClick={({ detail }) => detail < 2 && actions.openSession(session.id)}
    >
      <div className="session-card-head">
        <AgentMark agent={session.agentType} needsUser={STATUS_NEEDS_USER.has(status)} />
        {renamingId === session.id ? (
          <RenameField
            title={session.title}
            onCommit={(title) => actions.handleRenameSession(session.id, title)}
            onClose={() => setRenamingId(null)}
          />
        ) : (
          <button
            type="button"
            className="session-card-name"
            aria-current={isActive || undefined}
            {...tooltip(
              say('{p0} (Double-click to rename · CWD: {p1})', { p0: session.title, p1: session.cwd }),
            )}
            onDoubleClick={() => setRenamingId(session.id)}
          >
            {session.title}
          </button>
        )}
        <SplitButton sessionId={session.id} />
        <AgentSessionActions
          sessionId={session.id}
          title={session.title}
          isShell={session.agentType === 'shell'}
          onAction={(action) => {
            // After these two branches the type is narrowed to handover, copy and summary, which
            // is what openAgentResult receives.
            if (action === 'rename') setRenamingId(session.id);
            else if (action === 'terminate') actions.handleCloseSession(session.id);
            else actions.openAgentResult(session.id, action);
          }}
        />
      </div>
      <div className="session-card-facts">
        <TerminalStatus status={status} isShell={session.agentType === 'shell'} compact />
        {items.includes('status_text') && <span>{STATUS_META[status].label()}</span>}
        {goal && (
          <AutopilotGoalBadge
            tag={goal.tag}
            colorKey={goal.colorKey}
            goalText={goal.goalText}
            participantState={goal.participantState}
            pendingCount={goal.pendingDecisionCount}
            compact
            onClick={() => actions.openAutopilot(goal.id)}
          />
        )}
        {items.includes('agent_badge') && <Tag>{agentProfileOf(session.agentType).badgeText}</Tag>}
        <SessionPlace
          session={session}
          projectPath={project.path}
          branch={items.includes('branch')}
          folder={items.includes('cwd')}
        />
      </div>
      {isAsking && <PermissionBar session={session} />}
    </div>
  );
});

/** Another view or selection draws only the cards anew that look different then. */
function useStagePlace(sessionId: string) {
  // Memoized because useAtomValue needs the same atom from one render to the next; atoms created
  // in each render would be new ones every time. They yield booleans, and a card is drawn anew
  // only when its boolean changes: going from session A to B flips the value for A and B, and the
  // other cards keep false.
  const [isActiveAtom, isOnStageAtom] = useMemo(() => {
    const isActive = atom((get) => get(activeSessionIdAtom) === sessionId);
    // Needs both the selection and the coding area. In another view the active card therefore
    // keeps aria-current but loses the selected look.
    return [isActive, atom((get) => get(isActive) && get(workbenchViewAtom) === 'coding-area')];
  }, [sessionId]);
  return { isActive: useAtomValue(isActiveAtom), isOnStage: useAtomValue(isOnStageAtom) };
}

function SplitButton({ sessionId }: { sessionId: string }) {
  const { handleToggleSplitVisibility } = useFrameActions();
  // Read before the early return below, since hooks have to run in the same order on each render,
  // whatever the layout mode is.
  const isShown = useAtomValue(effectiveVisibleIdsAtom).includes(sessionId);
  if (useAtomValue(layoutModeAtom) === 'tabs') return null;
  return (
    <IconButton
      size="row"
      label={
        isShown ? say('Visible in split — click to hide from split') : say('Click to show in split view')
      }
      icon={<Columns2 />}
      aria-pressed={isShown}
      onClick={(event) => {
        // Otherwise the click would bubble to the card and open the session as well as toggling
        // its place in the split.
        event.stopPropagation();
        handleToggleSplitVisibility(sessionId);
      }}
    />
  );
}
