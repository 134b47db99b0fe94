/*
 * Turns what a review has done into lasting records, and says how the review ended. Input that was
 * sent is counted, noted as work, told to the state machine and followed by a later check of its
 * effect. Without input, or when the dialog still stands and is left to the user, a decision may
 * be opened instead. It all rests on `review.tools`, so the model's part must be over by then.
 */
import { dialogOnScreen } from '../../operating/toolState';
import { dialogDetail, QUESTION_MAX_ROWS } from '../../screen/excerpts';
import { isSameSignature } from '../../screen/signature';
import { createUserDecision } from '../../state/decisions';
import { assignWork, screenSignature, steeringRev } from '../../typing/hold';
import { logReview, type ReviewEnd } from '../review';
import { type AttentionReview, lookAgain } from './attentionReview';

/**
 * The keys are also the outcomes that `recordInput` can return, so a new outcome needs its command
 * here.
 */
const COMMAND_KINDS = {
  approved: 'permission_approve',
  denied: 'permission_deny',
  answered: 'answer',
} as const;

const NOTHING_MOVES = 'Rule: the agent waits, and several reviews have sent nothing; user input is needed';

/** What was sent decides the outcome, whatever the model calls it; unless it leaves the dialog that now stands to the user. */
export function recordOutcome(review: AttentionReview): ReviewEnd {
  const { s, tools, snippet, isTrustPrompt } = review;
  // The spread keeps the request that the model has named; only outcome and reason are replaced. A
  // review that has asked a peer is spared, since something may still come of that.
  if (
    s.retry.isLong &&
    !tools.sentInput &&
    !tools.askedPeer &&
    tools.finishDecision?.outcome !== 'left_to_user'
  )
    tools.finishDecision = { ...tools.finishDecision, outcome: 'left_to_user', reason: NOTHING_MOVES };
  const finish = tools.finishDecision;
  // `recordInput` runs before the dialog is looked at: keys that went in need their counting and
  // their check even if the user gets the dialog. Keys that only move down a menu thus add an
  // answer, while the log says 'left_to_user'.
  const answered = tools.sentInput && recordInput(review);
  const outcome = answered && !leavesDialog(review) ? answered : recordNoInput(review);
  logReview(review, {
    kind: review.kind,
    outcome,
    request:
      finish?.request || snippet || (isTrustPrompt ? 'Workspace trust prompt' : 'Interactive terminal menu'),
    answer: outcome === 'answered' ? finish?.answer || tools.actionSummary : undefined,
    reason: finish?.reason || (tools.sentInput ? 'Operated terminal prompt' : 'Reviewed screen'),
    ...review.by,
  });
  // What is left as it is would stand for ever.
  return outcome !== 'reviewed' || tools.askedPeer ? 'decided' : lookAgain(review, 'failed');
}

/** The keys before have only moved through it. The check of those keys must not go on to answer it. */
function leavesDialog({ session, tools }: AttentionReview): boolean {
  // If the keys have closed or changed the dialog, the signatures differ and the input counts as
  // the answer after all.
  const { seenDialog, finishDecision } = tools;
  return (
    finishDecision?.outcome === 'left_to_user' &&
    seenDialog !== '' &&
    isSameSignature(dialogOnScreen(session), seenDialog)
  );
}

function recordNoInput(review: AttentionReview): 'reviewed' | 'left_to_user' {
  const { autopilot, session, s, tools } = review;
  // `steering` is there only for a review under the project lock. The revision noted here is what
  // `isNews` compares later, to find that the project has moved on and the wait is over.
  if (tools.askedPeer && tools.steering) {
    s.waitingForPeer = true;
    s.waitingForPeerAtRev = steeringRev(review);
  }
  if (tools.finishDecision?.outcome !== 'left_to_user') return 'reviewed';
  // After input the excerpt and signature are read afresh, for the review's own were taken before
  // the keys.
  createUserDecision(autopilot, session, {
    kind: session.promptQuestion() ? 'permission' : 'question',
    triggerSource: 'tui_dialog',
    promptQuestion: tools.finishDecision.request || review.snippet || 'Interactive prompt requires attention',
    promptExcerpt: tools.sentInput ? dialogDetail(session.readRows(QUESTION_MAX_ROWS)) : review.detail,
    screenSignature: tools.sentInput ? screenSignature(session) : review.screenSig,
    autopilotReason: tools.finishDecision.reason || 'Left to developer',
  });
  return 'left_to_user';
}

function recordInput(review: AttentionReview): keyof typeof COMMAND_KINDS {
  const { autopilot, session, s, run, tools, isTrustPrompt } = review;
  const { finishDecision: finish, typedAnswer } = tools;
  // Only an approval or a denial is taken over from the model. If it calls a menu 'left_to_user'
  // after pressing keys, the input is recorded as 'answered', or as 'approved' on a trust prompt.
  const claimed = finish?.outcome === 'approved' || finish?.outcome === 'denied' ? finish.outcome : undefined;
  const outcome = claimed ?? (isTrustPrompt ? 'approved' : 'answered');
  const summary = finish?.answer || tools.actionSummary;
  // `stepAfterError` holds the count after the increase: with `goalSteps` going from 4 to 5 it
  // becomes 5. While both stay equal, `waitsForService` knows that the last step already followed
  // an error.
  if (!isTrustPrompt) {
    s.answers += 1;
    s.goalSteps += 1;
    if (review.isAfterError) s.stepAfterError = s.goalSteps;
  }
  // An instruction that a tool has recorded during the loop is kept, so the same input is not
  // assigned twice.
  if (outcome === 'answered' && !tools.recordedInstruction) {
    tools.recordedInstruction = assignWork(session, review.context, summary, 'sent');
    if (tools.steering) autopilot.bumpProjectSteeringRev(run);
    autopilot.changed.sharedContexts();
  }
  // Must come before the check is scheduled, which carries the epoch that this returns.
  const fsmEpoch = tellMachine(review);
  if (outcome !== 'denied') {
    autopilot.flows.schedulePostActionConfirm(session, s, {
      seq: review.seq,
      kind: review.kind,
      decision: typedAnswer ? 'answer' : 'keys',
      typedAnswer,
      actionSummary: summary,
      baselineWorkSeq: review.workSeq,
      instructionId: tools.recordedInstruction?.id,
      fsmEpoch,
    });
  }
  autopilot.runs.setParticipantState(run, session.id, 'working');
  autopilot.runs.appendGoalCommand(run, session, {
    kind: COMMAND_KINDS[outcome],
    questionFromAgent: finish?.request || review.snippet || 'Interactive terminal prompt',
    promptSent: summary,
    delivery: 'sent',
    reason: finish?.reason,
    ...review.by,
  });
  return outcome;
}

/** The input has gone in already. Answers the epoch of its delivery. */
function tellMachine({ autopilot, session, epoch, tools }: AttentionReview): number | undefined {
  if (epoch === undefined) return undefined;
  const sessionId = session.id;
  const action = tools.typedAnswer ? 'type_text' : 'send_keys';
  // Two events in a row: the verdict, then the end of the delay before Enter. The epoch is read
  // again between them, because the verdict may have moved it. An epoch of 0 is passed on as none.
  autopilot.dispatchGoalFsm({
    type: 'ReviewVerdict',
    sessionId,
    epoch,
    verdict: { action, answer: tools.typedAnswer ?? tools.actionSummary },
  });
  const deliveryEpoch = autopilot.getFsmEpoch(sessionId);
  autopilot.dispatchGoalFsm({ type: 'EnterDelayFired', sessionId, epoch: deliveryEpoch, failed: false });
  return deliveryEpoch || undefined;
}
