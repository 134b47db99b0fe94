import type { ContextInstruction, ContextResult } from '../../../shared/autopilot/context';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { WorkMessage } from '../../../shared/terminals/dashboard';
import type { AgentType, PtyStatus } from '../../../shared/terminals/records';

/** What one agent was told and what it has reported, for the reviewers of its project and for the dashboard. */
export interface SharedContext {
  sessionId: string;
  generation: string;
  title: string;
  agentType: AgentType;
  /** Terminals with the same key work on one project. */
  projectKey: string;
  projectId?: string;
  persona?: WorkbenchPersona;
  cwd: string;
  worktreeLabel?: string;
  status: PtyStatus;
  statusAt: string;
  autopilotEnabled: boolean;
  activeDraft: boolean;
  pendingSubmit: boolean;
  /** Something has happened that the Autopilot did not see: the summary may be out of date. */
  needsRevalidation: boolean;
  cancelled: boolean;
  /** The summary as a window can translate it; absent for free text. */
  workMessage?: WorkMessage;
  workSummary: string;
  workSummarySource: 'supported' | 'inferred' | 'unknown';
  workSummaryAt: string;
  /** Oldest first, as the results are. */
  instructions: ContextInstruction[];
  results: ContextResult[];
  clarificationAttempts: number;
  updatedAt: string;
}

/** A question that one agent's reviewer has for another agent. */
export interface Clarification {
  id: string;
  projectKey: string;
  requesterSessionId: string;
  targetSessionId: string;
  targetGeneration: string;
  question: string;
  status: 'queued' | 'sent' | 'answered' | 'cancelled' | 'expired' | 'uncertain';
  createdAt: string;
  sentAt?: string;
  answeredAt?: string;
  answer?: string;
  attempts: number;
  /** The terminal as it was when the question was asked, and again when it was typed. */
  baselineWorkSeq: number;
  baselineInputSeq: number;
  baselineScreenSig: string;
  /** Why it was asked; later, why it ended without an answer. */
  reason?: string;
}

/** An answer, for the review of the agent that has waited for it. */
export interface ClarificationUpdate {
  clarificationId: string;
  targetTitle: string;
  targetId: string;
  question: string;
  answer: string;
}

export const MAX_INSTRUCTIONS_PER_AGENT = 8;
export const MAX_RESULTS_PER_AGENT = 5;
export const MAX_INSTRUCTION_CHARS = 400;
export const MAX_WORK_SUMMARY_CHARS = 320;
