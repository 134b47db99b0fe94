/*
 * Goes over the open terminals in one synchronous pass and takes up whatever still needs a step
 * while a goal is running. Contexts are synced and stale clarifications expired first, then
 * terminals are reconciled and the state machine gets its tick, so that steering decides on fresh
 * state. Each agent then has its clarification followed up before it is steered, and goal
 * completion is checked last. Reviews are started without being awaited, and the per-terminal
 * state from `autopilot.state` keeps one pass from repeating what another has begun.
 */
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import { processQueuedClarification } from '../asking/delivery';
import { activeClarificationForTarget, expireStaleClarifications } from '../context/clarifications';
import { syncSession } from '../context/sharedContext';
import { PERMISSION_MAX_ROWS, QUESTION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { isSameSignature } from '../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import {
  autoResolveDecisionsForSession,
  hasPendingDecisionForSession,
  showsPromptOf,
} from '../state/decisions';
import { participantOf } from '../state/registry';
import { isInputUnderWay, reconcile } from './reconcile';
import { takeInAnswer } from './turnEnd';
import { checkHealthWhenDue, isStuck } from './watchdog';

/**
 * Lower bound for the delivery timeout: a `confirmMs` of 5,000 gives 20,000 and is raised to
 * 30,000, while 10,000 gives 40,000 and stands.
 */
const DELIVERING_TIMEOUT_MS = 30_000;

/** The second look at every terminal, for whatever is still open and was never reviewed. It waits for nothing. */
export function sweep(autopilot: Autopilot, sessions: Terminal[]): void {
  for (const session of sessions) syncSession(autopilot, session);
  expireStaleClarifications(autopilot);
  // Syncing and expiry come before this return, so they happen even when no goal is running.
  if (autopilot.runs.running().length === 0) return;
  const now = Date.now();
  for (const session of sessions) reconcile(autopilot, session, now);
  tick(autopilot);
  // Plain shells are synced and reconciled above, but get no questions and no steering.
  for (const session of sessions.filter(({ agentType }) => agentType !== 'shell')) {
    followClarification(autopilot, session);
    steer(autopilot, session);
  }
  for (const run of autopilot.runs.running()) autopilot.flows.maybeCheckGoalCompletion(run);
}

/** Lets the state machine see the time, and ends the waits for peers that it has given up. */
function tick(autopilot: Autopilot): void {
  const phaseOf = (sessionId: string) => autopilot.fsmParticipant(sessionId)?.phase.kind;
  // Must be taken before the dispatch: only a comparison of the phases before and after the tick
  // shows which waits it has ended.
  const waited = new Set([...autopilot.states.keys()].filter((id) => phaseOf(id) === 'waiting_peer'));
  autopilot.dispatchGoalFsm({
    type: 'SweepTick',
    watchdogIntervalMs: autopilot.times.runningHealthCheckIntervalMs,
    deliveringTimeoutMs: Math.max(4 * autopilot.times.confirmMs, DELIVERING_TIMEOUT_MS),
  });
  for (const [sessionId, s] of autopilot.states) {
    if (!s.waitingForPeer) continue;
    const phase = phaseOf(sessionId);
    // In review, yet with nothing running, queued or timed that would carry it on; such a wait is
    // ended too.
    const isUnserved =
      phase === 'reviewing' && !(s.busy || s.steeringQueued || s.timer || s.clarificationTimer);
    // A session that was in `waiting_peer` before the tick and is in another phase now loses its
    // flag; one that is still in it keeps waiting.
    if (!isUnserved && (!waited.has(sessionId) || phase === 'waiting_peer')) continue;
    s.waitingForPeer = false;
    s.allowTurnReview();
  }
}

function followClarification(autopilot: Autopilot, session: Terminal): void {
  const status = activeClarificationForTarget(autopilot, session.id)?.status;
  if (status === 'queued') processQueuedClarification(autopilot, session);
  else if (status === 'sent' && isIdle(session)) {
    takeInAnswer(autopilot, session, syncSession(autopilot, session), session.readRows(QUESTION_MAX_ROWS));
  }
}

function steer(autopilot: Autopilot, session: Terminal): void {
  const run = autopilot.runs.getSteeredGoalForSession(session.id);
  const s = autopilot.state(session.id);
  // Work or a timer already under way, or input in progress, has precedence; a later sweep looks
  // again.
  if (!run || s.busy || s.timer || isInputUnderWay(autopilot, session)) return;
  if (waitsForUser(autopilot, session)) return;
  const status = session.status();
  if (status !== 'running' && status !== 'waiting_permission' && isStuck(session)) {
    // Stuck and running spells are timed separately, so entering one clears the start of the
    // other.
    s.runningSinceAt = undefined;
    checkHealthWhenDue(autopilot, session, run, 'stuck_state');
    return;
  }
  s.stuckSinceAt = undefined;
  if (status === 'running') {
    checkHealthWhenDue(autopilot, session, run, 'running');
  } else if (status === 'waiting_permission') {
    reviewNewPermission(autopilot, session);
  } else if (status === 'needs_attention' && session.canOperateTerminal() && !s.isLeftToUser(session)) {
    void autopilot.flows.reviewAttention(session, s, '');
  } else if (isIdle(session) && !s.isLeftToUser(session) && !restsUnchanged(autopilot, session, run)) {
    void autopilot.flows.reviewTurnEnd(session, s, 'periodic_check');
  }
}

/** A permission whose review has failed is reviewed again, although its card stands. */
function waitsForUser(autopilot: Autopilot, session: Terminal): boolean {
  const decision = hasPendingDecisionForSession(autopilot, session.id);
  // Any other kind of pending decision holds steering back, whatever the terminal shows.
  if (decision?.kind !== 'permission') return decision !== undefined;
  if (session.status() === 'waiting_permission') return autopilot.state(session.id).lastPermissionSig !== '';
  // A dialog that the monitor cannot read has such a card too.
  if (session.rawStatus() === 'needs_attention' && showsPromptOf(session, decision)) return true;
  // The prompt is gone, so its card is closed and steering continues in this same pass.
  autoResolveDecisionsForSession(autopilot, session.id, 'resolved_in_terminal', 'Permission prompt closed');
  return false;
}

function reviewNewPermission(autopilot: Autopilot, session: Terminal): void {
  const s = autopilot.state(session.id);
  const question = session.promptQuestion();
  if (!question || !session.canAnswerPermission()) return;
  const requestSig = requestSignature(session.readRows(PERMISSION_MAX_ROWS), question);
  // Without this, an unanswered prompt would be reviewed anew on every sweep.
  if (isSameSignature(requestSig, s.lastPermissionSig)) return;
  void autopilot.flows.reviewPermission(session, s, question);
}

/**
 * True only if all four conditions hold. With a last reviewed sequence of 12, a `workSeq` of 12
 * rests and 13 calls for a review; -1 matches any sequence, leaving the steering revision to
 * decide.
 */
function restsUnchanged(autopilot: Autopilot, session: Terminal, run: GoalRun): boolean {
  const s = autopilot.state(session.id);
  return (
    participantOf(run, session.id)?.state === 'settled' &&
    !s.waitingForPeer &&
    s.lastIdleReviewRev === autopilot.getGoalSteeringRev(run) &&
    (s.lastReviewedWorkSeq === -1 || s.lastReviewedWorkSeq === session.workSeq())
  );
}
