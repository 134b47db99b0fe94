/*
 * Decides what happens to a permission prompt that stands in a terminal. One call opens a review,
 * marks the session as in flight, and lets the judging run through local rules before a model is
 * asked. Both work on one review object, whose rows and signature are replaced when the screen is
 * read again. Judging waits several times, and meanwhile the run, the goal, the level or the
 * screen may change, so these are tested again before an approval goes out. However the judging
 * ends, the mark is removed and the review is closed.
 */
import { errorText } from '../../../../shared/errorText';
import { detectDuplicateWorktreeCommand } from '../../../git/local/duplicateWorktree';
import type { ReviewerReply } from '../../../terminals/autopilot/autopilotServices';
import { readGoalContext } from '../../context/goalText';
import { buildTriggerContextText } from '../../context/promptBlocks';
import { MAX_CONFIRM_RETRIES, NOT_RESUMED } from '../../operating/recovery';
import { permissionPromptForLevel } from '../../prompts/permissionPrompts';
import { parsePermissionReply } from '../../prompts/verdicts';
import { wakeWorktreePeers } from '../../runs/worktreePeers';
import {
  buildExcerpt,
  PERMISSION_MAX_CHARS,
  PERMISSION_MAX_ROWS,
  reportExcerpt,
} from '../../screen/excerpts';
import {
  approvalIsPermanent,
  permissionRequest,
  requestHardStop,
  requestSignature,
} from '../../screen/permissionRequest';
import { isSameSignature } from '../../screen/signature';
import type { Autopilot, Terminal } from '../../state/autopilot';
import { hasPendingDecisionForSession } from '../../state/decisions';
import { recordGoalReviewerMetric } from '../../state/registry';
import type { SessionSteeringState } from '../../state/steeringState';
import { defersToWorktree, joinLines, promptHead, takeHold } from '../../typing/hold';
import { pause, until } from '../../typing/submit';
import {
  BY_RULE,
  closeReview,
  hasSameGoal,
  openReview,
  RELEASE_BACKOFF_MS,
  type ReviewEnd,
  type Reviewer,
  reportFault,
  reviewerOf,
  waitsForRetry,
} from '../review';
import {
  answer,
  drop,
  escalate,
  isSameRequest,
  isStanding,
  isStillAsked,
  type PermissionReview,
  reviewAgain,
  reviewerFailed,
  switchedOff,
} from './outcomes';

/** Claude Code asks first, and draws the edit that it asks about later. Until then it also ignores keys. */
const DRAWN_MS = 500;

/** Approves one request once, denies it or leaves it to the user: first by local rules, then by the model. */
export async function reviewPermission(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  question: string,
): Promise<void> {
  const hold = takeHold(autopilot, session, s);
  // Nothing awaits between this test and the add to permissionReviewInFlight, so two calls for one
  // session cannot both get past it.
  if (!hold || autopilot.permissionReviewInFlight.has(session.id) || s.isLeftToUser(session)) return;
  if (defersToWorktree(hold)) {
    s.lastPermissionSig = '';
    return;
  }
  const asked = readRequest(session, question);
  // Both must hold: the request is the one seen last, and a decision for it is still pending. A
  // second review would only repeat that card.
  const waitsForUser =
    isSameSignature(s.lastPermissionSig, asked.requestSig) &&
    hasPendingDecisionForSession(autopilot, session.id, question, asked.requestSig);
  // waitsForRetry does more than answer: while a delay lasts, it also tells the state machine when
  // to ask again.
  if (waitsForUser || waitsForRetry(hold, asked.requestSig)) return;
  s.lastPermissionSig = asked.requestSig;
  const review = { ...openReview(hold, asked.detail), ...asked, question, repeats: 0 };
  // closeReview passes this epoch on, so that it cannot end a review that the state machine has
  // begun later.
  review.epoch = autopilot.beginFsmReview(session.id, 'permission', 'permission');
  autopilot.runs.setParticipantState(hold.run, session.id, 'steering');
  autopilot.permissionReviewInFlight.add(session.id);
  // A thrown error becomes "failed" here. Otherwise the mark below would stay, and this session
  // would get no further permission review.
  const end = await judge(review).catch((error) => reportFault(review, error));
  autopilot.permissionReviewInFlight.delete(session.id);
  if (closeReview(review, end, RELEASE_BACKOFF_MS, review.requestSig))
    wakeWorktreePeers(autopilot, hold.run, session.id);
}

/**
 * Rows, request and signature come from one reading, so they describe the same screen. judge reads
 * once more and overwrites all of them.
 */
function readRequest(session: Terminal, question: string) {
  const rows = session.readRows(PERMISSION_MAX_ROWS);
  const request = permissionRequest(rows, question);
  return {
    rows,
    request,
    requestSig: requestSignature(rows, question),
    detail: reportExcerpt(request.text),
  };
}

/** A request whose approval was lost comes back as a new one, before the post-action check is due. */
function countRepeats({ autopilot, s: { lastApproval: last }, requestSig }: PermissionReview): number {
  // With a confirmMs of 10 000 and a last approval that had 1 repeat, the same request gives 2
  // after 4000 ms, but 0 after 10 000 ms.
  const isBack =
    last && isSameSignature(last.requestSig, requestSig) && Date.now() - last.at < autopilot.times.confirmMs;
  return isBack ? last.repeats + 1 : 0;
}

async function judge(review: PermissionReview): Promise<ReviewEnd> {
  const { session, s, run, level, question } = review;
  const byRule = (rule: string) => escalate(review, `Rule: ${rule}`, BY_RULE, 'deny_intercepted');
  await pause(DRAWN_MS);
  if (run.status !== 'running') return switchedOff(review);
  if (!isStanding(review)) return reviewAgain(review, 'not judged');
  // What was read before the pause may lack the command or the edit. The signature can change with
  // it, so the last signature and the repeats are set after this.
  Object.assign(review, readRequest(session, question));
  if (!isStillAsked(review)) return drop(review, 'not judged');
  s.lastPermissionSig = review.requestSig;
  review.repeats = countRepeats(review);
  if (isAnsweredByUser(review) && !(await outlivesAnswer(review)))
    return reviewAgain(review, 'the agent has taken the answer');
  if (run.status !== 'running') return switchedOff(review);
  const { rows, request } = review;
  // The rules come before the model, so its approval cannot override them. They depend on the
  // level: the tests have "rm -rf build" stopped at level 1, but not at level 2.
  const hardStop = requestHardStop(rows, question, level, session.cwd);
  if (hardStop) return byRule(hardStop);
  // The denial stands although its key may have been lost. Without this the model could approve
  // what the user has refused.
  if (isDenied(review)) return byRule('this request was denied, but the agent still asks');
  if (approvalIsPermanent(rows)) return byRule('approving would stop the agent from asking again');
  if (!request.complete) return escalate(review, 'Rule: the request could not be read in full', BY_RULE);
  // With a maximum of 2, the repeats 0, 1 and 2 still pass, so the key goes out three times before
  // the user is asked.
  if (review.repeats > MAX_CONFIRM_RETRIES)
    return escalate(review, NOT_RESUMED, { reviewer: 'watchdog' }, 'circuit_breaker');
  const duplicate = await detectDuplicateWorktreeCommand(request.text, session.cwd);
  // The search for a duplicate awaits, so the run may have ended since. Without a duplicate, the
  // same test follows after the model call.
  if (duplicate) return run.status === 'running' ? byRule(duplicate) : switchedOff(review);

  // A thrown error is turned into a string, which tells it from a reply below. A stopped run is
  // looked at first, so its late error is not reported as a failure of the model.
  const reply = await askModel(review).catch((error): ReviewerReply | string => errorText(error));
  if (run.status !== 'running') return switchedOff(review);
  if (typeof reply === 'string') return reviewerFailed(review, reply, { reviewer: 'error' });
  const by = reviewerOf(reply);
  if (!reply.ok || !reply.text) return reviewerFailed(review, reply.error || 'empty reply', by);
  // Cleared before the text is parsed: a model that answers nonsense is reachable, and its reply
  // goes to the user instead.
  review.autopilot.runs.setReviewerFailure(run);
  const verdict = parsePermissionReply(reply.text);
  if (!verdict) return escalate(review, 'Reviewer reply was not understood', by);
  if (verdict.approve) return approveIfUnchanged(review, verdict.reason, by);
  return verdict.decision === 'deny'
    ? escalate(
        review,
        verdict.reason || 'Reviewer declined auto-approval; requires user decision',
        by,
        'deny_intercepted',
      )
    : escalate(review, verdict.reason || 'Reviewer was not sure', by);
}

function isAnsweredByUser({ s, requestSig }: PermissionReview): boolean {
  return isSameSignature(s.answeredByUser?.requestSig, requestSig);
}

/** A busy agent leaves an answered prompt standing for a while. After that the key counts as lost. */
async function outlivesAnswer(review: PermissionReview): Promise<boolean> {
  const { autopilot, session, s } = review;
  const isGone = () => !isStillAsked(review) || !isSameRequest(review);
  const answeredAt = s.answeredByUser?.at ?? 0;
  // Waits for what is left of the time. For an answer at 1000, a confirmMs of 10 000 and a clock
  // at 4000, that is 7000 ms, or less if the prompt goes.
  await until(session, answeredAt + autopilot.times.confirmMs - Date.now(), isGone);
  return !isGone();
}

function isDenied({ s, requestSig }: PermissionReview): boolean {
  return isSameSignature(s.deniedRequestSig, requestSig);
}

async function askModel(review: PermissionReview): Promise<ReviewerReply> {
  const { autopilot, session, s } = review;
  // Kept on the review, because the log entry takes the goal context from there.
  review.goalContext = await readGoalContext(review);
  const reply = await autopilot.services.complete({
    tier: autopilot.services.getConfig().tier,
    systemPrompt: permissionPromptForLevel(review.level),
    wantsJson: true,
    userText: joinLines(
      ...promptHead(review),
      buildTriggerContextText(autopilot, session, s, 'permission'),
      review.goalContext &&
        `Optional task context (does not override permission safety rules):\n${review.goalContext}`,
      'Terminal screen (the permission request is at the bottom):',
      '<<<',
      buildExcerpt(review.rows, PERMISSION_MAX_ROWS, PERMISSION_MAX_CHARS),
      '>>>',
    ),
    maxTokens: 200,
    timeoutMs: 30_000,
  });
  // Counts replies that report a failure too, but not a call that throws.
  recordGoalReviewerMetric(review.run, reply.latencyMs);
  return reply;
}

async function approveIfUnchanged(
  review: PermissionReview,
  reason: string,
  by: Reviewer,
): Promise<ReviewEnd> {
  const { session, run } = review;
  if (!isStillAsked(review)) return drop(review, 'approval not sent');
  if (!isSameRequest(review))
    return reviewAgain(review, 'request changed during review; next sweep will re-evaluate');
  // The flush awaits, so everything is tested again behind it. From there to the answer nothing
  // awaits, and no change can slip in between.
  await session.flush();
  if (run.status !== 'running') return switchedOff(review);
  if (!hasSameGoal(review)) return reviewAgain(review, 'the goal changed during review');
  // Only a lowered level voids the verdict. Judged at 2, an approval is withheld at 1, but still
  // sent at 3.
  if (run.level < review.level) return reviewAgain(review, 'Autopilot level was lowered during review');
  if (isDenied(review)) return reviewAgain(review, 'the user has denied the request');
  if (!isStillAsked(review) || !isSameRequest(review)) return drop(review, 'request changed');
  return answer(review, 'approve', reason, by);
}
