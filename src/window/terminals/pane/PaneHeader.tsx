/*
 * Draws the two lines above a terminal: name, places and open question first, then goal, state,
 * answers and tools. Session, status and goal come down from the pane, while Places reads projects
 * and worktrees from atoms and Answers asks useAnswer about the session. Whatever hands the
 * keyboard back to the terminal goes through onFocus, which also runs after an answer given by
 * button.
 */
import { useAtomValue } from 'jotai';
import { Check, CornerDownLeft, X } from 'lucide-react';
import { say } from '../../../shared/language';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import {
  AgentPill,
  AutopilotGoalBadge,
  Button,
  STATUS_META,
  StatusGlyph,
  TerminalStatus,
  tooltip,
} from '../../../ui';
import { useFrameActions } from '../../frame/actions';
import type { SessionGoal } from '../../frame/cells';
import { useAnswer } from '../../frame/useAnswer';
import { projectsAtom } from '../../state/projects/projects';
import { resolveSessionProjectId } from '../../state/sessions/sessionProject';
import { CwdPath } from '../../worktrees/CwdPath';
import { WorktreeChip } from '../../worktrees/WorktreeChip';
import { worktreeOfFolder, worktreeOverviewsAtom } from '../../worktrees/worktreeWatch';
import './PaneHeader.css';
import { PaneName } from './PaneName';
import { PaneTools } from './PaneTools';

interface PaneHeaderProps {
  session: WorkspaceSession;
  /**
   * The pane passes 'starting' as long as the session has no last status.
   */
  status: PtyStatus;
  /**
   * True for needs_attention as well as waiting_permission. The first shows only the question; the
   * answer buttons appear for the second alone.
   */
  isAsking: boolean;
  /**
   * Without a goal the badge is left out.
   */
  goal: SessionGoal | undefined;
  /** Gives the keyboard back to the terminal. */
  onFocus: () => void;
  /**
   * Works as a switch: TerminalPane closes the search if it is open already.
   */
  onSearch: () => void;
}

/** Who works here and where; how it goes, and what can be done. */
export function PaneHeader({ session, status, isAsking, goal, onFocus, onSearch }: PaneHeaderProps) {
  const { openAutopilot } = useFrameActions();
  // An empty snippet falls back too, so the button is never without a text.
  const question = session.lastPromptSnippet || 'Answer in terminal';
  return (
    <header className="pane-header">
      <div className="pane-header-line">
        <AgentPill agent={session.agentType} />
        <PaneName session={session} />
        <Places session={session} />
        {isAsking && (
          <button
            type="button"
            className="pane-prompt"
            data-testid="pane-prompt"
            data-outside-text
            {...tooltip(question)}
            onClick={onFocus}
          >
            {question}
          </button>
        )}
      </div>
      <div className="pane-header-line">
        {goal && (
          <AutopilotGoalBadge
            {...goal}
            pendingCount={goal.pendingDecisionCount}
            compact
            onClick={() => openAutopilot(goal.id)}
            testId={`pane-autopilot-goal-${session.id}`}
          />
        )}
        <State status={status} isShell={session.agentType === 'shell'} />
        {status === 'waiting_permission' && <Answers session={session} onAnswered={onFocus} />}
        <PaneTools session={session} onSearch={onSearch} />
      </div>
    </header>
  );
}

/**
 * Subscribes to the atoms here and not in PaneHeader, so a change to projects or worktrees does
 * not by itself draw the whole header again.
 */
function Places({ session }: { session: WorkspaceSession }) {
  const { cwd } = session;
  const projects = useAtomValue(projectsAtom);
  const projectId = resolveSessionProjectId(session, projects);
  // The path is empty when no project in the list has the resolved id. The worktree lookup and
  // CwdPath get a string either way, and the chip is left out if no worktree is found.
  const projectPath = projects.find(({ id }) => id === projectId)?.path ?? '';
  const worktree = worktreeOfFolder(useAtomValue(worktreeOverviewsAtom), projectPath, cwd);
  return (
    <div className="pane-places">
      {worktree && <WorktreeChip {...worktree} cwd={cwd} />}
      <CwdPath cwd={cwd} projectPath={projectPath} testId="pane-cwd" />
    </div>
  );
}

/** The word lies over its glyph, so that the glyph is left where there is no room for the word. */
function State({ status, isShell }: { status: PtyStatus; isShell: boolean }) {
  // Both children show the same status. The glyph is hidden from screen readers, as it would only
  // repeat the word.
  return (
    <div className="pane-state">
      <TerminalStatus status={status} isShell={isShell} />
      <span
        className={`ui-status ui-status--${STATUS_META[status].tone} pane-state-glyph`}
        aria-hidden="true"
      >
        <StatusGlyph status={status} size={14} />
      </span>
    </div>
  );
}

/**
 * Drawn only while the status is waiting_permission. With a prompt at hand it offers approval and
 * denial; otherwise a single button leads to the terminal, where the user answers by typing.
 */
function Answers({ session, onAnswered }: { session: WorkspaceSession; onAnswered: () => void }) {
  const { hasPrompt, isResting, answer } = useAnswer(session.id);
  if (!hasPrompt) {
    return (
      <Button
        look="answer"
        size="small"
        className="pane-answer"
        icon={<CornerDownLeft />}
        tooltip={say('Answer in terminal')}
        onClick={onAnswered}
      >
        {say('Answer')}
      </Button>
    );
  }
  // Both buttons share isResting, so neither can be pressed while it is true.
  return (
    <>
      <Button
        look="answer"
        size="small"
        className="pane-answer"
        icon={<Check />}
        disabled={isResting}
        tooltip={say('Approve the request shown in this terminal')}
        onClick={() => {
          // The answer is not awaited: the keyboard goes back to the terminal within the same
          // click, whatever becomes of the answer later.
          void answer('approve');
          onAnswered();
        }}
      >
        {say(' Approve')}
      </Button>
      <Button
        size="small"
        className="pane-answer"
        icon={<X />}
        disabled={isResting}
        tooltip={say('Deny the request shown in this terminal')}
        onClick={() => {
          // As with approval, the keyboard returns without waiting for the answer to settle.
          void answer('deny');
          onAnswered();
        }}
      >
        {say(' Deny')}
      </Button>
    </>
  );
}
