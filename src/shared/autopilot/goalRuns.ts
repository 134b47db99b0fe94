import type { WorkbenchPersona } from '../persona';
import type { AgentType } from '../terminals/records';
import type { GoalChatMessage } from './chat';
import type { ContextResult } from './context';
import type { AdvancedPlan, AdvancedPlanLock, AdvancedState } from './plans';

export const MAX_GOAL_CHARS = 4000;
export const MAX_GOAL_RUNS = 40;
export const MAX_GOAL_COMMANDS = 250;

/** How much the Autopilot decides by itself: 0 nothing, 1 Cautious, 2 Balanced, 3 Max. */
export type CriticalDecisionLevel = 0 | GoalLevel;
export type GoalLevel = 1 | 2 | 3;
export const AUTOPILOT_MAX_CRITICAL_LEVEL = 3;

export type GoalMode = 'simple' | 'advanced';
export type GoalEnding = 'completed' | 'blocked' | 'stopped' | 'limit_reached';
export type GoalStatus = 'running' | GoalEnding;

/** One goal of a project with the agents that work towards it. Times in text are ISO 8601. */
export interface GoalRun {
  id: string;
  /** "G" and the run's number. */
  tag: string;
  projectId: string;
  projectName: string;
  projectKey: string;
  persona?: WorkbenchPersona;
  goal: string;
  mode: GoalMode;
  advancedPlan?: AdvancedPlan;
  advancedState?: AdvancedState;
  colorKey: string;
  level: GoalLevel;
  allowAutoDeny: boolean;
  status: GoalStatus;
  /** Of its end; while it runs, why its reviewer fails. */
  statusReason?: string;
  startedAt: string;
  endedAt?: string;
  totalDurationMs: number;
  reviewerCalls: number;
  reviewerLatencyMs: number;
  participants: GoalParticipant[];
  /** Oldest first. */
  commands: GoalCommand[];
  chatMessages?: GoalChatMessage[];
  report?: GoalReport;
  /** True from the end of the run until its report is there. */
  reportGenerating?: boolean;
}

export type GoalParticipantState =
  'idle' | 'working' | 'steering' | 'waiting_worktree' | 'waiting_user' | 'settled' | 'exited';

export interface GoalParticipant {
  sessionId: string;
  title: string;
  agentType: AgentType;
  cwd: string;
  /** As a path key; empty for a terminal without a folder. */
  worktreeRoot: string;
  worktreeLabel?: string;
  roleHint?: string;
  state: GoalParticipantState;
  workingMs: number;
  waitingAutopilotMs: number;
  waitingUserMs: number;
  idleMs: number;
  /** The time from here on is not yet booked to the state. */
  stateSinceAt: number;
  /** Instructions that it was given, also those that the log has dropped. */
  dispatchCount: number;
  lastSummary?: string;
  healthCheck?: HealthCheck;
  verifiedResults?: ContextResult[];
}

export interface HealthCheck {
  at: string;
  status: 'working' | 'actually_idle' | 'blocked_prompt' | 'stalled';
  summary: string;
  reason: string;
  reviewer: string;
}

export type GoalCommandKind =
  | 'kickoff'
  | 'follow_up'
  | 'answer'
  | 'clarification'
  | 'user_escalation'
  | 'user_resolution'
  | 'permission_approve'
  | 'permission_deny'
  | 'goal_updated'
  | 'user_chat_steer'
  | 'checkpoint_pause'
  | 'checkpoint_continue'
  | 'gate_run'
  | 'gate_repair';

/** One line of a run's log. */
export interface GoalCommand {
  id: string;
  at: string;
  /** Since the start of the run. */
  offsetMs: number;
  kind: GoalCommandKind;
  sessionId: string;
  sessionTitle: string;
  agentType: AgentType;
  worktreeLabel?: string;
  questionFromAgent: string;
  promptSent: string;
  delivery?: 'prepared' | 'sent' | 'confirmed' | 'uncertain';
  reason?: string;
  /** "rule", "user", "autopilot", or provider and model joined by "/". */
  reviewer: string;
  latencyMs?: number;
}

export interface GoalReport {
  generatedAt: string;
  reviewer: string;
  source: 'model' | 'fallback';
  executiveSummary: string;
  completed: GoalReportItem[];
  blocks: GoalReportBlock[];
  nextSteps: GoalReportNextStep[];
}

export interface GoalReportItem {
  title: string;
  detail: string;
  agentTitle?: string;
  evidence?: string;
  verified: boolean;
}

export interface GoalReportBlock {
  title: string;
  detail: string;
  severity: 'warning' | 'blocker';
  agentTitle?: string;
  /** "system": the Autopilot has seen it itself. */
  source: 'agent' | 'system';
}

export interface GoalReportNextStep {
  action: string;
  rationale: string;
  suggestedPrompt?: string;
  targetAgentTitle?: string;
}

export interface GoalStartRequest {
  goal: string;
  projectId: string;
  projectName?: string;
  participants: { sessionId: string; roleHint?: string }[];
  level?: number;
  allowAutoDeny?: boolean;
  colorKey?: string;
  mode?: GoalMode;
  advancedLock?: AdvancedPlanLock;
}

/** `stale`: what was to be answered is no longer there in that form. */
export type Refused = { ok: false; error: string; stale?: boolean };

export type GoalRunAnswer = { ok: true; goalRun: GoalRun } | Refused;

/** One line of the Autopilot's report: what it has reviewed, and what it did about it. */
export interface AutopilotEntry {
  id: string;
  at: string;
  sessionId: string;
  sessionTitle: string;
  agentType: AgentType;
  cwd: string;
  kind: 'permission' | 'question' | 'goal';
  outcome: 'approved' | 'denied' | 'answered' | 'left_to_user' | 'reviewed';
  request: string;
  /** What the screen showed. */
  detail: string;
  goal?: string;
  globalGoal?: string;
  goalContext?: string;
  answer?: string;
  reason: string;
  /** "rule", "autopilot", "watchdog", "error", or provider and model joined by "/". */
  reviewer: string;
  latencyMs?: number;
}
