import type { GoalChatConfirmRequest, GoalChatSendRequest } from '../../../shared/autopilot/chat';
import type { DecisionResolveRequest, GoalDecisionResolveRequest } from '../../../shared/autopilot/decisions';
import type { GoalStartRequest, Refused } from '../../../shared/autopilot/goalRuns';
import type { PlanDraftRequest, PlanEditRequest, PlanReviseRequest } from '../../../shared/autopilot/plans';
import { errorText } from '../../../shared/errorText';
import { say, t } from '../../../shared/language';
import { isOffered } from '../../state/core';
import { type AutopilotWindow, reloadDecisions, reloadGoalDecisions, reloadGoalRuns } from './lists';

// What the screens ask of the core, each followed by the lists that it may have changed. None of these throws.

export async function handleStartAutopilotGoal(window: AutopilotWindow, request: GoalStartRequest) {
  const answer = await ask(window.core.startAutopilotGoal, request, t('autopilot.error.modelRequired'));
  if (answer.ok) await reloadGoalRuns(window);
  return answer;
}

/** False when the core has not answered. Its answer comes only with the run's report. */
export async function handleStopAutopilotGoal(window: AutopilotWindow, id: string): Promise<boolean> {
  const answer = await window.core.stopAutopilotGoal(id).catch(() => null);
  await reloadGoalRuns(window);
  return answer !== null;
}

export async function handleContinueAutopilotGoal(window: AutopilotWindow, id: string) {
  const answer = await ask(window.core.continueAutopilotGoal, id, say('Autopilot Goal API is unavailable.'));
  await reloadGoalRuns(window);
  return answer;
}

export async function handleClearAutopilotGoalHistory(window: AutopilotWindow): Promise<void> {
  await window.core.clearAutopilotGoalHistory().catch(() => {});
  await reloadGoalRuns(window);
}

export async function handleResolveAutopilotDecision(
  window: AutopilotWindow,
  request: DecisionResolveRequest,
) {
  const answer = await ask(window.core.resolveAutopilotDecision, request, t('autopilot.decision.stale'));
  await reloadDecisions(window);
  return answer;
}

export async function handleResolveAutopilotGoalDecision(
  window: AutopilotWindow,
  request: GoalDecisionResolveRequest,
) {
  const answer = await ask(window.core.resolveAutopilotGoalDecision, request, t('autopilot.decision.stale'));
  await reloadGoalDecisions(window);
  await reloadGoalRuns(window);
  return answer;
}

export const handleDraftAutopilotPlan = ({ core }: AutopilotWindow, request: PlanDraftRequest) =>
  ask(core.draftAutopilotPlan, request, withoutPlans());
export const handleReviseAutopilotPlan = ({ core }: AutopilotWindow, request: PlanReviseRequest) =>
  ask(core.reviseAutopilotPlan, request, withoutPlans());
export const handleEditAutopilotPlan = ({ core }: AutopilotWindow, request: PlanEditRequest) =>
  ask(core.editAutopilotPlan, request, withoutPlans());
export const handleCancelAutopilotPlanDraft = ({ core }: AutopilotWindow, id: string) =>
  void core.cancelAutopilotPlanDraft(id).catch(() => {});

export async function handleSendAutopilotGoalChat(window: AutopilotWindow, request: GoalChatSendRequest) {
  const answer = await ask(window.core.sendAutopilotGoalChat, request, withoutChat());
  await reloadGoalRuns(window);
  return answer;
}

export const handleStopAutopilotGoalChat = ({ core }: AutopilotWindow, id: string) =>
  void core.stopAutopilotGoalChat(id).catch(() => {});

export async function handleClearAutopilotGoalChat(window: AutopilotWindow, id: string): Promise<void> {
  await window.core.clearAutopilotGoalChat(id).catch(() => {});
  await reloadGoalRuns(window);
}

export async function handleConfirmAutopilotGoalChatProposal(
  window: AutopilotWindow,
  request: GoalChatConfirmRequest,
) {
  const answer = await ask(window.core.confirmAutopilotGoalChatProposal, request, withoutChat());
  await reloadGoalRuns(window);
  await reloadDecisions(window);
  return answer;
}

const withoutPlans = () => say('Autopilot Advanced Mode is unavailable.');
const withoutChat = () => say('Autopilot Goal Chat API is unavailable.');

async function ask<Given, Answer>(
  request: (given: Given) => Promise<Answer>,
  given: Given,
  whenNotOffered: string,
): Promise<Answer | Refused> {
  if (!isOffered(request)) return { ok: false, error: whenNotOffered };
  return request(given).catch((error): Refused => ({ ok: false, error: errorText(error) }));
}
