import type { GoalChatConfirmResult } from '../../../shared/autopilot/answers';
import type { Refused } from '../../../shared/autopilot/goalRuns';
import type { AutopilotWiring } from './autopilotWiring';
import type { AutopilotController, GoalChat } from './controller';

/** What a window asks with, as the Autopilot takes it. */
type Asked<Operation extends keyof AutopilotController> = Parameters<AutopilotController[Operation]>[0];

const NO_MODELS: Refused = { ok: false, error: 'Autopilot provider manager is unavailable.' };
const NO_CONTROLLER: Refused = { ok: false, error: 'Autopilot controller is unavailable.' };
const NO_CHAT: Refused = { ok: false, error: 'Autopilot Goal Chat is unavailable.' };

/** What windows ask of the Autopilot's goals, with an answer also while there is no Autopilot. */
export class AutopilotGoals {
  constructor(private readonly autopilot: AutopilotWiring) {}

  listAutopilotGoals() {
    return this.controller?.listGoalRuns() ?? [];
  }

  async startAutopilotGoal(request: Asked<'startGoalRun'>) {
    const starting = this.controller?.startGoalRun(request, this.autopilot.adapters());
    return this.keepWatching(starting, NO_MODELS);
  }

  async stopAutopilotGoal(goalRunId: string) {
    return this.controller?.stopGoalRun(goalRunId);
  }

  async continueAutopilotGoal(goalRunId: string) {
    return this.keepWatching(this.syncedController()?.continueGoalRun(goalRunId), NO_CONTROLLER);
  }

  async clearAutopilotGoalHistory() {
    await this.controller?.clearGoalHistory();
    return this.controller !== undefined;
  }

  listAutopilotDecisions() {
    return this.controller?.listDecisions() ?? [];
  }

  async resolveAutopilotDecision(request: Asked<'resolveDecision'>) {
    return this.controller?.resolveDecision(request) ?? NO_CONTROLLER;
  }

  async draftAutopilotPlan(request: Asked<'draftPlan'>) {
    return this.controller?.draftPlan(request, this.autopilot.adapters()) ?? NO_MODELS;
  }

  async reviseAutopilotPlan(request: Asked<'revisePlan'>) {
    return this.controller?.revisePlan(request) ?? NO_MODELS;
  }

  async editAutopilotPlan(request: Asked<'editPlan'>) {
    return this.controller?.editPlan(request) ?? NO_MODELS;
  }

  cancelAutopilotPlanDraft(projectId: string) {
    return this.controller?.cancelPlanDraft(projectId) ?? false;
  }

  listAutopilotGoalDecisions() {
    return this.controller?.listGoalDecisions() ?? [];
  }

  async resolveAutopilotGoalDecision(request: Asked<'resolveGoalDecision'>) {
    return this.controller?.resolveGoalDecision(request) ?? NO_CONTROLLER;
  }

  async sendAutopilotGoalChat(request: Parameters<GoalChat['send']>[0]) {
    return this.autopilot.getAutopilotGoalChat()?.send(request) ?? NO_CHAT;
  }

  stopAutopilotGoalChat(goalRunId: string) {
    const chat = this.autopilot.getAutopilotGoalChat();
    chat?.stop(goalRunId);
    return chat !== undefined;
  }

  clearAutopilotGoalChat(goalRunId: string) {
    return this.autopilot.getAutopilotGoalChat()?.clear(goalRunId) ?? false;
  }

  async confirmAutopilotGoalChatProposal(
    request: Asked<'confirmGoalChatProposal'>,
  ): Promise<GoalChatConfirmResult> {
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
