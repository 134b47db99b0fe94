/*
 * Creates, finds and closes the questions that a run puts to its user. A new question is stored in
 * pendingGoalDecisions and moves the run to the phase waiting_goal_decision. Closing one changes
 * the shared object in place and takes it out of the map, but leaves the run's phase alone, so
 * callers must move the run on themselves.
 */
import { randomUUID } from 'node:crypto';
import type { GoalDecision } from '../../../shared/autopilot/decisions';
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { Autopilot } from '../state/autopilot';
import { enterPhase } from './advancedRun';

/**
 * What the caller supplies; createGoalDecision fills in the identity, plan version, time and
 * status.
 */
export type GoalDecisionFacts = Omit<
  GoalDecision,
  'id' | `goal${string}` | `project${string}` | 'planVersion' | 'createdAt' | 'status'
>;

/** Holds the run until the user answers. A run has one such question at most: the newest. */
export function createGoalDecision(
  autopilot: Autopilot,
  run: GoalRun,
  facts: GoalDecisionFacts,
): GoalDecision {
  // Has to come before the new decision is stored: for a run without an older one, the search
  // would find the new one and expire it at once.
  expireGoalDecisionsForRun(autopilot, run.id, 'Superseded by a newer Goal decision.');
  const decision: GoalDecision = {
    id: randomUUID(),
    goalRunId: run.id,
    goalTag: run.tag,
    goalColorKey: run.colorKey,
    projectId: run.projectId,
    projectName: run.projectName,
    planVersion: run.advancedPlan?.planVersion ?? 1,
    ...facts,
    createdAt: new Date().toISOString(),
    status: 'pending',
  };
  autopilot.pendingGoalDecisions.set(decision.id, decision);
  enterPhase(autopilot, run, 'waiting_goal_decision');
  autopilot.changed.goalDecisions();
  autopilot.runs.emitGoalRunsChanged(run);
  return decision;
}

export function pendingGoalDecisionOf(autopilot: Autopilot, runId: string): GoalDecision | undefined {
  return [...autopilot.pendingGoalDecisions.values()].find(({ goalRunId }) => goalRunId === runId);
}

export function expireGoalDecisionsForRun(autopilot: Autopilot, runId: string, reason: string): void {
  const decision = pendingGoalDecisionOf(autopilot, runId);
  if (decision) closeGoalDecision(autopilot, decision, 'expired', reason);
}

/** Only pending decisions are kept; whoever still holds this one sees by its status that it is over. */
export function closeGoalDecision(
  autopilot: Autopilot,
  decision: GoalDecision,
  status: 'resolved_by_user' | 'expired',
  resolutionSummary?: string,
): void {
  Object.assign(decision, { status, resolvedAt: new Date().toISOString(), resolutionSummary });
  autopilot.pendingGoalDecisions.delete(decision.id);
  autopilot.changed.goalDecisions();
}
