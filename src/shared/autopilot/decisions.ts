/*
 * Describes two kinds of decision that wait for the user, and the requests that settle them. One
 * comes from an agent's session and may belong to no goal run; the other always names its run and
 * the version of its plan. A request refers to its decision by id alone and carries the chosen
 * action.
 */
import type { WorkbenchPersona } from '../persona';
import type { AgentType } from '../terminals/records';
import type { CompletionTier, GateResultRecord } from './gates';
import type { DoneWhenCriterion } from './plans';

export type DecisionKind = 'permission' | 'question';
export type DecisionAction = 'approve' | 'deny' | 'reply';

/** What an agent asks and the Autopilot leaves to the user. */
export interface UserDecision {
  id: string;
  goalRunId?: string;
  goalTag?: string;
  goalColorKey?: string;
  projectId?: string;
  projectName?: string;
  persona?: WorkbenchPersona;
  sessionId: string;
  sessionTitle: string;
  agentType: AgentType;
  generation: string;
  kind: DecisionKind;
  triggerSource: 'hook_permission' | 'deny_intercepted' | 'circuit_breaker' | 'agent_question' | 'tui_dialog';
  promptQuestion: string;
  promptExcerpt: string;
  /** The excerpt does not hold the whole request. */
  promptTruncated?: boolean;
  screenSignature?: string;
  autopilotReason: string;
  createdAt: string;
  /**
   * Unlike a goal's decision, this one can also be settled in the terminal itself.
   */
  status: 'pending' | 'resolved_by_user' | 'resolved_in_terminal' | 'expired';
  resolvedAt?: string;
  resolutionSummary?: string;
}

export interface DecisionResolveRequest {
  decisionId: string;
  action: DecisionAction;
  /**
   * The type does not tie this to `reply`: a reply without text compiles, and so does an approval
   * with one.
   */
  replyText?: string;
}

export type GoalDecisionKind =
  | 'checkpoint'
  | 'scope_reconfirm'
  | 'verification_reconfirm'
  | 'isolation_reconfirm'
  | 'gate_failure'
  | 'human_acceptance';

/** What a run with a plan cannot go on without. Which of the optional members it has depends on its kind. */
export interface GoalDecision {
  id: string;
  goalRunId: string;
  goalTag: string;
  goalColorKey: string;
  projectId: string;
  projectName: string;
  planVersion: number;
  kind: GoalDecisionKind;
  summary: string;
  diffStat?: string;
  doneWhen?: DoneWhenCriterion[];
  gateResults?: GateResultRecord[];
  /**
   * Plain strings, so one has to be checked against `GoalDecisionAction` before it can be sent
   * back as an action.
   */
  suggestedActions: string[];
  batchId?: string;
  snapshotFingerprint?: string;
  snapshotDependenciesFrozen?: boolean;
  /** The digests that would replace the locked ones. */
  candidateVerificationHashes?: Record<string, string>;
  changedVerificationDiff?: string;
  sandboxFailureDetail?: string;
  completionTier?: CompletionTier;
  createdAt: string;
  /**
   * `resolvedAt` and `resolutionSummary` are optional whatever the status, so a reader cannot
   * infer them from it.
   */
  status: 'pending' | 'resolved_by_user' | 'expired';
  resolvedAt?: string;
  resolutionSummary?: string;
}

/**
 * The type allows each action for any kind of decision; whether the two match has to be checked at
 * run time.
 */
export type GoalDecisionAction =
  | 'stop_goal'
  | 'steer'
  | 'request_changes'
  | 'continue'
  | 'reapprove_verification'
  | 'authorize_host_isolation'
  | 'confirm_scope'
  | 'retry_gates'
  | 'accept_complete';

export interface GoalDecisionResolveRequest {
  decisionId: string;
  action: GoalDecisionAction;
  note?: string;
}
