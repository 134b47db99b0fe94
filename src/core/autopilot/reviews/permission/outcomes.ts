/*
 * Brings the review of one permission request to its end: a key is pressed, the user is asked, or
 * the review is dropped. `escalate` chooses between a denial and a decision for the user, and both
 * denials and approvals go through `answer`, which presses the key and does the recording. Where
 * no verdict came about, nothing is pressed. The shared mark is `s.lastPermissionSig`: once it is
 * cleared, a later sweep may take up the same request again.
 */
import type { UserDecision } from '../../../../shared/autopilot/decisions';
import type { AutopilotEntry } from '../../../../shared/autopilot/goalRuns';
import { withoutSpace } from '../../../terminals/monitor/screen/composer';
import { MAX_AUTO_DENIES } from '../../machine/limits';
import { PERMISSION_MAX_ROWS, type Rows } from '../../screen/excerpts';
import { type PermissionRequest, requestSignature } from '../../screen/permissionRequest';
import { isSameSignature } from '../../screen/signature';
import { autoResolveDecisionsForSession, createUserDecision } from '../../state/decisions';
import { defersToWorktree, isMax } from '../../typing/hold';
import { logReview, type Review, type ReviewEnd, type Reviewer } from '../review';

/**
 * The two keys are also the names of the session methods that `answer` calls, so they cannot be
 * renamed on their own.
 */
const ANSWERS = {
  approve: {
    done: 'Approved',
    noun: 'approval',
    state: 'working',
    command: 'permission_approve',
    sent: '[Approved once]',
    outcome: 'approved',
  },
  deny: {
    done: 'Denied',
    noun: 'deny',
    state: 'idle',
    command: 'permission_deny',
    sent: '[Auto-denied permission]',
    outcome: 'denied',
  },
} as const;

export interface PermissionReview extends Review {
  question: string;
  rows: Rows;
  request: PermissionRequest;
  requestSig: string;
  /** How many approvals in a row this request has outlived. */
  repeats: number;
}

export function isStanding({ session, question }: PermissionReview): boolean {
  // A narrower pane breaks a long name in it.
  return withoutSpace(session.promptQuestion() ?? '') === withoutSpace(question);
}

/** The user has not typed, and the question still stands. */
export function isStillAsked(review: PermissionReview): boolean {
  return review.s.inputSeq === review.seq && isStanding(review);
}

/**
 * Two requests in a row may ask the same question about different things. The rows are therefore
 * read anew and compared by signature, which `isStillAsked` does not do.
 */
export function isSameRequest({ session, question, requestSig }: PermissionReview): boolean {
  return isSameSignature(requestSignature(session.readRows(PERMISSION_MAX_ROWS), question), requestSig);
}

/** Presses the key, and then reports it. The caller has just made sure that the request is the one that was judged. */
export function answer(
  review: PermissionReview,
  decision: 'approve' | 'deny',
  reason: string,
  by: Reviewer,
): ReviewEnd {
  const { autopilot, session, s, run, seq, epoch, question, requestSig } = review;
  const { done, noun, state, command, sent, outcome } = ANSWERS[decision];
  if (defersToWorktree(review)) return reviewAgain(review);
  // Read before the key is pressed, so that work set off by the key counts as new against this
  // baseline.
  const baselineWorkSeq = session.workSeq();
  s.workObservedSinceAction = false;
  // A refused key leaves the deny count, the last approval and the machine as they were; only the
  // signature is cleared, to let the request be reviewed again.
  if (!session[decision]()) {
    s.lastPermissionSig = '';
    sayDropped(review, `the terminal refused the ${noun}; next sweep will retry`);
    return 'failed';
  }
  // A key that the user pressed before the review does not make a lost answer theirs to repeat.
  s.usersKey = undefined;
  if (decision === 'approve') {
    // An approval ends the run of denials, so only denials in a row add up to the limit. It also
    // settles decisions that are still open for this session.
    s.consecutiveAutoDenies = 0;
    s.lastApproval = { requestSig, at: Date.now(), repeats: review.repeats };
    autoResolveDecisionsForSession(autopilot, session.id, 'resolved_in_terminal', 'Approved by Autopilot');
  } else {
    // `escalate` compares this count with `MAX_AUTO_DENIES`.
    s.consecutiveAutoDenies += 1;
    s.deniedSinceSubmit = true;
    s.deniedRequestSig = requestSig;
  }
  // Goes out before the check is scheduled, because the epoch read there must be the one that
  // holds after the verdict.
  if (epoch !== undefined)
    autopilot.dispatchGoalFsm({ type: 'ReviewVerdict', sessionId: session.id, epoch, verdict: { decision } });
  autopilot.flows.schedulePostActionConfirm(session, s, {
    seq,
    kind: 'permission',
    decision,
    actionSummary: `${done} permission "${question}"`,
    baselineWorkSeq,
    question,
    requestSig,
    fsmEpoch: autopilot.getFsmEpoch(session.id) || undefined,
  });
  autopilot.runs.setParticipantState(run, session.id, state);
  autopilot.runs.appendGoalCommand(run, session, {
    kind: command,
    questionFromAgent: question,
    promptSent: sent,
    delivery: 'sent',
    reason,
    ...by,
  });
  log(review, outcome, reason, by);
  return 'decided';
}

/** What is not approved goes to the user; where the run allows it, it is denied instead. */
export function escalate(
  review: PermissionReview,
  reason: string,
  by: Reviewer,
  triggerSource: UserDecision['triggerSource'] = 'hook_permission',
): ReviewEnd {
  const { autopilot, session, s, run } = review;
  // Comes first, so a run that may deny by itself does not open a decision. If that denial finds
  // the request changed, it goes back to the sweep and not to the user.
  if (deniesByItself(review)) return deny(review, reason, by);
  // A question that is gone, or that the user is already typing at, must not leave a decision
  // behind.
  if (!isStillAsked(review)) return drop(review, `not recorded (${reason})`);
  // At the limit the decision is filed under 'circuit_breaker', whatever source the caller gave.
  // The longer reason is shown only at the highest level, where a denial would otherwise have been
  // possible.
  const isBroken = s.consecutiveAutoDenies >= MAX_AUTO_DENIES;
  const shown =
    isBroken && isMax(run.level)
      ? `Consecutive auto-deny limit reached; user decision required (${reason})`
      : reason;
  log(review, 'left_to_user', shown, by);
  createUserDecision(autopilot, session, {
    kind: 'permission',
    triggerSource: isBroken ? 'circuit_breaker' : triggerSource,
    promptQuestion: review.question,
    promptExcerpt: review.detail,
    promptTruncated: !review.request.complete,
    screenSignature: review.requestSig,
    autopilotReason: shown,
  });
  return 'decided';
}

function deny(review: PermissionReview, reason: string, by: Reviewer): ReviewEnd {
  // Neither check awaits anything, so nothing can come between them and the key that `answer`
  // presses.
  if (!isStillAsked(review)) return reviewAgain(review, `deny not sent (${reason})`);
  if (!isSameRequest(review)) return reviewAgain(review, 'request changed before deny');
  return answer(review, 'deny', reason, by);
}

/** Tried again and again, but reported once for a request. A failure denies nothing. */
export function reviewerFailed(review: PermissionReview, error: string, by: Reviewer): ReviewEnd {
  const { s, requestSig } = review;
  const reason = `Reviewer failed: ${error}`;
  s.lastPermissionSig = '';
  review.autopilot.runs.setReviewerFailure(review.run, error);
  // If the reviewer fails three times on one request, the signature is cleared three times for a
  // new try, but only the first failure is logged or escalated.
  if (isSameSignature(s.failedPermissionSig, requestSig)) return 'failed';
  s.failedPermissionSig = requestSig;
  // `escalate` would deny in such a run, and a failure must not; so here it is only logged.
  if (deniesByItself(review)) log(review, 'reviewed', reason, by);
  else escalate(review, reason, by);
  return 'failed';
}

/** The window has said that the Autopilot takes this request; nobody else would alert the user. */
export function switchedOff(review: PermissionReview): ReviewEnd {
  const { session, s, question } = review;
  // With the question gone, or already in the user's hands, an alert would be needless.
  if (s.isLeftToUser(session) || !isStanding(review))
    return reviewAgain(review, 'Autopilot was switched off');
  sayDropped(review, 'switched off');
  session.alertUser(question, 'Autopilot was switched off during the review');
  // Called without a text, since the reason was printed just above.
  return reviewAgain(review);
}

/** Dropped, and left for the next sweep. */
export function reviewAgain(review: PermissionReview, what?: string): ReviewEnd {
  // Clearing the signature is what sets this apart from a plain `drop`, which leaves the request
  // marked as seen.
  review.s.lastPermissionSig = '';
  return what ? drop(review, what) : 'dropped';
}

export function drop(review: PermissionReview, what: string): ReviewEnd {
  // An unchanged input count means that the user did not type, so the prompt itself is named as
  // the cause.
  sayDropped(
    review,
    `${review.s.inputSeq === review.seq ? 'the prompt changed' : 'the user typed'}; ${what}`,
  );
  return 'dropped';
}

function deniesByItself({ autopilot, session, run }: PermissionReview): boolean {
  return isMax(run.level) && autopilot.canAutoDenyForSession(session);
}

function log(
  review: PermissionReview,
  outcome: AutopilotEntry['outcome'],
  reason: string,
  by: Reviewer,
): void {
  logReview(review, { kind: 'permission', outcome, request: review.question, reason, ...by });
}

function sayDropped({ session }: PermissionReview, why: string): void {
  console.log(`[Autopilot] permission review dropped session=${session.id}: ${why}`);
}
