import type { AutopilotWiring } from './autopilotWiring';
import type { AutopilotController, GoalAnswer, GoalRequest, GoalRun } from './controller';

const NO_MODELS = { ok: false, error: 'Autopilot provider manager is unavailable.' };
const NO_CONTROLLER = { ok: false, error: 'Autopilot controller is unavailable.' };
const NO_CHAT = { ok: false, error: 'Autopilot Goal Chat is unavailable.' };

/** What windows ask of the Autopilot's goals, with an answer also while there is no Autopilot. */
export class AutopilotGoals {
  constructor(private readonly autopilot: AutopilotWiring) {}

  listAutopilotGoals(): GoalRun[] {
    return this.controller?.listGoalRuns() ?? [];
  }

  async startAutopilotGoal(request: GoalRequest): Promise<GoalAnswer> {
    const starting = this.controller?.startGoalRun(request, this.autopilot.adapters());
    return this.keepWatching(starting, NO_MODELS);
  }

  async stopAutopilotGoal(goalRunId: string): Promise<GoalRun | undefined> {
    return this.controller?.stopGoalRun(goalRunId);
  }

  async continueAutopilotGoal(goalRunId: string): Promise<GoalAnswer> {
    return this.keepWatching(this.syncedController()?.continueGoalRun(goalRunId), NO_CONTROLLER);
  }

  clearAutopilotGoalHistory(): boolean {
    this.controller?.clearGoalHistory();
    return this.controller !== undefined;
  }

  listAutopilotDecisions(): unknown[] {
    return this.controller?.listDecisions() ?? [];
  }

  async resolveAutopilotDecision(request: GoalRequest): Promise<GoalAnswer> {
    return this.controller?.resolveDecision(request) ?? NO_CONTROLLER;
  }

  async draftAutopilotPlan(request: GoalRequest): Promise<GoalAnswer> {
    return this.controller?.draftPlan(request, this.autopilot.adapters()) ?? NO_MODELS;
  }

  async reviseAutopilotPlan(request: GoalRequest): Promise<GoalAnswer> {
    return this.controller?.revisePlan(request) ?? NO_MODELS;
  }

  async editAutopilotPlan(request: GoalRequest): Promise<GoalAnswer> {
    return this.controller?.editPlan(request) ?? NO_MODELS;
  }

  cancelAutopilotPlanDraft(projectId: string): boolean {
    return this.controller?.cancelPlanDraft(projectId) ?? false;
  }

  listAutopilotGoalDecisions(): unknown[] {
    return this.controller?.listGoalDecisions() ?? [];
  }

  async resolveAutopilotGoalDecision(request: GoalRequest): Promise<GoalAnswer> {
    return this.controller?.resolveGoalDecision(request) ?? NO_CONTROLLER;
  }

  async sendAutopilotGoalChat(request: GoalRequest): Promise<GoalAnswer> {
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

  async confirmAutopilotGoalChatProposal(request: GoalRequest): Promise<GoalAnswer> {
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
  private async keepWatching(
    work: GoalAnswer | Promise<GoalAnswer> | undefined,
    unavailable: GoalAnswer,
  ): Promise<GoalAnswer> {
    const answer = (await work) ?? unavailable;
    if (answer.ok) this.autopilot.sweepTimer.scheduleAutopilotSweep();
    return answer;
  }
}
