/*
 * Applies the events that concern a whole run to the reduction that is under way. A handler looks
 * up its run, returns `REFUSED` if the event does not fit, and otherwise changes the records
 * through `Run` and `Member`; returning nothing means that the event was accepted. Members are
 * woken by setting them to `IDLE`, from which the machine goes on to review them. The goal
 * revision ties this together: new directions and progress raise it, and a completion verdict
 * counts only for the revision at which its check began.
 */
import type { GoalEvents, StartingParticipant } from './events';
import { isWorktreeHeld, parked, reviewOf, yieldWorktreePeersToExternalWork } from './lease';
import { MAX_CONTINUES_WITHOUT_PROGRESS } from './limits';
import { wakeSettledAndPeersOnGoalProgress } from './reconcile';
import { IDLE, type Member, type Outcome, REFUSED, type Reduction, type Run } from './reduction';
import type { FsmParticipant, FsmRun, ParticipantPhase } from './state';
import { working } from './terminalTransitions';

// What happens to a run as a whole: its start and end, sweeps, new directions, the verifying of its plan.

const AFTER_MALFORMED_MS = 5000;

/**
 * Builds the run from its defaults and puts it into the state. With no participants the delivery
 * worktree stays undefined unless the event names one.
 */
export function goalStarted(reduction: Reduction, event: GoalEvents['GoalStarted']): undefined {
  const { runId, participants } = event;
  const { state, now } = reduction;
  const run: FsmRun = {
    id: runId,
    mode: event.mode ?? 'simple',
    deliveryWorktreeRoot: event.deliveryWorktreeRoot ?? participants[0]?.worktreeRoot,
    advancedPhase: 'idle',
    consecutiveSnapshotInvalidations: 0,
    goalRev: 1,
    status: 'running',
    allowAutoDeny: event.allowAutoDeny ?? false,
    answerLimit: event.answerLimit ?? 3,
    stepCeiling: event.stepCeiling ?? 50,
    commandCount: 0,
    continueNoProgressCount: 0,
    lastContinueCommandCount: 0,
    lastMutualWaitWakeRev: -1,
    participantOrder: participants.map(({ sessionId }) => sessionId),
    participants: new Map(participants.map((entry) => [entry.sessionId, newParticipant(entry, now)])),
  };
  // A run started again under a known id replaces the old record but keeps its place, so no id
  // stands in the order twice.
  const runOrder = state.runs.has(runId) ? state.runOrder : [...state.runOrder, runId];
  // Makes a new state and a new map instead of changing the given ones, which the caller may still
  // hold. It has to come before the loop, because `reduction.run` finds the new run only once it
  // is stored.
  reduction.state = { ...state, runOrder, runs: new Map(state.runs).set(runId, run) };
  for (const member of reduction.run(runId)?.members() ?? []) {
    // An agent that is already at work when the goal starts has its worktree at once, so other
    // runs put off what they were about to do there.
    if (member.is('working')) yieldWorktreePeersToExternalWork(member);
  }
}

/**
 * The epoch starts at 1, so the first review, which raises it, runs under epoch 2. A draft that
 * the user has already begun blocks the participant from the start.
 */
function newParticipant(entry: StartingParticipant, now: number): FsmParticipant {
  const { sessionId, worktreeRoot, workSeq = 0, hasActiveDraft = false } = entry;
  return {
    sessionId,
    worktreeRoot,
    epoch: 1,
    initialWorkSeq: workSeq,
    workSeq,
    activeTurnKind: 'goal',
    blockedByUserDraft: hasActiveDraft,
    cancelledByUser: false,
    lastAnswer: '',
    answers: 0,
    goalSteps: 0,
    consecutiveAutoDenies: 0,
    phase: firstPhase(entry, now),
  };
}

/**
 * A terminal that shows a prompt is parked with the matching review instead of reviewing at once,
 * because the worktree may be held by another run. Statuses not named here count as idle.
 */
function firstPhase({ initialStatus, workSeq = 0 }: StartingParticipant, now: number): ParticipantPhase {
  if (initialStatus === 'running') return working(now, workSeq);
  if (initialStatus === 'waiting_permission') return parked(reviewOf('permission', 'permission'));
  return initialStatus === 'needs_attention' ? parked(reviewOf('attention', 'needs_attention')) : IDLE;
}

export function sweepTick(
  reduction: Reduction,
  { watchdogIntervalMs = 300_000, deliveringTimeoutMs = 0 }: GoalEvents['SweepTick'],
): undefined {
  // A limit of 0 or less is never over, which is how a timeout is switched off.
  const isOver = (limit: number, since: number) => limit > 0 && reduction.now - since >= limit;
  for (const member of reduction.runningRuns().flatMap((run) => run.members())) {
    const { phase, epoch } = member.record;
    // While a check is under way `inFlightEpoch` is set, and later ticks ask for no second one.
    if (phase.kind === 'working' && phase.watchdog.inFlightEpoch === undefined) {
      // Counts from the later of the start of work and the last check. With an interval of
      // 300,000, work since 1,000,000 and a check at 1,200,000, the next is due at 1,500,000.
      if (!isOver(watchdogIntervalMs, Math.max(phase.sinceAt, phase.watchdog.lastCheckAt ?? 0))) continue;
      member.update({ phase: { ...phase, watchdog: { ...phase.watchdog, inFlightEpoch: epoch } } });
      member.emit({ type: 'RunWatchdog', ...member.stamp });
    } else if (phase.kind === 'delivering' && isOver(deliveringTimeoutMs, phase.startedAt)) {
      member.dropDelivery();
    }
  }
}

export function chatProposalConfirmed(
  reduction: Reduction,
  event: GoalEvents['ChatProposalConfirmed'],
): Outcome {
  const run = reduction.runningRun(event.runId);
  if (!run) return REFUSED;
  if (event.kind === 'steer_agent') return steer(run.member(event.sessionId), event.text ?? '');
  startAfresh(run, event.kind === 'resume_goal');
}

function steer(member: Member | undefined, text: string): Outcome {
  if (!member) return REFUSED;
  const { run, phase, record } = member;
  // An open question may be overtaken by a steer, but an open permission may not: there the
  // terminal is waiting on its own prompt, and typed text would land in it.
  const isFree =
    member.is('idle', 'settled', 'waiting_peer') ||
    (phase.kind === 'waiting_user' && phase.decisionKind === 'question');
  // Everything is checked before the first change, so a refused steer leaves no trace in the run.
  if (!isFree || record.blockedByUserDraft || isWorktreeHeld(member)) return REFUSED;
  // Counts as a command, so that `goOn` sees progress and begins its count of fruitless continues
  // anew.
  run.update({ commandCount: run.record.commandCount + 1 });
  member.renew(
    {
      cancelledByUser: false,
      answers: 0,
      lastAnswer: text,
      activeTurnKind: 'goal',
      phase: member.delivery('chat_steer'),
    },
    { reason: 'Superseded by Goal Chat steer' },
  );
  run.bumpGoalRev();
  wakeSettledAndPeersOnGoalProgress(member);
}

/** A new goal text wakes those who rest; a resume also those who are stuck, and gives them a new budget. */
function startAfresh(run: Run, resumes: boolean): void {
  run.bumpGoalRev();
  run.update({ ...NO_COMPLETION_CHECK, continueNoProgressCount: 0, lastMutualWaitWakeRev: -1 });
  // False when the run is not resumed, and spreading false adds nothing, so the counters then stay
  // as they are.
  const budget = resumes && { answers: 0, goalSteps: 0, lastAnswer: '' };
  for (const member of run.members()) {
    const isStuck = member.is('idle', 'waiting_worktree', 'delivering', 'settling_turn');
    if (member.is('settled', 'waiting_peer') || (resumes && isStuck)) {
      member.renew({ ...budget, cancelledByUser: false, backoffUntil: undefined, phase: IDLE });
    }
  }
}

const NO_COMPLETION_CHECK = { completionCheck: undefined, completionBackoffUntil: undefined };

export function goalProgressBumped(
  reduction: Reduction,
  { runId, sessionId = '' }: GoalEvents['GoalProgressBumped'],
): Outcome {
  // An explicit `runId` has to be a running run; otherwise the run is found through the member.
  const run = runId === undefined ? reduction.member(sessionId)?.run : reduction.runningRun(runId);
  if (!run) return REFUSED;
  run.bumpGoalRev();
}

export function completionVerdict(
  reduction: Reduction,
  { runId, atGoalRev, status }: GoalEvents['CompletionVerdict'],
): Outcome {
  const run = reduction.runningRun(runId);
  // Also refuses when the run is gone or no check is under way, since undefined does not equal a
  // revision.
  if (run?.record.completionCheck?.atGoalRev !== atGoalRev) return REFUSED;
  // Cleared before the revisions are compared, so that an outdated verdict still ends its check
  // and makes room for a new one.
  run.update({ completionCheck: undefined });
  // The goal has moved on during the check, so the verdict is dropped, though the event counts as
  // accepted.
  if (run.record.goalRev !== atGoalRev) return;
  if (status === 'continue') goOn(run);
  else if (status === 'malformed') run.update({ completionBackoffUntil: reduction.now + AFTER_MALFORMED_MS });
  else run.update({ status });
}

function goOn(run: Run): void {
  const { commandCount, lastContinueCommandCount, continueNoProgressCount } = run.record;
  // Commands since the last continue start the count at 1 again. With 4 commands then and 4 now a
  // count of 1 becomes 2; with 5 now it is 1.
  const inARow = commandCount === lastContinueCommandCount ? continueNoProgressCount + 1 : 1;
  const wakeable = run.members().filter((member) => member.is('settled') && !member.record.cancelledByUser);
  // With the limit at 2, the third fruitless continue blocks the run. So does having nobody to
  // wake, as the run could not get any further by itself.
  if (inARow > MAX_CONTINUES_WITHOUT_PROGRESS || wakeable.length === 0) {
    run.update({ status: 'blocked' });
    return;
  }
  run.bumpGoalRev();
  run.update({ continueNoProgressCount: inARow, lastContinueCommandCount: commandCount });
  for (const member of wakeable) member.update({ phase: IDLE });
}

export function goalFinalized(reduction: Reduction, { runId, status }: GoalEvents['GoalFinalized']): Outcome {
  const run = reduction.runningRun(runId);
  if (!run) return REFUSED;
  run.update({ ...NO_COMPLETION_CHECK, status });
  // Nothing to change, but renewing moves the members to a new epoch, so timers and reviews from
  // before the end come too late.
  for (const member of run.members()) member.renew({});
}

export function advancedPhaseChanged(
  reduction: Reduction,
  { runId, phase }: GoalEvents['AdvancedPhaseChanged'],
): Outcome {
  const run = reduction.runningRun(runId);
  if (!run) return REFUSED;
  // Going back to idle also drops a completion check under way, whose verdict is then refused.
  run.update({ advancedPhase: phase, ...(phase === 'idle' && { completionCheck: undefined }) });
}

/** Also for a run that has ended meanwhile. */
export function gateAbortCompleted(
  reduction: Reduction,
  { runId, finalizeStatus }: GoalEvents['GateAbortCompleted'],
): Outcome {
  const run = reduction.run(runId);
  if (!run) return REFUSED;
  run.update({
    advancedPhase: 'idle',
    completionCheck: undefined,
    status: finalizeStatus ?? run.record.status,
  });
}

export function advancedSnapshotDrifted(
  reduction: Reduction,
  { runId, maxInvalidations = 2 }: GoalEvents['AdvancedSnapshotDrifted'],
): Outcome {
  const run = reduction.runningRun(runId);
  if (!run) return REFUSED;
  // With the default of 2, the first drift sends the run back to idle for another attempt and the
  // second makes it wait for a decision about the goal.
  const count = run.record.consecutiveSnapshotInvalidations + 1;
  run.update({
    consecutiveSnapshotInvalidations: count,
    advancedPhase: count >= maxInvalidations ? 'waiting_goal_decision' : 'idle',
    completionCheck: undefined,
  });
}
