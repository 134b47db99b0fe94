import { setTimeout } from 'node:timers/promises';
import type { GoalEnding, GoalRun } from '../../../shared/autopilot/goalRuns';
import type { Autopilot } from '../state/autopilot';
import { criteriaOf, enterPhase, isRunningAdvanced, renewBudgets } from './advancedRun';
import { createGoalDecision, expireGoalDecisionsForRun } from './goalDecisions';

// What breaks into a plan's course from outside: the end of the run, the goal chat, the end of the application.

/** A gate has three seconds to end by itself; the rest is for removing the copy. */
const QUIT_PATIENCE_MS = 10_000;

/** Before a run ends. Never wait for this while holding the project's steering lock: the pass may need it. */
export async function windDown(autopilot: Autopilot, run: GoalRun, status: GoalEnding): Promise<void> {
  expireGoalDecisionsForRun(autopilot, run.id, `Goal ${run.tag} ended (${status})`);
  await abortActiveGateBatch(autopilot, run, status === 'blocked' ? 'blocked' : 'stopped');
}

/** The goal's text has changed: nothing that the gates have shown counts any more. */
export async function reconfirmScope(autopilot: Autopilot, run: GoalRun): Promise<void> {
  if (!isRunningAdvanced(run)) return;
  const version = ++run.advancedPlan.planVersion;
  run.advancedState.scopeReconfirmRequired = true;
  await abortActiveGateBatch(autopilot, run);
  if (!autopilot.runs.goesOn(run)) return;
  expireGoalDecisionsForRun(autopilot, run.id, `Goal updated via Goal Chat (planVersion=${version}).`);
  renewBudgets(run);
  createGoalDecision(autopilot, run, {
    kind: 'scope_reconfirm',
    summary:
      'Goal updated via Goal Chat. Prior gate results are invalidated. Confirm existing gates still cover the updated Goal or stop/revise the plan.',
    doneWhen: criteriaOf(run),
    suggestedActions: ['Confirm existing gates cover updated Goal', 'Stop Goal'],
  });
}

/** An instruction from the chat answers the card that the run waits for. */
export function noteChatSteer(autopilot: Autopilot, run: GoalRun): void {
  if (!isRunningAdvanced(run) || run.advancedState.phase !== 'waiting_goal_decision') return;
  expireGoalDecisionsForRun(autopilot, run.id, 'Superseded by confirmed Goal Chat steer.');
  renewBudgets(run);
  run.advancedState.turnsSinceCheckpoint = 0;
  enterPhase(autopilot, run, 'idle');
}

async function abortActiveGateBatch(
  autopilot: Autopilot,
  run: GoalRun,
  finalizeStatus?: 'stopped' | 'blocked',
): Promise<void> {
  const batch = autopilot.activeGateAborts.get(run.id);
  if (!batch) return;
  enterPhase(autopilot, run, 'aborting_gates');
  await batch.abort();
  autopilot.dispatchGoalFsm({ type: 'GateAbortCompleted', runId: run.id, finalizeStatus });
}

/** On the way out: no gate is to run on, and no copy, which holds the project's secrets, is to stay behind. */
export async function abortAllGateBatches(autopilot: Autopilot): Promise<void> {
  const ended = [...autopilot.activeGateAborts.values()].map((batch) => batch.abort());
  await Promise.race([Promise.all(ended), setTimeout(QUIT_PATIENCE_MS, undefined, { ref: false })]);
}
