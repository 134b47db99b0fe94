import type { AutopilotEntry, GoalParticipantState } from '../../../shared/autopilot/goalRuns';
import type { ReviewerReply } from '../../terminals/autopilot/autopilotServices';
import { effectiveGoalTextForSession } from '../context/goalText';
import { effectiveAnswerLimit, GOAL_STEP_CEILING } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import { participantOf } from '../state/registry';
import { type Hold, isMax, stillHolds } from '../typing/hold';

// What the reviews of permissions, of turns and of dialogs have in common.

export const RELEASE_BACKOFF_MS = 2000;
export const LIMIT_REACHED = 'Automatic answer limit reached';

/** Only "failed" delays the next review. "dropped": there was nothing to do, or the user, a peer or the goal has moved. */
export type ReviewEnd = 'decided' | 'dropped' | 'failed';

/** A model's name and latency, or the name of what has decided in its place. */
export type Reviewer = Pick<AutopilotEntry, 'reviewer' | 'latencyMs'>;
export const BY_RULE: Reviewer = { reviewer: 'rule' };

export interface Review extends Hold {
  agentGoal: string;
  globalGoal: string;
  /** The goal texts with their files, once they are read. */
  goalContext: string;
  /** What the screen shows, for the log and for the user. */
  detail: string;
  stateBefore: GoalParticipantState | undefined;
  workSeq: number;
  /** Of the state machine's review, when that has let one begin. */
  epoch?: number;
}

export function openReview(hold: Hold, detail: string): Review {
  const { autopilot, session } = hold;
  const { agentGoal, globalGoal } = effectiveGoalTextForSession(autopilot, session);
  const stateBefore = shownState(hold);
  return { ...hold, agentGoal, globalGoal, goalContext: '', detail, stateBefore, workSeq: session.workSeq() };
}

/** In its words. A file that they name may change all the time, such as a log. */
export function hasSameGoal({ autopilot, session, ...judged }: Review): boolean {
  const { agentGoal, globalGoal } = effectiveGoalTextForSession(autopilot, session);
  return agentGoal === judged.agentGoal && globalGoal === judged.globalGoal;
}

export function reviewerOf({ reviewer, latencyMs }: ReviewerReply): Reviewer {
  return { reviewer, latencyMs };
}

export function logReview(
  { autopilot, session, agentGoal, globalGoal, goalContext, detail }: Review,
  fields: Reviewer & Pick<AutopilotEntry, 'kind' | 'outcome' | 'request' | 'reason' | 'answer'>,
): void {
  autopilot.entry(session, {
    detail,
    ...(agentGoal && { goal: agentGoal }),
    ...(globalGoal && { globalGoal }),
    ...(goalContext && { goalContext }),
    ...fields,
  });
}

/** At the highest level nothing is called left to the user that has no card. */
export function outcomeWithoutAction({ level }: Hold): 'reviewed' | 'left_to_user' {
  return isMax(level) ? 'reviewed' : 'left_to_user';
}

export function answerLimit({ autopilot, level }: Hold): number {
  return effectiveAnswerLimit(autopilot.services.getConfig(), level);
}

export function reachedLimit(hold: Hold): string | undefined {
  const limit = answerLimit(hold);
  if (hold.s.goalSteps >= GOAL_STEP_CEILING)
    return `Rule: reached the per-goal limit of ${GOAL_STEP_CEILING} automatic steps`;
  return hold.s.answers >= limit
    ? `Rule: reached the limit of ${limit} automatic answers in a row`
    : undefined;
}

/** Whether the Autopilot may answer in this terminal at all. */
export function mayAnswer(hold: Hold): boolean {
  const { autopilot, session, s } = hold;
  return (
    answerLimit(hold) > 0 &&
    autopilot.states.get(session.id) === s &&
    !s.busy &&
    !s.isLeftToUser(session) &&
    session.canOperateTerminal() &&
    !hasPendingDecisionForSession(autopilot, session.id)
  );
}

/** True while the delay after a failed review lasts. The state machine is told to ask again when it is over. */
export function waitsForRetry(hold: Hold, request?: string): boolean {
  const remainingMs = hold.s.retry.remainingMs(request);
  if (remainingMs > 0) releaseMachine(hold, hold.autopilot.getFsmEpoch(hold.session.id), remainingMs);
  return remainingMs > 0;
}

/** Ends the state machine's review of that epoch, if no verdict has. */
export function releaseMachine(
  { autopilot, session }: Hold,
  epoch: number | undefined,
  backoffMs: number,
): void {
  const sessionId = session.id;
  const participant = autopilot.fsmParticipant(sessionId);
  if (participant?.phase.kind !== 'reviewing' || participant.epoch !== epoch) return;
  const standing = hasPendingDecisionForSession(autopilot, sessionId);
  autopilot.dispatchGoalFsm(
    standing
      ? { type: 'ParticipantEscalated', sessionId, decisionId: standing.id, decisionKind: standing.kind }
      : { type: 'ReviewVerdict', sessionId, epoch, verdict: { transientError: true }, backoffMs },
  );
}

/** The end of every review. Answers whether it leaves the worktree to others. */
export function closeReview(review: Review, end: ReviewEnd, backoffMs: number, request?: string): boolean {
  const { autopilot, session, s, run } = review;
  if (run.status !== 'running') return false;
  const isUnmoved = stillHolds(review) && session.workSeq() === review.workSeq;
  if (end === 'decided') s.retry.reset();
  if (end === 'failed' && isUnmoved) s.retry.noteFailure(request);
  releaseMachine(review, review.epoch, Math.max(backoffMs, s.retry.remainingMs(request)));
  const state = shownState(review);
  if (state === 'steering')
    autopilot.runs.setParticipantState(
      run,
      session.id,
      review.stateBefore === 'settled' ? 'settled' : 'idle',
    );
  return state === 'steering' || state === 'waiting_user';
}

/** Nobody waits for a review, so nobody could catch its error. */
export function reportFault({ session }: Hold, error: unknown): ReviewEnd {
  console.error(`[Autopilot] review failed session=${session.id}:`, error);
  return 'failed';
}

export function shownState({ run, session }: Hold): GoalParticipantState | undefined {
  return participantOf(run, session.id)?.state;
}
