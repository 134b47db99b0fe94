import type {
  DecisionAnswer,
  GoalChatConfirmResult,
  GoalChatSendResult,
} from '../../../shared/autopilot/answers';
import type { GoalChatConfirmRequest, GoalChatSendRequest } from '../../../shared/autopilot/chat';
import type { ContextInstruction } from '../../../shared/autopilot/context';
import type {
  DecisionResolveRequest,
  GoalDecision,
  GoalDecisionResolveRequest,
  UserDecision,
} from '../../../shared/autopilot/decisions';
import type { GoalRun, GoalRunAnswer, GoalStartRequest } from '../../../shared/autopilot/goalRuns';
import type {
  PlanDraftRequest,
  PlanDraftResult,
  PlanEditRequest,
  PlanReviseRequest,
} from '../../../shared/autopilot/plans';
import type { WorkMessage } from '../../../shared/terminals/dashboard';
import type { PtyStatus } from '../../../shared/terminals/records';
import type { AutopilotSession } from './autopilotSession';

/** What the Autopilot knows of an agent's work, as far as the dashboard shows it. */
export interface AgentWork {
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
  sweep(sessions: AutopilotSession[]): void;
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
  /** The agent got this prompt. Answers the user's instruction that was noted wrongly, and now says so. */
  correctUserInstruction(sessionId: string, prompt: string): ContextInstruction | undefined;
  /** The agent has ended its turn with this reply. */
  correctTurnSummary(sessionId: string, reply: string): void;
  /** What the user submitted has settled without the agent going to work, or with its work done. */
  clearIdleUserSubmit(sessionId: string, options?: { workCompleted: true }): void;
  getAgentsStatus(projectKey: string, options: { includeExited: boolean }): AgentWork[];
  forget(sessionId: string): void;
  prepareShutdown(): void;

  // Goals. What changes a run answers when that is on disk.
  hasActiveGoalRuns(): boolean;
  listGoalRuns(): GoalRun[];
  startGoalRun(request: GoalStartRequest, sessions: AutopilotSession[]): Promise<GoalRunAnswer>;
  stopGoalRun(goalRunId: string): Promise<GoalRun | undefined>;
  continueGoalRun(goalRunId: string): Promise<GoalRunAnswer>;
  clearGoalHistory(): Promise<void>;
  listDecisions(): UserDecision[];
  resolveDecision(request: DecisionResolveRequest): Promise<DecisionAnswer>;
  listGoalDecisions(): GoalDecision[];
  resolveGoalDecision(request: GoalDecisionResolveRequest): Promise<DecisionAnswer>;
  confirmGoalChatProposal(request: GoalChatConfirmRequest): Promise<GoalChatConfirmResult>;
  draftPlan(request: PlanDraftRequest, sessions: AutopilotSession[]): Promise<PlanDraftResult>;
  revisePlan(request: PlanReviseRequest): Promise<PlanDraftResult>;
  editPlan(request: PlanEditRequest): Promise<PlanDraftResult>;
  cancelPlanDraft(projectId: string): boolean;
  /** Resolves when its files hold all that has changed. */
  written(): Promise<void>;
}

export interface GoalChat {
  send(request: GoalChatSendRequest): Promise<GoalChatSendResult>;
  stop(goalRunId: string): void;
  clear(goalRunId: string): boolean;
}
