/*
 * Takes an idle agent through one review, from the checks whether it is due to the work that
 * follows it. reviewTurnEnd turns away calls that are not due and queues reviewInTurn under the
 * project's lock. There the checks are repeated, the screen and revisions are captured in a
 * TurnReview, and decideNextStep is awaited. Follow-ups come back in afterLock and run once the
 * lock is free. steeringQueued covers the wait and the review, busy only the review itself;
 * isSettled in completion.ts reads both.
 */
import type { GoalRun } from '../../../../shared/autopilot/goalRuns';
import { markDelivery, syncSession } from '../../context/sharedContext';
import { getBlockingWorktreePeer, wakeWorktreePeers } from '../../runs/worktreePeers';
import { hasActiveCancellation } from '../../screen/cancellation';
import { dialogDetail, QUESTION_MAX_ROWS } from '../../screen/excerpts';
import { signature } from '../../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../../state/autopilot';
import type { SharedContext } from '../../state/records';
import type { SessionSteeringState } from '../../state/steeringState';
import { type Hold, steeringRev, takeHold } from '../../typing/hold';
import {
  BY_RULE,
  closeReview,
  mayAnswer,
  openReview,
  RELEASE_BACKOFF_MS,
  releaseMachine,
  reportFault,
  shownState,
  waitsForRetry,
} from '../review';
import { decideNextStep } from './decide';
import { discard, isInCheckpoint, isPaused, type TurnReview, type TurnTrigger } from './turnReview';

const DEFAULT_CHECKPOINT_TURNS = 4;
const LOST_INSTRUCTION_MS = 30_000;

/** Decides what an idle agent does next. The reviews of one project take turns, so that each sees what the last has assigned. */
export async function reviewTurnEnd(
  autopilot: Autopilot,
  session: Terminal,
  s: SessionSteeringState,
  trigger: TurnTrigger,
): Promise<void> {
  const hold = takeHold(autopilot, session, s);
  if (!hold || s.steeringQueued || !isDue(hold)) return;
  const { run } = hold;
  // The call counts the turn as a side effect, so it comes after the checks above: a turn that
  // they reject is not counted, nor is a periodic check.
  if (trigger === 'end_of_turn' && countsToCheckpoint(run)) {
    void autopilot.flows.advanced.triggerAdvancedTurnCheckpoint(run, session.id);
    return;
  }
  if (waitsForWorktree(hold) || waitsForRetry(hold)) return;
  const { cancelled, projectKey } = syncSession(autopilot, session);
  if (cancelled) return;
  // Set before the first await, so that a second call cannot slip in between the check of this
  // flag and its setting.
  s.steeringQueued = true;
  const due = await autopilot
    .withProjectSteeringLock(projectKey, () => reviewInTurn(hold, projectKey, trigger))
    .catch((error) => void reportFault(hold, error));
  // Must come before the follow-ups: a repeated review would return at once while the flag is set,
  // and isSettled would count this agent as still being steered.
  s.steeringQueued = false;
  if (due?.reviewAgain) void reviewTurnEnd(autopilot, session, s, 'periodic_check');
  if (due?.wakePeers) wakeWorktreePeers(autopilot, run, session.id);
  if (due?.checkCompletion) autopilot.flows.maybeCheckGoalCompletion(run);
}

async function reviewInTurn(
  { autopilot, session, s, run }: Hold,
  projectKey: string,
  trigger: TurnTrigger,
): Promise<TurnReview['afterLock'] | undefined> {
  // The wait for the lock may have been long, so the hold is taken anew; if it is gone or belongs
  // to another run, nothing is reviewed.
  const hold = takeHold(autopilot, session, s);
  if (hold?.run !== run || !isDue(hold) || waitsForWorktree(hold)) return undefined;
  const context = syncSession(autopilot, session);
  if (context.projectKey !== projectKey || context.cancelled) return undefined;
  if (trigger === 'periodic_check' && isInstructionUnderWay(hold, context)) return undefined;
  // Read once, so that the excerpt, the signature and the rows in the review all describe the same
  // screen.
  const rows = session.readRows(QUESTION_MAX_ROWS);
  const review: TurnReview = {
    ...openReview(hold, dialogDetail(rows)),
    trigger: s.peerAnswers.length > 0 ? 'clarification_response' : trigger,
    peerAnswers: s.peerAnswers,
    context,
    projectKey,
    rows,
    screenSig: signature(rows),
    generation: session.generation(),
    inputRevision: session.inputRevision(),
    reviewSig: '',
    expectedSteeringRev: 0,
    by: BY_RULE,
    afterLock: {},
  };
  s.busy = true;
  const end = await decideNextStep(review).catch((error) => discard(review, reportFault(review, error)));
  // reviewSig is filled only when isNews lets the review through. A later periodic check compares
  // its revision with the one kept here to tell whether anything has changed.
  if (review.reviewSig && !review.afterLock.reviewAgain) {
    s.lastIdleReviewRev = steeringRev(review);
    s.lastReviewedWorkSeq = session.workSeq();
  }
  // Worked out before the next line fills in the epoch; the other way round, a review that began
  // no epoch of its own could lose its back-off.
  const backoffMs = review.epoch === undefined ? RELEASE_BACKOFF_MS : 0;
  review.epoch ??= openTurnEpoch(review);
  if (closeReview(review, end, backoffMs)) review.afterLock.wakePeers = true;
  s.busy = false;
  return review.afterLock;
}

function isDue(hold: Hold): boolean {
  const { autopilot, session, s, run } = hold;
  if (!mayAnswer(hold) || !isIdle(session)) return false;
  if (hasActiveCancellation(session.readRows(QUESTION_MAX_ROWS), s) || isInCheckpoint(autopilot, run))
    return false;
  if (isPaused(run)) releasePausedTurnReview(hold);
  return !isPaused(run);
}

function releasePausedTurnReview(hold: Hold): void {
  const { autopilot, session } = hold;
  const participant = autopilot.fsmParticipant(session.id);
  if (participant?.phase.kind === 'settling_turn') {
    autopilot.dispatchGoalFsm({ type: 'SettleTimerFired', sessionId: session.id, epoch: participant.epoch });
  } else releaseMachine(hold, openTurnEpoch(hold), 0);
}

/** Of a turn's review that the state machine has begun by itself. */
function openTurnEpoch({ autopilot, session }: Hold): number | undefined {
  const phase = autopilot.fsmParticipant(session.id)?.phase;
  return phase?.kind === 'reviewing' && phase.reviewKind === 'turn' ? phase.epoch : undefined;
}

/** Counts this turn; true when it is the one after which the gates run. */
function countsToCheckpoint({ mode, advancedPlan, advancedState }: GoalRun): boolean {
  if (mode !== 'advanced' || !advancedState || advancedPlan?.policy.mode !== 'every_k_turns') return false;
  advancedState.turnsSinceCheckpoint += 1;
  // An interval of 0 or none falls back to 4: turns one to three return false, the fourth resets
  // the count and returns true.
  if (advancedState.turnsSinceCheckpoint < (advancedPlan.policy.turnInterval || DEFAULT_CHECKPOINT_TURNS))
    return false;
  advancedState.turnsSinceCheckpoint = 0;
  return true;
}

function waitsForWorktree(hold: Hold): boolean {
  const { autopilot, session, run } = hold;
  if (!getBlockingWorktreePeer(autopilot, run, session.id)) return false;
  // An agent shown as settled keeps that state, because isSettled accepts no state but 'settled'
  // and 'exited' and would hold back the completion check.
  if (shownState(hold) !== 'settled') autopilot.runs.setParticipantState(run, session.id, 'waiting_worktree');
  return true;
}

/** One that has led to no work for long, and that no check looks after any more, is given up. */
function isInstructionUnderWay({ autopilot, s }: Hold, context: SharedContext): boolean {
  const latest = context.instructions.at(-1);
  if (!latest || !['prepared', 'sent'].includes(latest.delivery) || s.workObservedSinceAction) return false;
  // A confirm timer keeps the instruction alive at any age. Without one, an instruction sent 10 s
  // ago still blocks the check, while one sent 31 s ago is marked 'uncertain' and lets it through.
  if (s.confirmTimer || Date.now() - Date.parse(latest.at) <= LOST_INSTRUCTION_MS) return true;
  markDelivery([latest], 'uncertain');
  autopilot.changed.sharedContexts();
  return false;
}
