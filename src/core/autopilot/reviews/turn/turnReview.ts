import type { AutopilotEntry, GoalRun } from '../../../../shared/autopilot/goalRuns';
import type { Rows } from '../../screen/excerpts';
import { type Autopilot, isIdle } from '../../state/autopilot';
import type { ClarificationUpdate, SharedContext } from '../../state/records';
import { stillHolds } from '../../typing/hold';
import { hasSameGoal, logReview, type Review, type ReviewEnd, type Reviewer } from '../review';

export type TurnTrigger = 'end_of_turn' | 'periodic_check' | 'clarification_response';

export interface TurnReview extends Review {
  trigger: TurnTrigger;
  peerAnswers: readonly ClarificationUpdate[];
  context: SharedContext;
  projectKey: string;
  rows: Rows;
  screenSig: string;
  generation: string;
  inputRevision: number;
  /** All that the model's answer depends on. Empty as long as the review does not count as run. */
  reviewSig: string;
  expectedSteeringRev: number;
  by: Reviewer;
  /** What is due once the project's lock is free. */
  afterLock: { reviewAgain?: boolean; wakePeers?: boolean; checkCompletion?: boolean };
}

/** Nothing that the review rests on has changed; it is asked after every wait. */
export function isCurrent(review: TurnReview): boolean {
  const { autopilot, session, run } = review;
  return (
    isUndisturbed(review) &&
    isIdle(session) &&
    session.canOperateTerminal() &&
    !isPaused(run) &&
    !isInCheckpoint(autopilot, run)
  );
}

/** The part of that which the Autopilot's own typing leaves as it is. */
export function isUndisturbed(review: TurnReview): boolean {
  const { session } = review;
  return (
    stillHolds(review) &&
    hasSameGoal(review) &&
    session.generation() === review.generation &&
    session.inputRevision() === review.inputRevision &&
    !review.context.cancelled
  );
}

export function isPaused({ mode, advancedState }: GoalRun): boolean {
  return mode === 'advanced' && (advancedState?.phase ?? 'idle') !== 'idle';
}

export function isInCheckpoint(autopilot: Autopilot, run: GoalRun): boolean {
  return autopilot.checkpointInFlight.has(run.id);
}

/** Ends so that the same screen may be reviewed again. */
export function discard({ s }: TurnReview, end: ReviewEnd = 'dropped'): ReviewEnd {
  s.lastQuestionSig = '';
  return end;
}

export function logTurn(
  review: TurnReview,
  outcome: AutopilotEntry['outcome'],
  request: string,
  reason: string,
  answer?: string,
): void {
  logReview(review, {
    kind: 'goal',
    outcome,
    request: request || 'Progress against goal',
    reason,
    answer,
    ...review.by,
  });
}
