/*
 * Passes what windows ask about goals, plans, decisions and goal chats on to the controller or the
 * goal chat, which are fetched from the wiring at each call. Requests that can set a goal running
 * go through `keepWatching`, which schedules the sweep once the answer is ok. The others hand the
 * controller's or the chat's answer back, or a plain true.
 */
import type { AutopilotWiring } from './autopilotWiring';
import type { AutopilotController, GoalChat } from './controller';

/** What a window asks with, as the Autopilot takes it. */
type Asked<Operation extends keyof AutopilotController> = Parameters<AutopilotController[Operation]>[0];

/** What windows ask of the Autopilot's goals. It gets to know the terminals as they are at that moment. */
export class AutopilotGoals {
  constructor(private readonly autopilot: AutopilotWiring) {}

  listAutopilotGoals() {
    return this.controller.listGoalRuns();
  }

  /**
   * The adapters go along as an argument, so no sync is needed before it.
   */
  startAutopilotGoal(request: Asked<'startGoalRun'>) {
    return this.keepWatching(this.controller.startGoalRun(request, this.autopilot.adapters()));
  }

  stopAutopilotGoal(goalRunId: string) {
    return this.controller.stopGoalRun(goalRunId);
  }

  /**
   * Only an id is passed on, so the controller must have been given the present terminals before.
   */
  continueAutopilotGoal(goalRunId: string) {
    return this.keepWatching(this.syncedController().continueGoalRun(goalRunId));
  }

  async clearAutopilotGoalHistory() {
    await this.controller.clearGoalHistory();
    return true;
  }

  listAutopilotDecisions() {
    return this.controller.listDecisions();
  }

  resolveAutopilotDecision(request: Asked<'resolveDecision'>) {
    return this.controller.resolveDecision(request);
  }

  draftAutopilotPlan(request: Asked<'draftPlan'>) {
    return this.controller.draftPlan(request, this.autopilot.adapters());
  }

  reviseAutopilotPlan(request: Asked<'revisePlan'>) {
    return this.controller.revisePlan(request);
  }

  editAutopilotPlan(request: Asked<'editPlan'>) {
    return this.controller.editPlan(request);
  }

  cancelAutopilotPlanDraft(projectId: string) {
    return this.controller.cancelPlanDraft(projectId);
  }

  listAutopilotGoalDecisions() {
    return this.controller.listGoalDecisions();
  }

  resolveAutopilotGoalDecision(request: Asked<'resolveGoalDecision'>) {
    return this.controller.resolveGoalDecision(request);
  }

  sendAutopilotGoalChat(request: Parameters<GoalChat['send']>[0]) {
    return this.autopilot.getAutopilotGoalChat().send(request);
  }

  /**
   * True says that the stop was passed on, not that a chat was running.
   */
  stopAutopilotGoalChat(goalRunId: string) {
    this.autopilot.getAutopilotGoalChat().stop(goalRunId);
    return true;
  }

  clearAutopilotGoalChat(goalRunId: string) {
    return this.autopilot.getAutopilotGoalChat().clear(goalRunId);
  }

  confirmAutopilotGoalChatProposal(request: Asked<'confirmGoalChatProposal'>) {
    return this.keepWatching(this.syncedController().confirmGoalChatProposal(request));
  }

  private get controller(): AutopilotController {
    return this.autopilot.getAutopilot();
  }

  /**
   * The sync has to come before the caller's request, which then meets the terminals as they are
   * now.
   */
  private syncedController(): AutopilotController {
    this.controller.syncSessions(this.autopilot.adapters());
    return this.controller;
  }

  /** A goal that now runs is looked after from now on. */
  private async keepWatching<Answer extends { ok: boolean }>(work: Promise<Answer>): Promise<Answer> {
    // When the work rejects, the rejection goes to the caller and no sweep is scheduled; the same
    // holds for an answer that is not ok.
    const answer = await work;
    if (answer.ok) this.autopilot.sweepTimer.scheduleAutopilotSweep();
    return answer;
  }
}
