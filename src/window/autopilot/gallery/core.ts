import { completeCore } from '../../state/core';
import { COMPLETED, GATE_FAILURE, PLAN, QUESTION, RUNNING } from './samples';

/** A core with a finished goal and, unless it is idle, a running one that waits for two decisions. */
export const sampleAutopilotCore = (isIdle: boolean) =>
  completeCore({
    listAutopilotGoals: async () => (isIdle ? [COMPLETED] : [RUNNING, COMPLETED]),
    listAutopilotDecisions: async () => (isIdle ? [] : [QUESTION]),
    listAutopilotGoalDecisions: async () => (isIdle ? [] : [GATE_FAILURE]),
    draftAutopilotPlan: async () => ({ ok: true, plan: PLAN, requireOsSandbox: false }),
  });
