import { deliveryOf, isWorktreeHeld, reviewOf, startPhaseWithLeaseOrWait } from './lease';
import { IDLE, type Member, type Reduction, type Run } from './reduction';
import { type FsmParticipant, isRunPausedForAdvanced } from './state';

/** The end of every accepted event: whoever may go on does, and a run in which nobody can is looked at. */
export function reconcileGoals(reduction: Reduction): void {
  scheduleEligibleParticipants(reduction);
  const stuck = reduction.runningRuns().filter(waitsForItself);
  for (const run of stuck) {
    run.update({ lastMutualWaitWakeRev: run.record.goalRev });
    for (const member of run.members()) if (member.is('waiting_peer')) member.update({ phase: IDLE });
  }
  if (stuck.length > 0) scheduleEligibleParticipants(reduction);
  for (const run of reduction.runningRuns()) markCompletion(run);
}

/** A member has brought its run on: those who settled or began to wait before that are looked at again. */
export function wakeSettledAndPeersOnGoalProgress({ run, sessionId }: Member): void {
  const { status, goalRev } = run.record;
  if (status !== 'running') return;
  const isBehind = ({ phase, cancelledByUser }: FsmParticipant) =>
    phase.kind === 'waiting_peer'
      ? phase.sinceGoalRev !== goalRev && phase.waitingClarificationId === undefined
      : phase.kind === 'settled' && !cancelledByUser && phase.atGoalRev !== goalRev;
  for (const peer of run.members()) {
    if (peer.sessionId !== sessionId && isBehind(peer.record)) peer.update({ phase: IDLE });
  }
}

/** Those who wait for their worktree come before those who have nothing to do. */
function scheduleEligibleParticipants(reduction: Reduction): void {
  const members = reduction
    .runningRuns()
    .filter((run) => !isRunPausedForAdvanced(run.record))
    .flatMap((run) => run.members())
    .filter(({ record }) => !record.blockedByUserDraft && (record.backoffUntil ?? 0) <= reduction.now);
  for (const member of members) {
    const { phase } = member;
    if (phase.kind === 'waiting_worktree' && !isWorktreeHeld(member)) {
      startPhaseWithLeaseOrWait(member, phase.resume);
    }
  }
  for (const member of members.filter((one) => one.is('idle'))) {
    const queued = member.record.queuedClarification;
    if (queued) member.update({ queuedClarification: undefined });
    startPhaseWithLeaseOrWait(member, queued ? deliveryOf(queued.id) : reviewOf('turn', 'periodic_check'));
  }
}

/** Some wait for progress that nobody is left to make. They are woken once a revision. */
function waitsForItself(run: Run): boolean {
  const members = run.members();
  const isAtRest = (member: Member) =>
    member.is('waiting_peer', 'waiting_worktree', 'settled', 'exited') && !member.record.queuedClarification;
  return (
    run.record.lastMutualWaitWakeRev !== run.record.goalRev &&
    members.some((member) => member.is('waiting_peer')) &&
    members.every(isAtRest)
  );
}

function markCompletion(run: Run): void {
  const { record } = run;
  const members = run.members();
  if (isRunPausedForAdvanced(record) || record.completionCheck) return;
  if ((record.completionBackoffUntil ?? 0) > run.reduction.now) return;
  if (members.length === 0 || !members.every((member) => member.is('settled', 'exited'))) return;
  const hasWorkToVerify =
    record.mode === 'advanced' &&
    members.some((member) => member.record.workSeq > member.record.initialWorkSeq);
  if (members.every((member) => member.is('exited')) && !hasWorkToVerify) run.update({ status: 'blocked' });
  else run.update({ completionCheck: { atGoalRev: record.goalRev }, completionBackoffUntil: undefined });
}
