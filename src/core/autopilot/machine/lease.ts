/*
 * Decides who may act in a worktree, and starts or postpones phases accordingly.
 * `findWorktreeLeaseHolder` works the holder out from the present phases.
 * `startPhaseWithLeaseOrWait` asks it and either begins the phase with its effect or parks the
 * member with the intent, from which the phase can be started later.
 * `yieldWorktreePeersToExternalWork` goes the other way: it parks what other runs had begun when
 * an agent starts to work on its own.
 */
import type { Member, Run } from './reduction';
import {
  type ControllerState,
  type FsmParticipant,
  type FsmRun,
  type ParticipantPhase,
  type ResumeIntent,
  type ReviewKind,
  type ReviewTrigger,
  runningRuns,
} from './state';

// In one worktree only the members of one run act at a time, and none while its gates run. The lease is not stored:
// it follows from the phases, so it cannot outlive them.

/** Stands for the Autopilot itself where it holds a worktree. */
export const CONTROLLER_SESSION = '__controller__';

export interface WorktreeLease {
  runId: string;
  sessionId: string;
  /** For the Autopilot's own lease, the run's first. */
  participant: FsmParticipant;
}

export function findWorktreeLeaseHolder(
  state: ControllerState,
  worktreeRoot: string,
  requester?: string,
): WorktreeLease | undefined {
  for (const run of runningRuns(state)) {
    const participants = run.participantOrder.flatMap((id) => run.participants.get(id) ?? []);
    const [first] = participants;
    // Checked before the requester's own run is skipped, so running gates keep out that run's
    // members too.
    if (first && holdsControllerWorktreeLease(run) && run.deliveryWorktreeRoot === worktreeRoot) {
      return { runId: run.id, sessionId: CONTROLLER_SESSION, participant: first };
    }
    // Members of one run do not exclude each other. Without a requester no run is skipped, and any
    // holder is found.
    if (requester !== undefined && run.participants.has(requester)) continue;
    const holder = participants.find(
      (one) => one.worktreeRoot === worktreeRoot && holdsWorktreeLease(one.phase),
    );
    if (holder) return { runId: run.id, sessionId: holder.sessionId, participant: holder };
  }
  return undefined;
}

export function holdsWorktreeLease(phase: ParticipantPhase): boolean {
  // An open permission keeps the worktree, since the agent is halfway through an action. An open
  // question gives it free for other runs.
  if (phase.kind === 'waiting_user') return phase.decisionKind === 'permission';
  return ['settling_turn', 'reviewing', 'delivering', 'working'].includes(phase.kind);
}

export function holdsControllerWorktreeLease({ status, advancedPhase }: FsmRun): boolean {
  // The status counts as well: a run that has ended holds nothing, even if its phase still names
  // the gates.
  return status === 'running' && (advancedPhase === 'verifying_gates' || advancedPhase === 'aborting_gates');
}

export function isWorktreeHeld({ run, record, sessionId }: Member): boolean {
  return findWorktreeLeaseHolder(run.reduction.state, record.worktreeRoot, sessionId) !== undefined;
}

export const reviewOf = (reviewKind: ReviewKind, trigger: ReviewTrigger, bumpEpoch = true): ResumeIntent => ({
  kind: 'review',
  reviewKind,
  trigger,
  bumpEpoch,
});

export const deliveryOf = (clarificationId: string): ResumeIntent => ({
  kind: 'deliver',
  deliveryKind: 'clarification',
  clarificationId,
});

export const parked = (resume: ResumeIntent): ParticipantPhase => ({ kind: 'waiting_worktree', resume });

export function startPhaseWithLeaseOrWait(member: Member, intent: ResumeIntent): void {
  // A run that is over or a terminal that has exited starts nothing and is not parked either.
  if (member.run.record.status !== 'running' || member.is('exited')) return;
  if (isWorktreeHeld(member)) {
    // The whole intent is kept, so that the same review, settling or delivery can be started once
    // the worktree is free.
    member.update({ phase: parked(intent) });
  } else if (intent.kind === 'review') {
    const { reviewKind, trigger } = intent;
    // Without `bumpEpoch` the review goes on under the present epoch. The record and the phase get
    // the same number either way.
    const epoch = intent.bumpEpoch ? member.nextEpoch : member.record.epoch;
    const phase = { kind: 'reviewing', epoch, reviewKind, trigger, startedAt: member.now } as const;
    // Has to come before the effect, because `stamp` takes the epoch from the record, and the
    // verdict must come back with the new one.
    member.update({ epoch, backoffUntil: undefined, phase });
    member.emit({ type: 'RunReview', ...member.stamp, reviewKind, trigger });
  } else if (intent.kind === 'settling') {
    // `renew` below moves the member to this same next epoch, so phase and record agree.
    const phase = { kind: 'settling_turn', epoch: member.nextEpoch, trigger: intent.trigger } as const;
    member.renew({ backoffUntil: undefined, phase });
    member.emit({ type: 'ScheduleSettleTimer', ...member.stamp });
  } else {
    member.renew({
      backoffUntil: undefined,
      activeTurnKind: 'clarification',
      activeClarificationId: intent.clarificationId,
      phase: member.delivery('clarification', intent.clarificationId),
    });
    member.run.bumpGoalRev();
  }
}

/** An agent has begun to work: what other runs were about to do in its worktree waits. */
export function yieldWorktreePeersToExternalWork({ run, record, sessionId }: Member): void {
  // Runs in which the working session itself takes part are left alone, as members of one run may
  // act side by side.
  const isOther = (other: Run) => !other.record.participants.has(sessionId);
  for (const peer of run.reduction
    .runningRuns()
    .filter(isOther)
    .flatMap((other) => other.members())) {
    const { phase, worktreeRoot } = peer.record;
    if (worktreeRoot !== record.worktreeRoot) continue;
    if (phase.kind === 'settling_turn') {
      peer.renew({ phase: parked({ kind: 'settling', trigger: phase.trigger }) });
    } else if (phase.kind === 'reviewing') {
      peer.renew({ phase: parked(reviewOf(phase.reviewKind, phase.trigger)) });
    } else if (phase.kind === 'delivering' && phase.step === 'waiting_enter') {
      peer.dropDelivery(parked(reviewOf('turn', 'periodic_check')));
    }
  }
}
