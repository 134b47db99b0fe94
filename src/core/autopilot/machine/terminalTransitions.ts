/*
 * Turns what happens in an agent's terminal, and what the user does there, into the next phase of
 * one participant in a goal run. A handler either answers REFUSED, having changed nothing, or
 * changes the member, and where this matters to others it raises the run's goal revision and then
 * wakes those who wait for progress. An ended goal turn goes on to a settle timer, a permission
 * prompt to a review, and a closed clarification turn back to idle. Steps that need the worktree
 * go through the lease or are parked until it is free.
 */
import type { SessionEvents } from './events';
import {
  deliveryOf,
  isWorktreeHeld,
  parked,
  reviewOf,
  startPhaseWithLeaseOrWait,
  yieldWorktreePeersToExternalWork,
} from './lease';
import { wakeSettledAndPeersOnGoalProgress } from './reconcile';
import { GOAL_TURN, IDLE, type Member, type Outcome, REFUSED } from './reduction';
import { type FsmParticipant, isRunPausedForAdvanced, type TurnKind, type WorkingPhase } from './state';

// What an agent does in its terminal, and what the person at that terminal does.

const AFTER_ANSWER_MS = 300;
/**
 * Used when a clarification turn ends and is explicitly reported as unanswered.
 */
const WITHOUT_ANSWER_MS = 1000;

/**
 * Both the queued and the active clarification are dropped, because an exited session can no
 * longer take a turn on them.
 */
export function sessionExited(member: Member): undefined {
  member.renew(
    { queuedClarification: undefined, activeClarificationId: undefined, phase: { kind: 'exited' } },
    { status: 'expired', reason: 'Session exited' },
  );
  member.run.bumpGoalRev();
  // Peers waiting for this very session would wait for a target that is gone, so they go idle.
  // Those waiting for another one stay as they are.
  for (const peer of member.run.members()) {
    const { phase } = peer;
    if (phase.kind === 'waiting_peer' && phase.waitingTargetId === member.sessionId)
      peer.update({ phase: IDLE });
  }
  wakeSettledAndPeersOnGoalProgress(member);
}

/**
 * The work count never falls, and a report without a number counts as one more. With 5 on record,
 * a reported 7 gives 7, a late 3 gives 5, and no number gives 6.
 */
export function terminalRunning(member: Member, event: SessionEvents['TerminalRunning']): Outcome {
  const { phase, record } = member;
  const workSeq = Math.max(record.workSeq, event.workSeq ?? record.workSeq + 1);
  // A repeated report must not build a new working phase, which would restart sinceAt and forget
  // the stalls that the watchdog has counted.
  if (phase.kind === 'working' && phase.workSeq === workSeq) return REFUSED;
  beginWork(member, workSeq);
}

/** The agent works: on the clarification that it was just sent, or on what it was at before. */
export function beginWork(member: Member, workSeq: number): void {
  const { phase, record } = member;
  // Only a delivered clarification changes the kind of turn. After any other delivery the agent
  // goes on with the kind and the clarification on record.
  const isAsked = phase.kind === 'delivering' && phase.deliveryKind === 'clarification';
  const activeTurnKind = isAsked ? 'clarification' : record.activeTurnKind;
  const activeClarificationId = isAsked ? phase.clarificationId : record.activeClarificationId;
  // While the agent already works, the epoch stays, so that what was started for this stretch of
  // work still counts. From any other phase it moves on, and what carries the older one is
  // refused.
  member.update(
    {
      epoch: phase.kind === 'working' ? record.epoch : member.nextEpoch,
      workSeq,
      blockedByUserDraft: false,
      cancelledByUser: false,
      backoffUntil: undefined,
      activeTurnKind,
      activeClarificationId,
      phase: working(member.now, workSeq, activeTurnKind, activeClarificationId),
    },
    { reason: 'Agent resumed work' },
  );
  announceWork(member);
}

/**
 * Each call starts with no stalls and no check in flight. Without a turn kind the work counts as a
 * goal turn, which is what a submission by the user relies on.
 */
export function working(
  sinceAt: number,
  workSeq: number,
  turnKind: TurnKind = 'goal',
  clarificationId?: string,
): WorkingPhase {
  return { kind: 'working', sinceAt, workSeq, turnKind, clarificationId, watchdog: { consecutiveStalls: 0 } };
}

/**
 * Used for work that has begun without asking for the lease, by the agent or by the user, so the
 * peers on the same worktree have to yield afterwards.
 */
function announceWork(member: Member): void {
  member.run.bumpGoalRev();
  yieldWorktreePeersToExternalWork(member);
  wakeSettledAndPeersOnGoalProgress(member);
}

export function terminalIdle(member: Member, event: SessionEvents['TerminalIdle']): Outcome {
  const { phase, record, now } = member;
  const { restarted, clarificationCorrelated: isAnswered, backoffMs = 0 } = event;
  // A question survives an idle report, since an agent that asks is idle anyway. Only a restart
  // removes it, whereas a permission goes as soon as its prompt has closed.
  if (phase.kind === 'waiting_user' && (phase.decisionKind === 'permission' || restarted)) {
    const reason = restarted ? 'Reconciled orphaned user decision' : 'Permission prompt closed';
    member.renew({ phase: IDLE }, { reason });
  } else if (phase.kind === 'delivering' && phase.deliveryKind === 'clarification' && isAnswered) {
    // The answer can be there before the delivery was confirmed. The turn then closes straight
    // from the delivery, without a working phase between.
    closeClarificationTurn(member, phase.clarificationId ?? record.activeClarificationId, isAnswered);
  } else if (phase.kind === 'delivering') {
    // An agent is still idle until a delivery takes effect, so idleness alone does not end one. A
    // denial whose keys have gone in is different, as it need not lead to any work.
    const wasDenied = phase.deliveryKind === 'permission_deny' && phase.step === 'confirming';
    if (!restarted && !wasDenied) return REFUSED;
    member.renew({ ...GOAL_TURN, ...(backoffMs > 0 && { backoffUntil: now + backoffMs }), phase: IDLE });
    if (restarted) member.ask('ClearPendingSubmit');
  } else if (phase.kind !== 'working') {
    return REFUSED;
  } else if (event.userCancelled) {
    // Tested before the kind of turn, so that a stopped clarification turn comes to rest too and
    // is not taken for an answered one.
    cancel(member);
  } else if (phase.turnKind === 'goal') {
    endGoalTurn(member);
  } else if (isAnswered === false) {
    // Only an explicit false comes here. An undefined value closes the turn below, though without
    // the pause that follows an answer.
    member.renew({ backoffUntil: now + WITHOUT_ANSWER_MS, phase: IDLE });
  } else {
    closeClarificationTurn(member, phase.clarificationId, isAnswered);
  }
}

/**
 * Without an id nobody can tell whose question has ended, so every peer in waiting_peer is
 * released. With the id "c2" only those waiting for "c2" are.
 */
function closeClarificationTurn(member: Member, id: string | undefined, isAnswered?: true): void {
  member.renew({
    ...GOAL_TURN,
    ...(isAnswered && { backoffUntil: member.now + AFTER_ANSWER_MS }),
    phase: IDLE,
  });
  member.run.bumpGoalRev();
  for (const peer of member.run.members()) {
    const { phase } = peer;
    if (phase.kind === 'waiting_peer' && (id === undefined || phase.waitingClarificationId === id)) {
      peer.update({ phase: IDLE });
    }
  }
  wakeSettledAndPeersOnGoalProgress(member);
}

/** The user has stopped it: it rests until it works again. */
function cancel(member: Member, change?: Partial<FsmParticipant>): void {
  // Raised before the phase is built, so that atGoalRev includes the cancellation itself and does
  // not lag behind the run from the start.
  member.run.bumpGoalRev();
  const phase = { kind: 'settled', atGoalRev: member.run.record.goalRev } as const;
  member.renew({ ...change, ...GOAL_TURN, cancelledByUser: true, phase });
}

/**
 * A queued clarification goes first, even in a paused run. Without one, a pause leads to idle, a
 * held worktree parks the settling, and otherwise the settle timer starts.
 */
function endGoalTurn(member: Member): void {
  const queued = member.record.queuedClarification;
  member.run.bumpGoalRev();
  if (queued) {
    // Taken out of the queue before it starts, or the next end of a goal turn would deliver it
    // again.
    member.update({ queuedClarification: undefined });
    startPhaseWithLeaseOrWait(member, deliveryOf(queued.id));
  } else if (isRunPausedForAdvanced(member.run.record)) {
    member.renew({ phase: IDLE });
  } else if (isWorktreeHeld(member)) {
    member.renew({ phase: parked({ kind: 'settling', trigger: 'end_of_turn' }) });
  } else {
    member.renew({ phase: { kind: 'settling_turn', epoch: member.nextEpoch, trigger: 'end_of_turn' } });
    // Comes after the change, so that the timer's stamp is read from the member as it is now.
    member.emit({ type: 'ScheduleSettleTimer', ...member.stamp });
  }
  wakeSettledAndPeersOnGoalProgress(member);
}

export function terminalPermissionPrompt(member: Member): Outcome {
  const { phase } = member;
  // A prompt that the user already has, or that is under a permission review, is not taken up
  // twice. A review of another kind gives way to it.
  if (phase.kind === 'waiting_user' || (phase.kind === 'reviewing' && phase.reviewKind === 'permission')) {
    return REFUSED;
  }
  startPhaseWithLeaseOrWait(member, reviewOf('permission', 'permission'));
}

export function terminalNeedsAttention(member: Member): Outcome {
  // Weaker than a permission prompt: it gives way to a review of any kind and to a draft of the
  // user.
  if (member.is('waiting_user', 'reviewing') || member.record.blockedByUserDraft) return REFUSED;
  startPhaseWithLeaseOrWait(member, { kind: 'settling', trigger: 'needs_attention' });
}

export function userInput(
  member: Member,
  { inputKind, hasTrailingDraft }: SessionEvents['UserInput'],
): Outcome {
  if (inputKind === 'ctrl_c') {
    cancel(member, { blockedByUserDraft: false });
  } else if (inputKind === 'draft_started') {
    // Phases in which Autopilot would soon act or type are given up, so that it does not write
    // into the user's draft. Others, such as working or waiting_user, stay.
    const phase = member.is('settling_turn', 'reviewing', 'delivering') ? IDLE : member.phase;
    member.renew({ blockedByUserDraft: true, phase });
  } else if (inputKind === 'draft_cleared') {
    member.update({ blockedByUserDraft: false });
  } else {
    // What is left is input that was submitted. The user has acted, so the answers count from 0
    // again. If the count goes from 4 to 5, a following report of running with 5 is refused as a
    // repeat.
    const workSeq = member.record.workSeq + 1;
    member.renew({
      blockedByUserDraft: hasTrailingDraft === true,
      cancelledByUser: false,
      answers: 0,
      workSeq,
      phase: working(member.now, workSeq),
    });
    announceWork(member);
  }
  return undefined;
}

export function participantEscalated(
  member: Member,
  { decisionId, decisionKind }: SessionEvents['ParticipantEscalated'],
): undefined {
  member.renew(
    { phase: { kind: 'waiting_user', decisionId, decisionKind } },
    { reason: 'Superseded by newer decision' },
  );
  return undefined;
}

const DELIVERY_OF_ANSWER = {
  approve: 'permission_approve',
  deny: 'permission_deny',
  reply: 'user_reply',
} as const;

export function userDecisionResolved(
  member: Member,
  { decisionId, action }: SessionEvents['UserDecisionResolved'],
): Outcome {
  const { phase } = member;
  if (phase.kind !== 'waiting_user' || phase.decisionId !== decisionId) return REFUSED;
  // A reply fits only a question, and approve or deny only the other kinds. A reply to a
  // permission compares true with false and is refused. With the worktree held nothing is parked:
  // the decision stays open.
  if ((action === 'reply') !== (phase.decisionKind === 'question') || isWorktreeHeld(member)) return REFUSED;
  member.renew(
    { answers: 0, cancelledByUser: false, phase: member.delivery(DELIVERY_OF_ANSWER[action]) },
    'answered',
  );
  member.run.bumpGoalRev();
  wakeSettledAndPeersOnGoalProgress(member);
}
