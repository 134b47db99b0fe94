import type { ControllerEffect, DecisionExit } from './events';
import {
  type ControllerState,
  type DeliveringPhase,
  type FsmParticipant,
  type FsmRun,
  type ParticipantPhase,
  type PhaseKind,
  runningRuns,
  updateRun,
} from './state';

/** What a transition answers when the event does not fit: nothing changes then, and nothing is reconciled. */
export const REFUSED = 'refused';
export type Outcome = typeof REFUSED | undefined;

export const IDLE = { kind: 'idle' } as const;
export const GOAL_TURN = { activeTurnKind: 'goal', activeClarificationId: undefined } as const;

/** One event on its way through the machine: the state so far, and the effects so far. */
export class Reduction {
  readonly effects: ControllerEffect[] = [];

  constructor(
    public state: ControllerState,
    readonly now: number,
  ) {}

  run(runId: string): Run | undefined {
    const record = this.state.runs.get(runId);
    return record && new Run(this, record);
  }

  runningRun(runId: string): Run | undefined {
    const run = this.run(runId);
    return run?.record.status === 'running' ? run : undefined;
  }

  runningRuns(): Run[] {
    return runningRuns(this.state).map((record) => new Run(this, record));
  }

  /** The terminal's place in the running run in which it takes part. */
  member(sessionId: string): Member | undefined {
    return this.runningRuns()
      .find((run) => run.record.participants.has(sessionId))
      ?.member(sessionId);
  }

  /** The next number of a counter. */
  take(counter: 'nextDecisionSeq' | 'nextClarSeq'): number {
    const number = this.state[counter];
    this.state = { ...this.state, [counter]: number + 1 };
    return number;
  }
}

/** A run during a reduction. Its record is always the newest. */
export class Run {
  constructor(
    readonly reduction: Reduction,
    private readonly first: FsmRun,
  ) {}

  get record(): FsmRun {
    return this.reduction.state.runs.get(this.first.id) ?? this.first;
  }

  update(patch: Partial<FsmRun>): void {
    this.reduction.state = updateRun(this.reduction.state, this.first.id, patch);
  }

  bumpGoalRev(): void {
    this.update({ goalRev: this.record.goalRev + 1 });
  }

  member(sessionId: string | undefined): Member | undefined {
    const record = sessionId === undefined ? undefined : this.record.participants.get(sessionId);
    return record && new Member(this, record);
  }

  members(): Member[] {
    return this.record.participantOrder.flatMap((sessionId) => this.member(sessionId) ?? []);
  }
}

const LEFT_DECISION: DecisionExit = {
  status: 'resolved_in_terminal',
  reason: 'Transitioned out of waiting_user',
};

/** How a pending decision ends with a change; "answered" when the controller has closed it already. */
type Exit = Partial<DecisionExit> | 'answered';

/** A participant during a reduction. Its record is always the newest. */
export class Member {
  readonly sessionId: string;
  readonly now: number;

  constructor(
    readonly run: Run,
    private readonly first: FsmParticipant,
  ) {
    this.sessionId = first.sessionId;
    this.now = run.reduction.now;
  }

  get record(): FsmParticipant {
    return this.run.record.participants.get(this.sessionId) ?? this.first;
  }

  get phase(): ParticipantPhase {
    return this.record.phase;
  }

  get nextEpoch(): number {
    return this.record.epoch + 1;
  }

  is(...kinds: PhaseKind[]): boolean {
    return kinds.includes(this.phase.kind);
  }

  /** The one way in which a participant changes. */
  update(change: Partial<FsmParticipant>, exit: Exit = {}): void {
    const { sessionId, record: before } = this;
    const after = { ...before, ...change };
    const hasNewEpoch = after.epoch !== before.epoch;
    if (hasNewEpoch && after.phase.kind === 'working') {
      after.phase = { ...after.phase, watchdog: { ...after.phase.watchdog, inFlightEpoch: undefined } };
    }
    const decision = decisionOf(before.phase);
    if (decision !== undefined && decision !== decisionOf(after.phase) && exit !== 'answered') {
      this.emit({ type: 'ResolveDecision', sessionId, ...LEFT_DECISION, ...exit });
    }
    if (hasNewEpoch) this.ask('CancelParticipantTimers');
    this.run.update({ participants: new Map(this.run.record.participants).set(sessionId, after) });
  }

  /** A change after which all that was started for it is forgotten. */
  renew(change: Partial<FsmParticipant>, exit?: Exit): void {
    this.update({ ...change, epoch: this.nextEpoch }, exit);
  }

  /** The phase of a delivery that begins with the next epoch. */
  delivery(deliveryKind: DeliveringPhase['deliveryKind'], clarificationId?: string): DeliveringPhase {
    const isKey = deliveryKind === 'permission_approve' || deliveryKind === 'permission_deny';
    return {
      kind: 'delivering',
      epoch: this.nextEpoch,
      deliveryKind,
      step: isKey ? 'confirming' : 'waiting_enter',
      baselineWorkSeq: this.record.workSeq,
      clarificationId,
      startedAt: this.now,
    };
  }

  /** Gives up what is being typed. */
  dropDelivery(phase: ParticipantPhase = IDLE): void {
    this.renew({ ...GOAL_TURN, phase });
    this.ask('ClearPendingSubmit');
  }

  ask(type: 'CancelParticipantTimers' | 'ClearPendingSubmit' | 'CalibrateMonitorRunning'): void {
    this.emit({ type, sessionId: this.sessionId });
  }

  /** What dates an effect that is answered later. */
  get stamp() {
    return { runId: this.run.record.id, sessionId: this.sessionId, epoch: this.record.epoch };
  }

  emit(effect: ControllerEffect): void {
    this.run.reduction.effects.push(effect);
  }
}

function decisionOf(phase: ParticipantPhase): string | undefined {
  return phase.kind === 'waiting_user' ? phase.decisionId : undefined;
}
