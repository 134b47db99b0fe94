import type {
  CompletionTier,
  GateIsolationMode,
  GateResultRecord,
  GateSpec,
  WorktreeSnapshot,
} from './gates';

/** When a goal is reached and how that is checked. The user locks it before the run starts. */
export interface AdvancedPlan {
  version: 1;
  planId: string;
  /** Rises with every revision and edit of the draft. */
  draftRevision: number;
  /** Rises when goal or isolation change after the lock. */
  planVersion: number;
  planHash: string;
  deliveryWorktreeRoot: string;
  participantSessionId: string;
  participantGeneration: string;
  /** By session id. */
  peerGenerations?: Record<string, string>;
  effectiveIsolationMode: GateIsolationMode;
  summary: string;
  doneWhen: DoneWhenCriterion[];
  /** In the order in which they run. */
  gates: GateSpec[];
  milestones: PlanMilestone[];
  policy: CheckpointPolicy;
  /** The digests of the files that decide what the gates check, by path. */
  verificationLogicHashes: Record<string, string>;
  inspectedTools?: string[];
  draftedAt: string;
  draftedBy: string;
  hostIsolationAcknowledged?: boolean;
  lockedAt?: string;
}

export interface DoneWhenCriterion {
  id: string;
  text: string;
  verification: 'deterministic' | 'human_visual' | 'hardware' | 'human_review';
  /** The required gates that prove a deterministic criterion. */
  gateIds?: string[];
  status: 'pending' | 'verified' | 'needs_human';
  evidence?: string;
}

export interface PlanMilestone {
  id: string;
  title: string;
  summary: string;
  doneWhenIds: string[];
  gateIds: string[];
  ownerSessionId: string;
  status: 'active';
}

export interface CheckpointPolicy {
  mode: 'final_only' | 'every_k_turns';
  turnInterval?: number;
  /** How often a failed gate is sent back for repair before the user is asked. */
  maxGateRetries: number;
}

export type AdvancedPhase = 'idle' | 'verifying_gates' | 'aborting_gates' | 'waiting_goal_decision';

/** How far a run is with its plan. */
export interface AdvancedState {
  /** Follows the state machine; nobody else writes it. */
  phase: AdvancedPhase;
  activeMilestoneIndex: number;
  turnsSinceCheckpoint: number;
  gateRepairAttempts: number;
  consecutiveSnapshotInvalidations: number;
  /** The goal has changed since the plan was locked. */
  scopeReconfirmRequired: boolean;
  initialWorkSeq: number;
  /** Oldest first. */
  gateHistory: GateResultRecord[];
  initialSnapshot?: WorktreeSnapshot;
  latestBatchId?: string;
  lastGateRunAt?: string;
  unmetGateIds?: string[];
  lastVerifiedSnapshot?: WorktreeSnapshot;
  completionTier?: CompletionTier;
  supplementaryCheckNote?: string;
}

export interface PlanDraftRequest {
  projectId: string;
  projectName?: string;
  goal: string;
  sessionId: string;
  peerSessionIds?: string[];
  locale?: string;
}

export interface PlanReviseRequest {
  planId: string;
  draftRevision: number;
  instruction: string;
  locale?: string;
}

/** What is left out stays as it is. */
export interface PlanEditRequest
  extends Partial<Pick<AdvancedPlan, 'summary' | 'gates' | 'doneWhen' | 'policy'>> {
  planId: string;
  draftRevision: number;
}

export type PlanDraftResult =
  /** With `modelFault`, which says why the model has given none, the plan comes from the project's files alone. */
  | { ok: true; plan: AdvancedPlan; requireOsSandbox: boolean; modelFault?: string }
  | { ok: false; error: string; requireOsSandbox?: boolean };

/** The draft as the user saw it when starting the run. */
export interface AdvancedPlanLock extends Pick<AdvancedPlan, 'planId' | 'draftRevision' | 'planHash'> {
  hostIsolationAcknowledged?: boolean;
}
