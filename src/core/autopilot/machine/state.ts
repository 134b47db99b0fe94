import type { DecisionKind } from '../../../shared/autopilot/decisions';
import type { GoalMode, GoalParticipantState, GoalStatus } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPhase } from '../../../shared/autopilot/plans';

/** All that the machine knows. It is never changed: a reduction builds a new one and shares what stays. */
export interface ControllerState {
  /** In the order of their starts. */
  readonly runOrder: readonly string[];
  readonly runs: ReadonlyMap<string, FsmRun>;
  readonly nextDecisionSeq: number;
  readonly nextClarSeq: number;
}

export interface FsmRun {
  readonly id: string;
  readonly mode: GoalMode;
  readonly deliveryWorktreeRoot: string | undefined;
  readonly advancedPhase: AdvancedPhase;
  readonly consecutiveSnapshotInvalidations: number;
  /** Rises with everything that changes the run's situation. */
  readonly goalRev: number;
  readonly status: GoalStatus;
  readonly allowAutoDeny: boolean;
  readonly answerLimit: number;
  readonly stepCeiling: number;
  readonly commandCount: number;
  readonly continueNoProgressCount: number;
  readonly lastContinueCommandCount: number;
  readonly lastMutualWaitWakeRev: number;
  /** A check whether the goal is reached is due, or runs. */
  readonly completionCheck?: { atGoalRev: number };
  readonly completionBackoffUntil?: number;
  readonly participantOrder: readonly string[];
  readonly participants: ReadonlyMap<string, FsmParticipant>;
}

export interface FsmParticipant {
  readonly sessionId: string;
  readonly worktreeRoot: string;
  /** Rises whenever something that was started for it has to be forgotten: what carries an older one is refused. */
  readonly epoch: number;
  readonly initialWorkSeq: number;
  readonly workSeq: number;
  readonly activeTurnKind: TurnKind;
  readonly activeClarificationId?: string;
  readonly blockedByUserDraft: boolean;
  readonly cancelledByUser: boolean;
  readonly lastAnswer: string;
  /** Since the user last acted. */
  readonly answers: number;
  /** Since the start or the last resume. */
  readonly goalSteps: number;
  readonly consecutiveAutoDenies: number;
  readonly queuedClarification?: { id: string };
  readonly backoffUntil?: number;
  readonly phase: ParticipantPhase;
}

export type TurnKind = 'goal' | 'clarification';
export type ReviewKind = 'permission' | 'attention' | 'turn';
export type SettleTrigger = 'end_of_turn' | 'needs_attention';
export type ReviewTrigger = SettleTrigger | 'permission' | 'periodic_check';

export type ParticipantPhase =
  | { kind: 'idle' }
  | WorkingPhase
  | { kind: 'settling_turn'; epoch: number; trigger: SettleTrigger }
  | { kind: 'reviewing'; epoch: number; reviewKind: ReviewKind; trigger: ReviewTrigger; startedAt: number }
  | DeliveringPhase
  | { kind: 'waiting_worktree'; resume: ResumeIntent }
  | { kind: 'waiting_peer'; sinceGoalRev: number; waitingClarificationId?: string; waitingTargetId?: string }
  | { kind: 'waiting_user'; decisionId: string; decisionKind: DecisionKind }
  | { kind: 'settled'; atGoalRev: number }
  | { kind: 'exited' };

export type PhaseKind = ParticipantPhase['kind'];

export interface WorkingPhase {
  kind: 'working';
  sinceAt: number;
  workSeq: number;
  turnKind: TurnKind;
  clarificationId?: string;
  watchdog: { consecutiveStalls: number; inFlightEpoch?: number; lastCheckAt?: number };
}

/** Input is being typed, or has gone in and is still to show an effect. */
export interface DeliveringPhase {
  kind: 'delivering';
  epoch: number;
  deliveryKind:
    | 'work'
    | 'permission_approve'
    | 'permission_deny'
    | 'user_reply'
    | 'chat_steer'
    | 'clarification';
  step: 'waiting_enter' | 'confirming';
  baselineWorkSeq: number;
  clarificationId?: string;
  startedAt: number;
}

/** What a participant does as soon as its worktree is free. */
export type ResumeIntent =
  | { kind: 'review'; reviewKind: ReviewKind; trigger: ReviewTrigger; bumpEpoch: boolean }
  | { kind: 'settling'; trigger: SettleTrigger }
  | { kind: 'deliver'; deliveryKind: 'clarification'; clarificationId: string };

export function createEmptyControllerState(): ControllerState {
  return { runOrder: [], runs: new Map(), nextDecisionSeq: 1, nextClarSeq: 1 };
}

export function runningRuns({ runOrder, runs }: ControllerState): FsmRun[] {
  return runOrder.flatMap((id) => runs.get(id) ?? []).filter((run) => run.status === 'running');
}

export function findRunForSession(state: ControllerState, sessionId: string): FsmRun | undefined {
  return runningRuns(state).find((run) => run.participants.has(sessionId));
}

export function updateRun(state: ControllerState, runId: string, patch: Partial<FsmRun>): ControllerState {
  const run = state.runs.get(runId);
  return run ? { ...state, runs: new Map(state.runs).set(runId, { ...run, ...patch }) } : state;
}

export function isRunPausedForAdvanced(run: FsmRun): boolean {
  return run.advancedPhase !== 'idle';
}

const SHOWN_STATES: Record<PhaseKind, GoalParticipantState> = {
  idle: 'idle',
  waiting_peer: 'idle',
  settling_turn: 'steering',
  reviewing: 'steering',
  delivering: 'working',
  working: 'working',
  waiting_worktree: 'waiting_worktree',
  waiting_user: 'waiting_user',
  settled: 'settled',
  exited: 'exited',
};

export function projectParticipantState(phase: ParticipantPhase): GoalParticipantState {
  return SHOWN_STATES[phase.kind];
}
