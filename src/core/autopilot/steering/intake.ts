/*
 * Takes one status report of a terminal and brings the state machine, the shared context and the
 * steering state in line with it, in that order. After that the status decides: an exit closes
 * what was open, work clears the marks of earlier reviews, and a permission prompt, a call for
 * attention or the end of a turn may lead to a review. A permission review starts at once, while
 * the other two wait on one shared timer that new work clears. While a calibration holds reports
 * back, nothing is touched until the report is replayed.
 */
import type { PtyStatus } from '../../../shared/terminals/records';
import {
  cancelClarificationsForTarget,
  expireStaleClarifications,
  wakeWaitingPeersInProject,
} from '../context/clarifications';
import { currentInstruction, markDelivery, setWorkMessage, syncSession } from '../context/sharedContext';
import { ATTENTION_SETTLE_MS } from '../machine/limits';
import { wakeWorktreePeers } from '../runs/worktreePeers';
import { PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { isSameSignature } from '../screen/signature';
import type { Autopilot, Terminal } from '../state/autopilot';
import { autoResolveDecisionsForSession, hasPendingDecisionForSession } from '../state/decisions';
import type { SharedContext } from '../state/records';
import type { SessionSteeringState } from '../state/steeringState';
import { takeInTurnEnd } from './turnEnd';

/** Every status of every terminal comes in here. True when a new permission prompt is being reviewed. */
export function onStatus(
  autopilot: Autopilot,
  session: Terminal,
  status: PtyStatus,
  snippet: string,
  isNewAlert: boolean,
): boolean {
  // The replay runs with the same arguments once runNonReentrantCalibration has put the outer list
  // back. The caller gets false here even if the replay then starts a permission review.
  if (autopilot.heldIntakes) {
    const takeIn = () => onStatus(autopilot, session, status, snippet, isNewAlert);
    autopilot.heldIntakes.push({ sessionId: session.id, takeIn });
    return false;
  }
  tellMachine(autopilot, session, status);
  const s = autopilot.state(session.id);
  // Has to be read before syncSession, so that it tells what the previous report left and not what
  // this one brings.
  const wasRunning = autopilot.sharedContexts.get(session.id)?.status === 'running';
  const context = syncSession(autopilot, session);
  expireStaleClarifications(autopilot);
  // The statuses exempted here do not prove that the work is over, so the watchdog's clock and its
  // count of stalls survive them.
  if (status !== 'running' && status !== 'needs_attention' && status !== 'starting' && status !== 'unknown') {
    s.runningSinceAt = undefined;
    s.consecutiveStalledChecks = 0;
  }
  // Both marks belong to a prompt that stands. Once another status comes, the same request counts
  // as a new one.
  if (status !== 'waiting_permission') {
    s.deniedRequestSig = undefined;
    s.answeredByUser = undefined;
  }
  switch (status) {
    case 'exited':
    case 'agent_exited':
      takeInExit(autopilot, context, status);
      return false;
    case 'running':
      takeInWork(autopilot, session, context, wasRunning);
      s.noteWork(session);
      return false;
    case 'waiting_permission': {
      // Both conditions are needed: the user's key still holds, and the prompt is the one last
      // reviewed. A different request counts as work, so noteWork drops the key and a review may
      // begin.
      const isUsers = s.isLeftToUser(session) && isReviewedRequest(s, session, snippet);
      if (!isUsers) s.noteWork(session);
      s.lastAttentionSig = '';
      return isNewAlert && !isUsers && beginPermissionReview(autopilot, session, snippet);
    }
    case 'needs_attention':
      // Has to come before the scheduling, which asks isLeftToUser. With Escape pressed 4 s ago, 4
      // s exceeds STOP_MS, the hold becomes 'moment', and as KEY_HOLD_MS is over too, the review
      // may be scheduled.
      if (wasRunning && !s.isStillStopped(session)) s.noteUnstopped();
      scheduleAttentionReview(autopilot, session, snippet);
      return false;
    case 'completed':
    case 'waiting_input':
      if (takeInTurnEnd(autopilot, session, context, { status, wasRunning }))
        scheduleTurnReview(autopilot, session);
      return false;
    default:
      return false;
  }
}

/** Of the end of a turn it hears later, when it is known what kind of end it was. */
function tellMachine(autopilot: Autopilot, session: Terminal, status: PtyStatus): void {
  const sessionId = session.id;
  if (status === 'exited' || status === 'agent_exited') {
    autopilot.dispatchGoalFsm({ type: 'SessionExited', sessionId });
  } else if (status === 'running') {
    autopilot.dispatchGoalFsm({ type: 'TerminalRunning', sessionId, workSeq: session.workSeq() });
  } else if (status === 'waiting_permission') {
    autopilot.dispatchGoalFsm({ type: 'TerminalPermissionPrompt', sessionId });
  } else if (status === 'needs_attention') {
    autopilot.dispatchGoalFsm({ type: 'TerminalNeedsAttention', sessionId });
  }
}

function takeInExit(autopilot: Autopilot, context: SharedContext, status: PtyStatus): void {
  const { sessionId } = context;
  const s = autopilot.state(sessionId);
  // Raises inputSeq and aborts the signal first, so that an answer still on its way for the old
  // agent is void before the books are closed.
  s.changeHands();
  s.waitingForPeer = false;
  s.confirmRetries = 0;
  s.sawWork = false;
  s.clearTimers();
  context.status = status;
  context.needsRevalidation = true;
  markDelivery(context.instructions, 'uncertain');
  cancelClarificationsForTarget(autopilot, sessionId, `Target agent ${status}`);
  autoResolveDecisionsForSession(autopilot, sessionId, 'expired', `Agent ${status}`);
  goOnWithout(autopilot, sessionId);
  autopilot.bumpProjectSteeringRev(sessionId);
  wakeWaitingPeersInProject(autopilot, context.projectKey, sessionId);
  autopilot.changed.sharedContexts();
}

/** The agent is gone: its worktree is free, and its run may be over. */
export function goOnWithout(autopilot: Autopilot, sessionId: string): void {
  const run = autopilot.runs.getActiveGoalForSession(sessionId);
  if (!run) return;
  // Set before the two calls below, so that they find the participant already gone.
  autopilot.runs.setParticipantState(run, sessionId, 'exited');
  wakeWorktreePeers(autopilot, run, sessionId);
  autopilot.flows.maybeCheckGoalCompletion(run);
}

function takeInWork(
  autopilot: Autopilot,
  session: Terminal,
  context: SharedContext,
  wasRunning: boolean,
): void {
  const s = autopilot.state(session.id);
  // A repeated 'running' keeps the clock, or the watchdog's time would start over with each
  // report.
  if (!wasRunning || s.runningSinceAt === undefined) {
    s.runningSinceAt = Date.now();
    s.lastHealthCheckAt = undefined;
    s.lastHealthCheckScreen = undefined;
    s.consecutiveStalledChecks = 0;
  }
  s.workObservedSinceAction = true;
  s.confirmRetries = 0;
  s.consecutiveNoProgress = 0;
  s.lastAttentionSig = '';
  s.lastPermissionSig = '';
  if (!wasRunning) s.lastQuestionSig = '';
  s.retry.reset();
  s.waitingForPeer = false;
  const latest = currentInstruction(context);
  // Has to come before the flag is cleared below. After a relaunch there is work but no known
  // instruction, and the work line then says so.
  if (context.needsRevalidation && !latest) setWorkMessage(context, 'dashboard.work.unknown');
  context.cancelled = false;
  context.needsRevalidation = false;
  autoResolveDecisionsForSession(autopilot, session.id, 'resolved_in_terminal', 'Agent resumed work');
  const run = autopilot.runs.getSteeredGoalForSession(session.id);
  if (run) autopilot.runs.setParticipantState(run, session.id, 'working');
  // An agent at work confirms the latest instruction; the older ones are left as they are.
  if (latest) markDelivery([latest], 'confirmed');
  if (latest?.kind === 'work' && latest.text) setWorkMessage(context, 'dashboard.work.running', latest.text);
  if (!wasRunning) autopilot.bumpProjectSteeringRev(session.id);
}

/** A prompt that stays after a key of the user is announced again. It is the user's by then. */
function isReviewedRequest(s: SessionSteeringState, session: Terminal, question: string): boolean {
  const requestSig = requestSignature(session.readRows(PERMISSION_MAX_ROWS), question);
  return isSameSignature(withoutRemark(requestSig), withoutRemark(s.lastPermissionSig));
}

/** At Tab, Claude Code asks in the option itself for a remark: "Yes" becomes "Yes, and tell Claude what to do next". */
function withoutRemark(requestSig: string): string {
  // "1. Yes, and tell Claude what to do next" becomes "1. Yes", on each line of its own.
  // "Yesterday, ..." stays, since the comma must follow the word directly. Options that differ
  // after that comma alone therefore count as the same.
  return requestSig.replace(/^((?:\d+\. )?(?:Yes|No)),.*/gm, '$1');
}

function beginPermissionReview(autopilot: Autopilot, session: Terminal, question: string): boolean {
  if (!isSteered(autopilot, session) || !session.canAnswerPermission()) return false;
  // A card for this very question keeps the review away, whereas the two schedulers below give way
  // to any pending card.
  if (hasPendingDecisionForSession(autopilot, session.id, question)) return false;
  void autopilot.flows.reviewPermission(session, autopilot.state(session.id), question);
  return true;
}

function scheduleAttentionReview(autopilot: Autopilot, session: Terminal, snippet: string): void {
  const s = autopilot.state(session.id);
  if (!isSteered(autopilot, session) || !session.canOperateTerminal() || s.isLeftToUser(session)) return;
  if (hasPendingDecisionForSession(autopilot, session.id)) return;
  // Another report replaces the timer instead of adding a second review. The turn review uses the
  // same name, so whichever was scheduled last wins.
  s.startTimer('timer', Math.min(ATTENTION_SETTLE_MS, autopilot.times.settleMs), () => {
    void autopilot.flows.reviewAttention(session, s, snippet);
  });
}

function scheduleTurnReview(autopilot: Autopilot, session: Terminal): void {
  if (!isSteered(autopilot, session) || hasPendingDecisionForSession(autopilot, session.id)) return;
  const s = autopilot.state(session.id);
  s.startTimer('timer', autopilot.times.settleMs, () => {
    void autopilot.flows.reviewTurnEnd(session, s, 'end_of_turn');
  });
}

function isSteered(autopilot: Autopilot, session: Terminal): boolean {
  return session.agentType !== 'shell' && autopilot.isSessionEnabled(session);
}
