import type { PtyStatus } from '../../../shared/terminals/records';
import { truncateText } from '../../models/answers/text';
import { withoutSpace } from '../../terminals/monitor/screen/composer';
import { tryCorrelateClarificationResponse } from '../asking/answer';
import { processQueuedClarification } from '../asking/delivery';
import {
  activeClarificationForTarget,
  cancelClarificationsForTarget,
  wakeWaitingPeersInProject,
} from '../context/clarifications';
import {
  currentInstruction,
  markDelivery,
  recordResult,
  setWorkMessage,
  setWorkSummary,
} from '../context/sharedContext';
import { pickFreshTurnResultSummary, recordTurnResult, shownTurn } from '../context/turnResult';
import { wakeWorktreePeers } from '../runs/worktreePeers';
import { hasActiveCancellation } from '../screen/cancellation';
import { QUESTION_MAX_ROWS, type Rows } from '../screen/excerpts';
import { looksLikeQuestion } from '../screen/questions';
import type { Autopilot, Terminal } from '../state/autopilot';
import { autoResolveDecisionsForSession } from '../state/decisions';
import { MAX_WORK_SUMMARY_CHARS, type SharedContext } from '../state/records';
import { participantOf } from '../state/registry';

const GIVEN_BACK_LETTERS = 60;

/**
 * Books what an agent that has become idle has done, and closes its books. True when it has ended a turn by itself: then
 * it is to hear what comes next.
 */
export function takeInTurnEnd(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  { status, wasRunning }: { status: PtyStatus; wasRunning: boolean },
): boolean {
  const sessionId = session.id;
  const s = autopilot.state(sessionId);
  const rows = session.readRows(QUESTION_MAX_ROWS);
  // Only the watchdog asks the user about an agent that works; the end of its turn has answered that.
  if (wasRunning)
    autoResolveDecisionsForSession(autopilot, sessionId, 'resolved_in_terminal', 'Agent ended its turn');
  if (hasActiveCancellation(rows, s) || isGivenBack(autopilot, session, context)) {
    takeInCancellation(autopilot, context);
    return false;
  }
  const isStillStopped = s.isStillStopped(session);
  // Beside a task in the background Claude Code 2.1.358 goes on reporting work, but it tells what it has said.
  const isDone = status === 'completed' || session.toldReply() !== undefined;
  if (wasRunning && isDone && !isStillStopped) s.noteUnstopped();
  if (!isStillStopped) noteUsersTurnDone(autopilot, session, context, wasRunning);
  const isAnswer = takeInAnswer(autopilot, session, context, rows);
  const hasWorked = s.sawWork;
  s.sawWork = false;
  s.owesEarlierTurn = false;
  if (!isAnswer) {
    const isAwaited = activeClarificationForTarget(autopilot, sessionId)?.status === 'sent';
    const clarificationCorrelated = isAwaited ? false : undefined;
    autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, clarificationCorrelated });
    if (hasWorked || (isStillStopped && wasRunning))
      recordTurn(autopilot, session, context, { status, wasRunning }, rows);
    showIdle(autopilot, sessionId, { freesWorktree: !hasWorked });
  }
  processQueuedClarification(autopilot, session);
  return hasWorked && !isStillStopped;
}

function takeInCancellation(autopilot: Autopilot, context: SharedContext): void {
  const { sessionId } = context;
  const s = autopilot.state(sessionId);
  s.sawWork = false;
  s.lastUserInputSubmitted = false;
  recordCancellation(context, 'dashboard.work.cancelled', 'User interrupted or cancelled the turn');
  cancelClarificationsForTarget(autopilot, sessionId, 'Turn interrupted/cancelled');
  autopilot.bumpProjectSteeringRev(sessionId);
  autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, userCancelled: true });
  showIdle(autopilot, sessionId, { freesWorktree: true });
  autopilot.changed.sharedContexts();
}

export function recordCancellation(
  context: SharedContext,
  key: 'dashboard.work.cancelled' | 'dashboard.work.interrupted',
  summary: string,
): void {
  context.cancelled = true;
  markDelivery(context.instructions, 'cancelled');
  setWorkMessage(context, key);
  recordResult(context, { outcome: 'cancelled', summary, verified: true });
}

/** Claude Code puts a prompt back into its input box that the user stops before it has said anything. */
function isGivenBack(autopilot: Autopilot, session: Terminal, context: SharedContext): boolean {
  const prompt = withoutSpace(currentInstruction(context)?.text ?? '').slice(0, GIVEN_BACK_LETTERS);
  const isStopped = autopilot.state(session.id).usersKey?.hold === 'rest';
  return isStopped && prompt !== '' && session.inputBox()?.text.startsWith(prompt) === true;
}

/** What the user has submitted is done, perhaps too fast to be seen: the Autopilot need not stay out any longer. */
function noteUsersTurnDone(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  wasRunning: boolean,
): void {
  const s = autopilot.state(session.id);
  const hasWorked = wasRunning || s.sawWork || session.workSeq() > s.lastUserInputWorkSeq;
  if (!s.usersKey || !s.lastUserInputSubmitted || context.cancelled || !hasWorked) return;
  if (session.hasActiveDraft() || session.hasPendingSubmit()) return;
  if (!s.sawWork) s.openBooks(s.lastUserInputWorkSeq, s.usersKey.at);
  s.usersKey = undefined;
  s.lastUserInputSubmitted = false;
  const latest = context.instructions.at(-1);
  if (latest?.source === 'user') markDelivery([latest], 'confirmed');
}

/** True when the turn has answered another agent's question. That is no work, and is not reviewed as such. */
export function takeInAnswer(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  rows: Rows,
): boolean {
  if (!tryCorrelateClarificationResponse(autopilot, session, context, rows)) return false;
  const s = autopilot.state(session.id);
  autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId: session.id, clarificationCorrelated: true });
  s.sawWork = false;
  s.allowTurnReview();
  showIdle(autopilot, session.id, { freesWorktree: true });
  return true;
}

function recordTurn(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  { status, wasRunning }: { status: PtyStatus; wasRunning: boolean },
  screen: Rows,
): void {
  const s = autopilot.state(session.id);
  const task = currentInstruction(context);
  if (task?.source === 'user' && session.runsOwnCommand()) {
    setWorkMessage(context, 'dashboard.work.manual', task.text);
    return;
  }
  const { rows, reply } = shownTurn(session.agentType, screen, task?.text);
  const captured = pickFreshTurnResultSummary(session, s.lastWorkBaselineSeq, s.lastWorkStartedAt);
  const summary = captured || session.toldReply()?.trim() || reply;
  if (!summary) return;
  const ending = status === 'completed' ? 'completed' : 'partial';
  const outcome = looksLikeQuestion(rows) ? 'question' : ending;
  recordTurnResult(autopilot, context, outcome, summary, rows);
  // After an error Codex calls itself idle as soon as a review begins to type: no turn has gone well then.
  const isTurnsEnd = wasRunning || !s.busy;
  if (outcome !== 'question' && isTurnsEnd && autopilot.effectiveLevelForSession(session) >= 2) {
    s.answers = 0;
    s.limitLogged = false;
  }
  describeTurn(context, summary);
  const run = autopilot.runs.getSteeredGoalForSession(session.id);
  const participant = run && participantOf(run, session.id);
  if (participant) {
    participant.lastSummary = truncateText(summary, MAX_WORK_SUMMARY_CHARS);
    autopilot.runs.emitGoalRunsChanged(run);
  }
  autopilot.bumpProjectSteeringRev(session.id);
  wakeWaitingPeersInProject(autopilot, context.projectKey, session.id);
  autopilot.changed.sharedContexts();
}

function describeTurn(context: SharedContext, summary: string): void {
  const task = currentInstruction(context);
  const line = task?.text ? `${task.text} -> ${summary}` : summary;
  setWorkSummary(context, line, task ? 'supported' : 'inferred');
}

/** Codex and pi may tell what they have said only when the turn is booked with what the screen showed of it. */
export function correctTurnSummary(autopilot: Autopilot, sessionId: string, reply: string): void {
  const context = autopilot.sharedContexts.get(sessionId);
  const booked = context?.results.at(-1);
  if (!context || booked?.generation !== context.generation || context.workMessage) return;
  const summary = reply.trim();
  booked.summary = truncateText(summary, MAX_WORK_SUMMARY_CHARS);
  describeTurn(context, summary);
  autopilot.changed.sharedContexts();
}

/** Before a review the worktree stays with the run, so that no other gets between a turn and its next step. */
export function showIdle(
  autopilot: Autopilot,
  sessionId: string,
  { freesWorktree }: { freesWorktree: boolean },
): void {
  const run = autopilot.runs.getActiveGoalForSession(sessionId);
  if (!run) return;
  if (participantOf(run, sessionId)?.state === 'working')
    autopilot.runs.setParticipantState(run, sessionId, 'idle');
  if (freesWorktree) wakeWorktreePeers(autopilot, run, sessionId);
}
