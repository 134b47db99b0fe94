/*
 * Moves a participant from a settled turn through review to its consequence: rest, a wait, a
 * question to a peer or the user, or input that is typed and confirmed until work begins. Answers
 * of timers, reviews and the watchdog count only if the phase and epoch they were meant for still
 * stand. A plain update keeps the epoch, so the next answer in the chain still fits; renew raises
 * it, which makes earlier answers stale and cancels timers. Steps that bring the goal on also
 * raise the run's revision, by which resting members are later judged.
 */
import type { DecisionKind } from '../../../shared/autopilot/decisions';
import type { SessionEvents, Verdict } from './events';
import { deliveryOf, isWorktreeHeld, parked, reviewOf, startPhaseWithLeaseOrWait } from './lease';
import { MAX_AUTO_DENIES, MAX_STALLS } from './limits';
import { wakeSettledAndPeersOnGoalProgress } from './reconcile';
import { IDLE, type Member, type Outcome, REFUSED } from './reduction';
import { isRunPausedForAdvanced, type ReviewKind } from './state';
import { beginWork } from './terminalTransitions';

// What the Autopilot does about a terminal: reviews, the input that they lead to, and the watchdog.

const NO_SUCH_PEER_MS = 1000;

export function settleTimerFired(member: Member, { epoch }: SessionEvents['SettleTimerFired']): Outcome {
  const { phase } = member;
  if (phase.kind !== 'settling_turn' || phase.epoch !== epoch) return REFUSED;
  const { trigger } = phase;
  const reviewKind = trigger === 'needs_attention' ? 'attention' : 'turn';
  // A paused run starts no review; the participant stays idle, since the scheduler passes over
  // paused runs.
  if (isRunPausedForAdvanced(member.run.record)) {
    member.update({ phase: IDLE });
  } else if (isWorktreeHeld(member)) {
    // The review is kept in the waiting phase, and the scheduler resumes it once the worktree is
    // no longer held.
    member.update({ phase: parked(reviewOf(reviewKind, trigger)) });
  } else {
    // The epoch of the settle timer is carried on, so the verdict must come back with that same
    // number.
    member.update({ phase: { kind: 'reviewing', epoch, reviewKind, trigger, startedAt: member.now } });
    member.emit({ type: 'RunReview', ...member.stamp, reviewKind, trigger });
  }
}

/** The sender runs the review itself. */
export function beginReview(member: Member, { reviewKind, trigger }: SessionEvents['BeginReview']): Outcome {
  const { phase, epoch } = member.record;
  // A review of another kind may replace the current one, but typing and work are not interrupted.
  if (member.is('working', 'delivering') || (phase.kind === 'reviewing' && phase.reviewKind === reviewKind)) {
    return REFUSED;
  }
  member.update({
    phase: isWorktreeHeld(member)
      ? parked(reviewOf(reviewKind, trigger, false))
      : { kind: 'reviewing', epoch, reviewKind, trigger, startedAt: member.now },
  });
}

export function reviewVerdict(
  member: Member,
  { epoch, verdict, backoffMs = 5000 }: SessionEvents['ReviewVerdict'],
): Outcome {
  const { phase } = member;
  if (phase.kind !== 'reviewing' || phase.epoch !== epoch) return REFUSED;
  const { goalRev } = member.run.record;
  const isPermission = phase.reviewKind === 'permission';
  // An error is no judgement, so it is handled before the gates. At time 10000 with the default
  // backoff, the scheduler leaves the participant alone until 15000.
  if (verdict.transientError) {
    member.update({ backoffUntil: member.now + backoffMs, phase: IDLE });
  } else if (checkSafetyGates(member, phase.reviewKind, verdict) || (isPermission && !verdict.decision)) {
    escalateToUser(member, isPermission ? 'permission' : 'question');
  } else if (isPermission) {
    answerPermission(member, verdict.decision === 'deny');
  } else if (verdict.action === 'none') {
    // The revision is noted so that later progress can tell that this member settled before it.
    member.update({ phase: { kind: 'settled', atGoalRev: goalRev } });
  } else if (verdict.action === 'wait') {
    member.update({ phase: { kind: 'waiting_peer', sinceGoalRev: goalRev } });
  } else if (verdict.action === 'ask_agent') {
    askPeer(member, member.run.member(verdict.targetSessionId));
  } else if (verdict.action) {
    takeStep(member, verdict.answer);
  }
}

/** A second line behind the reviewers' own rules. True when the verdict is blocked. */
function checkSafetyGates({ run, record }: Member, kind: ReviewKind, verdict: Verdict): boolean {
  if (kind === 'permission' && verdict.decision === 'deny') {
    return !run.record.allowAutoDeny || record.consecutiveAutoDenies >= MAX_AUTO_DENIES;
  }
  if (kind !== 'turn' || verdict.action !== 'answer') return false;
  const repeats = record.lastAnswer !== '' && record.lastAnswer === verdict.answer;
  // Answers are counted only after this check: with a limit of 3, three pass and the fourth is
  // blocked.
  return repeats || record.answers >= run.record.answerLimit;
}

/** No card stands behind such a decision: it holds the participant until the next sweep, or until it works. */
function escalateToUser(member: Member, decisionKind: DecisionKind): void {
  const decisionId = `dec-${member.run.reduction.take('nextDecisionSeq')}`;
  member.renew({ phase: { kind: 'waiting_user', decisionId, decisionKind } });
}

function answerPermission(member: Member, isDenied: boolean): void {
  // The delivery is built for the next epoch and renew moves to it in the same change: from 4,
  // both become 5. An approval sets the count back to 0, so only denials in a row add up.
  member.renew({
    consecutiveAutoDenies: isDenied ? member.record.consecutiveAutoDenies + 1 : 0,
    phase: member.delivery(isDenied ? 'permission_deny' : 'permission_approve'),
  });
  member.run.bumpGoalRev();
}

function askPeer(member: Member, peer: Member | undefined): void {
  // A missing or exited peer could not reply, and a member cannot wait for itself; it becomes idle
  // and may be scheduled again after a second.
  if (!peer || peer.sessionId === member.sessionId || peer.is('exited')) {
    member.update({ backoffUntil: member.now + NO_SUCH_PEER_MS, phase: IDLE });
    return;
  }
  const id = `clar-${member.run.reduction.take('nextClarSeq')}`;
  const sinceGoalRev = member.run.record.goalRev;
  // While it waits for a certain clarification, mere progress of the goal does not wake the asker.
  member.update({
    phase: {
      kind: 'waiting_peer',
      sinceGoalRev,
      waitingClarificationId: id,
      waitingTargetId: peer.sessionId,
    },
  });
  // The default applies only when nothing is queued, so a question that already waits there is
  // kept.
  const { phase, blockedByUserDraft, queuedClarification = { id } } = peer.record;
  // A turn review may give way to a question; reviews of a permission or of attention may not.
  const isFree =
    peer.is('idle', 'settled', 'waiting_peer', 'waiting_worktree') ||
    (phase.kind === 'reviewing' && phase.reviewKind === 'turn');
  if (isFree && !blockedByUserDraft) startPhaseWithLeaseOrWait(peer, deliveryOf(id));
  else peer.update({ queuedClarification });
}

function takeStep(member: Member, answer: string | undefined): void {
  const { run, record } = member;
  // The steps are counted per participant, but reaching the ceiling ends the whole run. With a
  // ceiling of 3, the fourth step is not typed.
  if (record.goalSteps >= run.record.stepCeiling) {
    run.update({ status: 'limit_reached' });
    return;
  }
  run.update({ commandCount: run.record.commandCount + 1 });
  member.renew({
    lastAnswer: answer || record.lastAnswer,
    answers: record.answers + 1,
    goalSteps: record.goalSteps + 1,
    activeTurnKind: 'goal',
    phase: member.delivery('work'),
  });
  // The revision must rise before the others are woken: a peer settled at 7 counts as behind only
  // once the run is at 8.
  run.bumpGoalRev();
  wakeSettledAndPeersOnGoalProgress(member);
}

export function enterDelayFired(
  member: Member,
  { epoch, failed }: SessionEvents['EnterDelayFired'],
): Outcome {
  const { phase } = member;
  if (phase.kind !== 'delivering' || phase.step !== 'waiting_enter' || phase.epoch !== epoch) return REFUSED;
  // Giving up starts a new epoch, while going on keeps it, so that the confirm timer still fits
  // this delivery.
  if (failed) member.dropDelivery();
  else member.update({ phase: { ...phase, step: 'confirming' } });
}

export function confirmTimerFired(member: Member, event: SessionEvents['ConfirmTimerFired']): Outcome {
  const { phase, workSeq } = member.record;
  if (phase.kind !== 'delivering' || phase.step !== 'confirming' || phase.epoch !== event.epoch)
    return REFUSED;
  // Observed work must count as new since the delivery began: with baseline 4, a work number of 4
  // becomes 5, while 6 stays 6.
  if (event.workObserved) beginWork(member, Math.max(workSeq, phase.baselineWorkSeq + 1));
  else if (event.promptClosed) member.renew({ phase: IDLE });
}

export function watchdogVerdict(member: Member, event: SessionEvents['WatchdogVerdict']): Outcome {
  const { phase, epoch } = member.record;
  if (phase.kind !== 'working' || epoch !== event.epoch) return REFUSED;
  // Without a recorded check the verdict is taken as belonging to the current epoch.
  const { consecutiveStalls: before, inFlightEpoch = epoch } = phase.watchdog;
  if (inFlightEpoch !== epoch) return REFUSED;
  // Work clears the count, a stall adds one, and an idle terminal leaves it as it was.
  const consecutiveStalls = { working: 0, stalled: before + 1, actually_idle: before }[event.status];
  if (event.status === 'working' && event.fromStuckState) member.ask('CalibrateMonitorRunning');
  if (consecutiveStalls >= MAX_STALLS) escalateToUser(member, 'question');
  else member.update({ phase: { ...phase, watchdog: { consecutiveStalls, lastCheckAt: member.now } } });
}

/** The terminal is the one that is asked. */
export function clarificationDispatched(
  member: Member,
  { clarificationId, requesterSessionId }: SessionEvents['ClarificationDispatched'],
): undefined {
  const { phase } = member;
  // A terminal at work keeps its phase and only has its turn marked as a clarification; any other
  // begins a delivery. The new epoch makes pending answers stale in both cases.
  member.renew({
    backoffUntil: undefined,
    queuedClarification: undefined,
    activeTurnKind: 'clarification',
    activeClarificationId: clarificationId,
    phase:
      phase.kind === 'working'
        ? { ...phase, turnKind: 'clarification', clarificationId }
        : member.delivery('clarification', clarificationId),
  });
  member.run.bumpGoalRev();
  const requester = member.run.member(requesterSessionId);
  const waiting = requester?.phase;
  // A requester that already waits for a given clarification keeps it; only a general wait is tied
  // to this one.
  if (waiting?.kind === 'waiting_peer' && waiting.waitingClarificationId === undefined) {
    requester?.update({
      phase: { ...waiting, waitingClarificationId: clarificationId, waitingTargetId: member.sessionId },
    });
  }
}
