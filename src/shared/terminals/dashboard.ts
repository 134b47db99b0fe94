import type { AgentType, PermissionDecision, PtyStatus } from './records';
import type { DashboardReplyTarget, ResultSummary } from './results';

export interface DashboardPermissionTarget {
  sessionId: string;
  generation: string;
  question: string;
  screenSignature: string;
}

export interface DashboardPermissionRequest extends DashboardPermissionTarget {
  decision: PermissionDecision;
}

export interface DashboardArtifact {
  kind: 'file' | 'pull';
  value: string;
  label: string;
  openable: boolean;
}

export interface DashboardResult {
  id: string;
  excerpt: string;
  capturedAt: string;
  fullText?: string;
  partial?: boolean;
  handoffRequestId?: string;
  artifacts: DashboardArtifact[];
}

export interface WorkMessage {
  key: string;
  text?: string;
}

/** One agent terminal on the dashboard. */
export interface AgentDashboardRow {
  sessionId: string;
  generation: string;
  agentType: AgentType;
  status: PtyStatus;
  startedAt: number;
  runningMs: number;
  launchModel?: string;
  work: string;
  /** The same in the reader's language: a catalogue key, and what stands at its "{text}". */
  workMessage?: WorkMessage;
  task?: { revision: string; preview: string };
  question?: string;
  /** Number of the permission prompt that shows now. */
  promptId?: number;
  promptExcerpt?: string;
  promptTruncated?: boolean;
  permissionTarget?: DashboardPermissionTarget;
  replyTarget?: DashboardReplyTarget;
  autopilotDelivery?: string;
  result?: DashboardResult;
}

export interface DashboardSummaryRequest {
  sessionId: string;
  generation: string;
  locale: string;
  modelKey: string;
  scope: 'reply' | 'task';
  snapshotId?: string;
  revision?: string;
}

/** The error of a summary request that names another model than the one that the core would use. */
export const MODEL_CHANGED = 'The application model changed.';

/** Empty when the task has changed in the meantime. */
export interface DashboardSummaryAnswer {
  summary?: ResultSummary;
  taskRecap?: string;
  error?: string;
}

export interface DashboardProjectLinks {
  pulls: string;
  issues: string;
}

export interface MilestoneSuggestion {
  title: string;
  criteria: string[];
}
