import { readGoalContext } from '../../context/goalText';
import { isSameSignature } from '../../screen/signature';
import { GOAL_STEP_CEILING } from '../../state/autopilot';
import { screenSignature, steeringRev } from '../../typing/hold';
import { LIMIT_REACHED, outcomeWithoutAction, type ReviewEnd, reachedLimit } from '../review';
import { actOnVerdict, askUser } from './act';
import { askForVerdict } from './askModel';
import { isOvertaken, peerEvents } from './peerNews';
import { discard, isCurrent, logTurn, type TurnReview } from './turnReview';

/** The model is asked only about what it has not seen, and is heeded only while all that it saw still holds. */
export async function decideNextStep(review: TurnReview): Promise<ReviewEnd> {
  const { autopilot, session, s } = review;
  review.goalContext = await readGoalContext(review);
  if (!isCurrent(review)) return 'dropped';
  if (!isNews(review)) {
    review.afterLock.checkCompletion = review.stateBefore === 'settled';
    return 'dropped';
  }
  const limit = reachedLimit(review);
  if (limit) return stopAtLimit(review, limit);
  review.epoch = autopilot.beginFsmReview(
    session.id,
    'turn',
    review.trigger === 'end_of_turn' ? 'end_of_turn' : 'periodic_check',
  );
  if (review.epoch === undefined) return discard(review);

  review.expectedSteeringRev = steeringRev(review);
  const known = new Set(peerEvents(review));
  const { verdict, error } = await askForVerdict(review);
  if (!isCurrent(review)) return discard(review);
  if (error) return reportFailure(review, error);
  if (verdict) {
    s.failedGoalSig = '';
    review.autopilot.runs.setReviewerFailure(review.run);
  }
  const news = peerEvents(review).filter((event) => !known.has(event));
  const isOutdated = verdict
    ? isOvertaken(verdict, news)
    : steeringRev(review) !== review.expectedSteeringRev;
  // Whoever wants this agent looked at again has taken the signature away.
  const hasMoved = s.lastQuestionSig !== review.reviewSig;
  if (isOutdated || hasMoved || !isCurrent(review)) return discard(review);
  // Nobody has moved, so the screen has changed by itself, and may go on doing so.
  if (!isSameSignature(screenSignature(session), review.screenSig)) return discard(review, 'failed');
  if (!verdict) return reportFailure(review, 'the model has answered, but decided nothing');
  const end = actOnVerdict(review, verdict);
  if (end === 'decided') s.peerAnswers = s.peerAnswers.filter((one) => !review.peerAnswers.includes(one));
  return end;
}

/** When it is, the review counts as run from here on. */
function isNews(review: TurnReview): boolean {
  const { session, s, level, goalContext, screenSig } = review;
  const revision = steeringRev(review);
  if (s.waitingForPeer && revision !== s.waitingForPeerAtRev) {
    s.waitingForPeer = false;
    s.lastQuestionSig = '';
  }
  if (review.trigger !== 'end_of_turn' && !s.waitingForPeer && revision !== s.lastIdleReviewRev)
    s.lastQuestionSig = '';
  // A text that stands in the box without its Enter is no part of the screen's signature.
  const facts = [level, goalContext, s.clarificationWakeSeq, session.ownText()];
  const reviewSig = `${screenSig}\n${JSON.stringify(facts)}`;
  if (isSameSignature(s.lastQuestionSig, reviewSig)) return false;
  s.lastQuestionSig = reviewSig;
  review.reviewSig = reviewSig;
  return true;
}

function stopAtLimit(review: TurnReview, reason: string): ReviewEnd {
  const { autopilot, s, run } = review;
  // The review of a dialog logs the limit too, but does not end the run.
  if (!s.limitLogged) logTurn(review, outcomeWithoutAction(review), LIMIT_REACHED, reason);
  s.limitLogged = true;
  if (s.goalSteps >= GOAL_STEP_CEILING) void autopilot.flows.finalizeGoalRun(run, 'limit_reached', reason);
  else askUser(review, 'circuit_breaker', LIMIT_REACHED, reason);
  return 'decided';
}

function reportFailure(review: TurnReview, error: string): ReviewEnd {
  review.autopilot.runs.setReviewerFailure(review.run, error);
  if (!isSameSignature(review.s.failedGoalSig, review.reviewSig)) {
    review.s.failedGoalSig = review.reviewSig;
    logTurn(review, outcomeWithoutAction(review), 'Goal reviewer unavailable', `Reviewer failed: ${error}`);
  }
  return discard(review, 'failed');
}
