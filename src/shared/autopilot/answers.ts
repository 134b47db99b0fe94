import type { GoalChatMessage, GoalChatProposal } from './chat';
import type { GoalRun, Refused } from './goalRuns';

export type DecisionAnswer = { ok: true } | Refused;

export type GoalChatSendResult =
  { ok: true; message: GoalChatMessage; goalRun?: GoalRun } | { ok: false; error: string; stopped?: boolean };

/** The card and its run as they are afterwards; a refusal that has not come as far as the card has neither. */
export type GoalChatConfirmResult = ({ ok: true } | Refused) & {
  proposal?: GoalChatProposal;
  goalRun?: GoalRun;
};

/** The goals that the workspace keeps; `agentGoals` by session id. */
export interface AutopilotGoalTexts {
  globalGoal: string;
  agentGoals: Record<string, string>;
}
