import type { ContextInstruction } from '../../../shared/autopilot/context';
import type { WorkMessage } from '../../../shared/terminals/dashboard';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { AutopilotSession } from './autopilotSession';

/** What the Autopilot knows of one agent. */
export interface AgentStatusView {
  sessionId: string;
  generation: string;
  /** It was noted before something happened that the Autopilot did not see. */
  needsRevalidation: boolean;
  workSummary?: string;
  workMessage?: WorkMessage;
  latestInstruction?: ContextInstruction;
}

/** What the terminals need of the Autopilot. */
export interface AutopilotController {
  /** These are the terminals now; each is the only way to read or type into its terminal. */
  syncSessions(sessions: AutopilotSession[]): void;
  /** True when the Autopilot takes this permission prompt over, so that nobody else need be alerted. */
  onStatus(session: AutopilotSession, status: PtyStatus, snippet: string, isNewAlert: boolean): boolean;
  sweep(sessions: AutopilotSession[]): Promise<void> | void;
  /** With the id alone: somebody else types there now. */
  noteUserInput(
    sessionId: string,
    data?: string,
    submittedTexts?: string[],
    submitted?: boolean,
  ): ContextInstruction | undefined;
  noteManualInstruction(
    sessionId: string,
    text: string,
    source: 'user' | 'handover',
  ): ContextInstruction | undefined;
  /** What the user submitted has settled without the agent going to work, or with its work done. */
  clearIdleUserSubmit(sessionId: string, options?: { workCompleted: true }): void;
  getAgentsStatus(
    projectKey: string,
    options: { includeExited: boolean; readOnly: boolean },
  ): AgentStatusView[];
  forget(sessionId: string): void;
  prepareShutdown(): void;

  // Goals
  listGoalRuns(): GoalRun[];
  startGoalRun(request: GoalRequest, sessions: AutopilotSession[]): GoalAnswer | Promise<GoalAnswer>;
  stopGoalRun(goalRunId: string): GoalRun | undefined | Promise<GoalRun | undefined>;
  continueGoalRun(goalRunId: string): GoalAnswer;
  clearGoalHistory(): void;
  listDecisions(): unknown[];
  resolveDecision(request: GoalRequest): GoalAnswer | Promise<GoalAnswer>;
  listGoalDecisions(): unknown[];
  resolveGoalDecision(request: GoalRequest): GoalAnswer | Promise<GoalAnswer>;
  confirmGoalChatProposal(request: GoalRequest): GoalAnswer | Promise<GoalAnswer>;
  draftPlan(request: GoalRequest, sessions: AutopilotSession[]): Promise<GoalAnswer>;
  revisePlan(request: GoalRequest): Promise<GoalAnswer>;
  editPlan(request: GoalRequest): Promise<GoalAnswer>;
  cancelPlanDraft(projectId: string): boolean;
}

/** Goals are the Autopilot's own; here they only pass through. */
export interface GoalRun {
  status: string;
}

export type GoalRequest = Record<string, unknown>;
export type GoalAnswer = { ok: boolean; error?: string };

export interface GoalChat {
  send(request: GoalRequest): Promise<GoalAnswer>;
  stop(goalRunId: string): void;
  clear(goalRunId: string): boolean;
}
