/*
 * Checks, some time after an action in a terminal, whether it has had an effect. The check looks
 * for signs of work first, then for an answer that needs none, for an ended session and for a
 * different dialog. What is left goes to recovery, or to the user once the retries are used up.
 * The goal machine learns the result through events, while the signatures kept in the steering
 * state decide whether a dialog counts as dealt with.
 */
import type { TerminalSnapshot } from '../../terminals/monitor/screen/monitorViews';
import { dialogDetail, PERMISSION_MAX_ROWS } from '../screen/excerpts';
import { requestSignature } from '../screen/permissionRequest';
import { signature } from '../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { createUserDecision } from '../state/decisions';
import type { PostActionCheck } from '../state/postActionCheck';
import type { SessionSteeringState } from '../state/steeringState';
import { type Hold, takeHold } from '../typing/hold';
import { MAX_CONFIRM_RETRIES, markAction, NOT_RESUMED, recoverUnconfirmedAction, showIdle } from './recovery';

/** A key can be swallowed by a redraw or a popup: a little after each action, the agent has to be at work. */
export function schedulePostActionConfirm(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  check: PostActionCheck,
): void {
  // Nobody awaits the check that the timer starts, so a failure has to be caught here or it would
  // be an unhandled rejection.
  s.startTimer('confirmTimer', autopilot.times.confirmMs, () => {
    verifyPostActionProgress(autopilot, session, s, check).catch((error) => {
      console.error(`[Autopilot] post-action check failed session=${session.id}:`, error);
    });
  });
}

async function verifyPostActionProgress(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  check: PostActionCheck,
): Promise<void> {
  await session.flush();
  const hold = takeHold(autopilot, session, s);
  // Time has passed since the action, and the flush was awaited as well. If the state was
  // replaced, more input has gone in or something else is busy, this check no longer speaks for
  // the terminal.
  if (!hold || autopilot.states.get(session.id) !== s || s.inputSeq !== check.seq || s.busy) return;
  const snapshot = session.snapshot(PERMISSION_MAX_ROWS);
  const { status, promptQuestion } = snapshot;
  const retries = s.confirmRetries;
  // Reset for every way out. Only the path into recovery writes the count back, one higher: 0 read
  // here becomes 1.
  s.confirmRetries = 0;
  session.clearPendingSubmit();
  // Work can be over before the check comes, so an idle screen proves nothing. With a baseline of
  // 4, a work count of 5 is enough.
  if (s.workObservedSinceAction || session.workSeq() > check.baselineWorkSeq || status === 'running') {
    return confirmWork(hold, check, snapshot);
  }
  // Nor does an approval set an agent to work that has been given nothing to do yet.
  const needsNoWork =
    check.decision === 'deny' || (check.decision === 'approve' && session.isNew() && isIdle(session));
  // Here it is enough that the question has gone. If it still stands, the key had no effect and
  // the check goes on.
  if (needsNoWork && promptQuestion !== check.question) return confirmAnswer(hold, check);
  if (status === 'exited' || status === 'agent_exited') {
    autopilot.dispatchGoalFsm({ type: 'SessionExited', sessionId: session.id });
    return;
  }
  // Should the recovery bring nothing, a dialog that still stands must not count as dealt with.
  s.lastAttentionSig = '';
  // A different permission question needs a review of its own. Repeating the old action would
  // answer something that nobody has judged.
  if (promptQuestion === check.question) s.lastPermissionSig = '';
  else if (status === 'waiting_permission' && promptQuestion) {
    return autopilot.flows.reviewPermission(session, s, promptQuestion);
  }
  if (retries >= MAX_CONFIRM_RETRIES) return leaveToUser(hold, check, snapshot);
  // Stored before the recovery starts, so that a later check finds the raised count and the rounds
  // come to an end.
  s.confirmRetries = retries + 1;
  await recoverUnconfirmedAction(hold, check, snapshot);
}

function confirmWork(hold: Hold, check: PostActionCheck, { status, workSeq }: TerminalSnapshot): void {
  const { autopilot, session } = hold;
  const sessionId = session.id;
  markAction(hold, check, 'confirmed');
  const participant = autopilot.fsmParticipant(sessionId);
  // The action is marked as confirmed in any case, but only a participant still in delivery has
  // something to learn from it.
  if (participant?.phase.kind !== 'delivering') return;
  const isOver = status === 'waiting_input' || status === 'completed';
  if (status === 'running') {
    autopilot.dispatchGoalFsm({ type: 'TerminalRunning', sessionId, workSeq });
  } else if (participant.phase.step === 'confirming') {
    // The epoch noted with the action comes first, so that a late check cannot confirm a newer
    // delivery.
    const epoch = check.fsmEpoch ?? participant.epoch;
    autopilot.dispatchGoalFsm({ type: 'ConfirmTimerFired', sessionId, epoch, workObserved: true });
    // Must follow the confirmation, since the machine refuses a plain idle report during most
    // deliveries.
    if (isOver) autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId });
  } else if (isOver) {
    // The work is over although the delivery never got to its confirming step. Marked as a
    // restart, the idle report makes the machine give up the delivery, where a plain one would be
    // refused.
    autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, restarted: true });
  }
}

function confirmAnswer(hold: Hold, check: PostActionCheck): void {
  const { autopilot, session } = hold;
  const sessionId = session.id;
  const participant = autopilot.fsmParticipant(sessionId);
  if (participant?.phase.kind !== 'delivering') return;
  // Reports a closed prompt and not observed work, because none was seen. Before the confirming
  // step there is nothing to confirm, so the delivery is ended as after a restart.
  autopilot.dispatchGoalFsm(
    participant.phase.step === 'confirming'
      ? {
          type: 'ConfirmTimerFired',
          sessionId,
          epoch: check.fsmEpoch ?? participant.epoch,
          promptClosed: true,
        }
      : { type: 'TerminalIdle', sessionId, restarted: true },
  );
  showIdle(hold);
}

function leaveToUser(
  hold: Hold,
  check: PostActionCheck,
  { status, rows, promptQuestion }: TerminalSnapshot,
): void {
  const { autopilot, session, run } = hold;
  const context = autopilot.sharedContexts.get(session.id);
  // Nobody knows whether the text arrived, so what the context says about this session must not be
  // relied on unchecked.
  if (context) context.needsRevalidation = true;
  markAction(
    hold,
    check,
    'uncertain',
    'Clarification delivery could not be confirmed; inspect terminal before retrying',
  );
  autopilot.bumpProjectSteeringRev(run);
  const detail = dialogDetail(rows);
  autopilot.entry(session, {
    kind: check.kind,
    outcome: 'left_to_user',
    request: 'Post-reply 3s check: agent still idle',
    detail,
    reason: NOT_RESUMED,
    reviewer: 'watchdog',
  });
  // The request waits for the user now: another review would only begin the same round again.
  if (check.requestSig) hold.s.lastPermissionSig = check.requestSig;
  // The kind decides which answers the card can take: the machine accepts a reply only for a
  // question, and approve or deny only for a permission.
  createUserDecision(autopilot, session, {
    kind: status === 'waiting_permission' ? 'permission' : 'question',
    triggerSource: 'circuit_breaker',
    promptQuestion: check.question ?? check.actionSummary,
    promptExcerpt: detail,
    // A footer that changes must not make the card useless.
    screenSignature: promptQuestion ? requestSignature(rows, promptQuestion) : signature(rows),
    autopilotReason: NOT_RESUMED,
  });
}
