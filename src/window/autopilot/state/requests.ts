/*
 * Wraps the core's Autopilot calls so that screens get an answer they can show. Requests whose
 * outcome matters go through `ask`, which turns a method that is not offered or a rejected promise
 * into `{ ok: false, error }`. Cancelling and clearing are sent without waiting for an outcome.
 * Answering a decision or confirming a chat proposal also awaits a reload from the lists module
 * before the answer is returned.
 */
import type { GoalChatConfirmRequest, GoalChatSendRequest } from '../../../shared/autopilot/chat';
import type { DecisionResolveRequest, GoalDecisionResolveRequest } from '../../../shared/autopilot/decisions';
import type { GoalStartRequest, Refused } from '../../../shared/autopilot/goalRuns';
import type { PlanDraftRequest, PlanEditRequest, PlanReviseRequest } from '../../../shared/autopilot/plans';
import { errorText } from '../../../shared/errorText';
import { say, t } from '../../../shared/language';
import { isOffered } from '../../state/core';
import { type AutopilotWindow, reloadDecisions, reloadGoalDecisions } from './lists';

// What the screens ask of the core. None of these throws. Decisions are listed anew after an answer; the runs are not,
// since the core sends those that have changed, and all of them together are megabytes.

export const handleStartAutopilotGoal = ({ core }: AutopilotWindow, request: GoalStartRequest) =>
  ask(core.startAutopilotGoal, request, t('autopilot.error.modelRequired'));

/** False when the core has not answered. Its answer comes only with the run's report. */
export const handleStopAutopilotGoal = ({ core }: AutopilotWindow, id: string) =>
  core.stopAutopilotGoal(id).then(
    () => true,
    () => false,
  );

/**
 * `handleContinueGoal` puts the error of a refused answer into the dialog's banner.
 */
export const handleContinueAutopilotGoal = ({ core }: AutopilotWindow, id: string) =>
  ask(core.continueAutopilotGoal, id, say('Autopilot Goal API is unavailable.'));

/**
 * A failure is dropped without a message, and no list is changed here; the screen follows what the
 * core sends.
 */
export const handleClearAutopilotGoalHistory = ({ core }: AutopilotWindow) =>
  void core.clearAutopilotGoalHistory().catch(() => {});

export async function handleResolveAutopilotDecision(
  window: AutopilotWindow,
  request: DecisionResolveRequest,
) {
  const answer = await ask(window.core.resolveAutopilotDecision, request, t('autopilot.decision.stale'));
  // Runs after a refusal too, so that a decision already settled elsewhere leaves the list. If the
  // reload fails, the old list stays and the answer is still returned.
  await reloadDecisions(window);
  return answer;
}

export async function handleResolveAutopilotGoalDecision(
  window: AutopilotWindow,
  request: GoalDecisionResolveRequest,
) {
  const answer = await ask(window.core.resolveAutopilotGoalDecision, request, t('autopilot.decision.stale'));
  // Goal decisions have a list of their own, so reloading the other one would leave this entry
  // standing.
  await reloadGoalDecisions(window);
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

export const handleSendAutopilotGoalChat = ({ core }: AutopilotWindow, request: GoalChatSendRequest) =>
  ask(core.sendAutopilotGoalChat, request, withoutChat());

export const handleStopAutopilotGoalChat = ({ core }: AutopilotWindow, id: string) =>
  void core.stopAutopilotGoalChat(id).catch(() => {});

export const handleClearAutopilotGoalChat = ({ core }: AutopilotWindow, id: string) =>
  void core.clearAutopilotGoalChat(id).catch(() => {});

export async function handleConfirmAutopilotGoalChatProposal(
  window: AutopilotWindow,
  request: GoalChatConfirmRequest,
) {
  const answer = await ask(window.core.confirmAutopilotGoalChatProposal, request, withoutChat());
  // Of the two decision lists only the agents' one is loaded anew here.
  await reloadDecisions(window);
  return answer;
}

/**
 * A function, so the text is looked up at each request instead of once when the module loads.
 */
const withoutPlans = () => say('Autopilot Advanced Mode is unavailable.');
const withoutChat = () => say('Autopilot Goal Chat API is unavailable.');

/**
 * The method is passed without its object, so a core method used here must not depend on `this`.
 * It must also return a promise, because `catch` is called on its result.
 */
async function ask<Given, Answer>(
  request: (given: Given) => Promise<Answer>,
  given: Given,
  whenNotOffered: string,
): Promise<Answer | Refused> {
  if (!isOffered(request)) return { ok: false, error: whenNotOffered };
  // Only a rejection is rewritten; a refusal that the core gives as its answer passes through
  // unchanged.
  return request(given).catch((error): Refused => ({ ok: false, error: errorText(error) }));
}
