import type {
  DecisionAnswer,
  GoalChatConfirmResult,
  GoalChatSendResult,
} from '../../../shared/autopilot/answers';
import type { GoalChatConfirmRequest, GoalChatSendRequest } from '../../../shared/autopilot/chat';
import type {
  DecisionResolveRequest,
  GoalDecision,
  GoalDecisionResolveRequest,
  UserDecision,
} from '../../../shared/autopilot/decisions';
import type { GoalRun, GoalRunAnswer, GoalStartRequest, Refused } from '../../../shared/autopilot/goalRuns';
import type {
  PlanDraftRequest,
  PlanDraftResult,
  PlanEditRequest,
  PlanReviseRequest,
} from '../../../shared/autopilot/plans';
import type { AutopilotWiring } from './autopilotWiring';
import type { AutopilotController } from './controller';

const NO_MODELS: Refused = { ok: false, error: 'Autopilot provider manager is unavailable.' };
const NO_CONTROLLER: Refused = { ok: false, error: 'Autopilot controller is unavailable.' };
const NO_CHAT: Refused = { ok: false, error: 'Autopilot Goal Chat is unavailable.' };

/** What windows ask of the Autopilot's goals, with an answer also while there is no Autopilot. */
export class AutopilotGoals {
  constructor(private readonly autopilot: AutopilotWiring) {}

  listAutopilotGoals(): GoalRun[] {
    return this.controller?.listGoalRuns() ?? [];
  }

  async startAutopilotGoal(request: GoalStartRequest): Promise<GoalRunAnswer> {
    const starting = this.controller?.startGoalRun(request, this.autopilot.adapters());
    return this.keepWatching(starting, NO_MODELS);
  }

  async stopAutopilotGoal(goalRunId: string): Promise<GoalRun | undefined> {
    return this.controller?.stopGoalRun(goalRunId);
  }

  async continueAutopilotGoal(goalRunId: string): Promise<GoalRunAnswer> {
    return this.keepWatching(this.syncedController()?.continueGoalRun(goalRunId), NO_CONTROLLER);
  }

  async clearAutopilotGoalHistory(): Promise<boolean> {
    await this.controller?.clearGoalHistory();
    return this.controller !== undefined;
  }

  listAutopilotDecisions(): UserDecision[] {
    return this.controller?.listDecisions() ?? [];
  }

  async resolveAutopilotDecision(request: DecisionResolveRequest): Promise<DecisionAnswer> {
    return this.controller?.resolveDecision(request) ?? NO_CONTROLLER;
  }

  async draftAutopilotPlan(request: PlanDraftRequest): Promise<PlanDraftResult> {
    return this.controller?.draftPlan(request, this.autopilot.adapters()) ?? NO_MODELS;
  }

  async reviseAutopilotPlan(request: PlanReviseRequest): Promise<PlanDraftResult> {
    return this.controller?.revisePlan(request) ?? NO_MODELS;
  }

  async editAutopilotPlan(request: PlanEditRequest): Promise<PlanDraftResult> {
    return this.controller?.editPlan(request) ?? NO_MODELS;
  }

  cancelAutopilotPlanDraft(projectId: string): boolean {
    return this.controller?.cancelPlanDraft(projectId) ?? false;
  }

  listAutopilotGoalDecisions(): GoalDecision[] {
    return this.controller?.listGoalDecisions() ?? [];
  }

  async resolveAutopilotGoalDecision(request: GoalDecisionResolveRequest): Promise<DecisionAnswer> {
    return this.controller?.resolveGoalDecision(request) ?? NO_CONTROLLER;
  }

  async sendAutopilotGoalChat(request: GoalChatSendRequest): Promise<GoalChatSendResult> {
    return this.autopilot.getAutopilotGoalChat()?.send(request) ?? NO_CHAT;
  }

  stopAutopilotGoalChat(goalRunId: string): boolean {
    const chat = this.autopilot.getAutopilotGoalChat();
    chat?.stop(goalRunId);
    return chat !== undefined;
  }

  clearAutopilotGoalChat(goalRunId: string): boolean {
    return this.autopilot.getAutopilotGoalChat()?.clear(goalRunId) ?? false;
  }

  async confirmAutopilotGoalChatProposal(request: GoalChatConfirmRequest): Promise<GoalChatConfirmResult> {
    return this.keepWatching(this.syncedController()?.confirmGoalChatProposal(request), NO_CONTROLLER);
  }

  private get controller(): AutopilotController | undefined {
    return this.autopilot.getAutopilot();
  }

  private syncedController(): AutopilotController | undefined {
    this.controller?.syncSessions(this.autopilot.adapters());
    return this.controller;
  }

  /** A goal that now runs is looked after from now on. */
  private async keepWatching<Answer extends { ok: boolean }>(
    work: Promise<Answer> | undefined,
    unavailable: Refused,
  ): Promise<Answer | Refused> {
    const answer = (await work) ?? unavailable;
    if (answer.ok) this.autopilot.sweepTimer.scheduleAutopilotSweep();
    return answer;
  }
}
