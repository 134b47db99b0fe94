import type { AgentType, PtyStatus } from './records';

/** Longest result text held, and the most characters of a hand-over, a dashboard reply and a copied text. */
export const RESULT_MAX_CHARS = 24_000;

export type ResultScope = 'reply' | 'recent';

/** A captured agent reply, or an excerpt of its screen. */
export interface ResultSnapshot {
  id: string;
  sessionId: string;
  /** The agent launch that the text belongs to; a new launch in the same terminal is a new generation. */
  generation: string;
  title: string;
  agentType: AgentType;
  cwd: string;
  capturedAt: string;
  signature: string;
  scope: ResultScope;
  quality: 'detected' | 'excerpt' | 'ai';
  text: string;
  truncated: boolean;
  fullText?: string;
  partial?: boolean;
  handoffRequestId?: string;
}

export type ResultAnswer = { ok: true; snapshot: ResultSnapshot } | { ok: false; error: string };

/** The reply that answered a message from the dashboard. */
export interface HandoffReport {
  sessionId: string;
  generation: string;
  requestId: string;
  agent: string;
  at: string;
  text: string;
  partial: boolean;
}

export interface HandoffReference {
  sessionId: string;
  generation: string;
  requestId: string;
}

/** The exact state of a terminal in which a reply was written; it must still hold when the reply is typed. */
export interface DashboardReplyTarget {
  sessionId: string;
  generation: string;
  inputRevision: number;
  workSeq: number;
  screenSignature: string;
}

export interface DashboardReplyRequest extends DashboardReplyTarget {
  requestId: string;
  text: string;
}

export interface HandoverRequest {
  requestId: string;
  snapshotId: string;
  recipientId: string;
  generation: string;
  inputRevision: number;
  text: string;
  instruction: string;
  submit: boolean;
}

export interface HandoverRecipient {
  sessionId: string;
  generation: string;
  inputRevision: number;
  title: string;
  agentType: AgentType;
  cwd: string;
  status: PtyStatus;
  ready: boolean;
  reason: string;
}

export interface DeliveryResult {
  ok: boolean;
  outcome: 'submitted' | 'draft' | 'rejected' | 'uncertain';
  error?: string;
}

export interface ResultSummary {
  task: string;
  progress: string;
  highlights?: string[];
  needsUser: string;
  unverified: string;
  evidence: string[];
  reviewer: string;
  tier: string;
  capturedAt: string;
  stale: boolean;
}
