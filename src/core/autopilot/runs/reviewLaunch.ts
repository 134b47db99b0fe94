/*
 * Decides what becomes of a review that the state machine wants for a session. It is started as a
 * permission, attention or turn review, dropped when it is out of date or other work is under way,
 * or handed back with a delay. Handing back means a verdict with a transient error for the same
 * epoch. The order of the checks matters: an advanced run at work, a busy session and a pending
 * card come before a queued clarification, and that before a review.
 */
import { activeClarificationForTarget } from '../context/clarifications';
import { syncSession } from '../context/sharedContext';
import type { ControllerEffect } from '../machine/events';
import { PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { isSameSignature } from '../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';

const BACKOFF_MS = 2000;

type WantedReview = Extract<ControllerEffect, { type: 'RunReview' }>;

/** Starts the review that the state machine has asked for, as the terminal is now; else hands it back for later. */
export function launchReview(autopilot: Autopilot, wanted: WantedReview): void {
  const { sessionId } = wanted;
  const session = autopilot.liveSessions.get(sessionId);
  const run = autopilot.runs.getActiveGoalForSession(sessionId);
  if (!session || !run || !isStillWanted(autopilot, wanted) || autopilot.checkpointInFlight.has(run.id))
    return;
  const s = autopilot.state(sessionId);
  // An advanced run outside its idle phase takes no review here; it is handed back without a
  // delay.
  if (run.advancedState && run.advancedState.phase !== 'idle') release(autopilot, wanted, 0);
  else if (s.busy || s.steeringQueued || s.timer || s.clarificationTimer) return;
  else if (hasPendingDecisionForSession(autopilot, sessionId)) release(autopilot, wanted);
  else if (deliverClarification(autopilot, session)) return;
  else if (wanted.reviewKind === 'permission' || session.status() === 'waiting_permission')
    launchPermissionReview(autopilot, session, wanted);
  else launchScreenReview(autopilot, session, wanted);
}

function isStillWanted(autopilot: Autopilot, { sessionId, epoch }: WantedReview): boolean {
  const participant = autopilot.fsmParticipant(sessionId);
  // The epoch tells an old request from the present one: asked for in epoch 3, it lapses once the
  // participant is in epoch 4, even if that is reviewing again.
  return participant?.phase.kind === 'reviewing' && participant.epoch === epoch;
}

function release(autopilot: Autopilot, wanted: WantedReview, backoffMs = BACKOFF_MS): void {
  const { sessionId, epoch } = wanted;
  const s = autopilot.state(sessionId);
  // Also called after a permission review has finished, when the participant may have moved on or
  // new work begun; a verdict would then come too late.
  if (
    !isStillWanted(autopilot, wanted) ||
    s.busy ||
    s.steeringQueued ||
    autopilot.permissionReviewInFlight.has(sessionId)
  )
    return;
  autopilot.dispatchGoalFsm({
    type: 'ReviewVerdict',
    sessionId,
    epoch,
    verdict: { transientError: true },
    backoffMs,
  });
}

function deliverClarification(autopilot: Autopilot, session: Terminal): boolean {
  if (activeClarificationForTarget(autopilot, session.id)?.status !== 'queued') return false;
  syncSession(autopilot, session);
  // False lets the caller go on to a review.
  return autopilot.flows.processQueuedClarification(session);
}

function launchPermissionReview(autopilot: Autopilot, session: Terminal, wanted: WantedReview): void {
  if (autopilot.permissionReviewInFlight.has(session.id)) return;
  const s = autopilot.state(session.id);
  // The delay is read when the review is over, not now. With 5000 ms left it is 5000, with none
  // left 2000.
  const handBack = () => release(autopilot, wanted, s.retry.remainingMs() || BACKOFF_MS);
  const question = session.canAnswerPermission() && session.promptQuestion();
  const rows = session.readRows(PERMISSION_MAX_ROWS);
  // A request with the same signature as the last one is not put to the reviewer again, only
  // handed back.
  if (question && !isSameSignature(requestSignature(rows, question), s.lastPermissionSig)) {
    // Only the reviewer knows whether the retry delay is of this request.
    void autopilot.flows.reviewPermission(session, s, question).then(handBack);
  } else {
    handBack();
  }
}

function launchScreenReview(autopilot: Autopilot, session: Terminal, wanted: WantedReview): void {
  const s = autopilot.state(session.id);
  const remainingMs = s.retry.remainingMs();
  // During a retry delay, or while the terminal is left to the user, neither kind of review
  // starts.
  const mayAct = remainingMs === 0 && session.canOperateTerminal() && !s.isLeftToUser(session);
  if (mayAct && (wanted.reviewKind === 'attention' || session.status() === 'needs_attention')) {
    void autopilot.flows.reviewAttention(session, s, '');
  } else if (mayAct && isIdle(session)) {
    s.waitingForPeer = false;
    s.allowTurnReview();
    // A trigger other than the end of a turn is passed on as a periodic check.
    void autopilot.flows.reviewTurnEnd(
      session,
      s,
      wanted.trigger === 'end_of_turn' ? 'end_of_turn' : 'periodic_check',
    );
  } else {
    release(autopilot, wanted, remainingMs || BACKOFF_MS);
  }
}
