/*
 * Picks sample lists by the query once, when called, and hands them to completeCore as async
 * functions.
 */
import { completeCore } from '../../state/core';
import { CROWDED_DECISIONS, CROWDED_GOAL_DECISIONS, CROWDED_PLAN, CROWDED_RUNS } from './crowd';
import { COMPLETED, GATE_FAILURE, PLAN, QUESTION, RUNNING } from './samples';

/** A core with finished goals and, unless it is idle, running ones that wait for decisions. */
export function sampleAutopilotCore(query: URLSearchParams) {
  // Only the presence of crowded and empty counts, not their value.
  const isCrowded = query.has('crowded');
  const isEmpty = query.has('empty');
  // Empty implies idle, so that no decision is listed without its run.
  const isIdle = isEmpty || query.get('autopilot') === 'idle';
  const runs = isCrowded ? CROWDED_RUNS : [RUNNING, COMPLETED];
  const decisions = isCrowded ? CROWDED_DECISIONS : [QUESTION];
  const goalDecisions = isCrowded ? CROWDED_GOAL_DECISIONS : [GATE_FAILURE];
  return completeCore({
    // Idle drops only the running goals: of the 40 crowded ones 38 stay.
    listAutopilotGoals: async () =>
      isEmpty ? [] : runs.filter(({ status }) => !isIdle || status !== 'running'),
    listAutopilotDecisions: async () => (isIdle ? [] : decisions),
    listAutopilotGoalDecisions: async () => (isIdle ? [] : goalDecisions),
    draftAutopilotPlan: async () => ({
      ok: true,
      plan: isCrowded ? CROWDED_PLAN : PLAN,
      requireOsSandbox: false,
    }),
  });
}
