import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { AdvancedPhase } from '../../../shared/autopilot/plans';
import type { Autopilot } from '../state/autopilot';

/** A run with a locked plan. */
export type AdvancedRun = GoalRun & Required<Pick<GoalRun, 'advancedPlan' | 'advancedState'>>;

export function isRunningAdvanced(run: GoalRun | undefined): run is AdvancedRun {
  return run?.status === 'running' && run.advancedPlan !== undefined && run.advancedState !== undefined;
}

/** In every phase but "idle" the run's agents are not steered. */
export function enterPhase(autopilot: Autopilot, run: GoalRun, phase: AdvancedPhase): void {
  autopilot.dispatchGoalFsm({ type: 'AdvancedPhaseChanged', runId: run.id, phase });
}

/** After the user has stepped in, repairs and drifts are counted anew. */
export function renewBudgets({ advancedState }: AdvancedRun): void {
  advancedState.gateRepairAttempts = 0;
  advancedState.consecutiveSnapshotInvalidations = 0;
}

export function criteriaOf({ advancedPlan }: AdvancedRun) {
  return structuredClone(advancedPlan.doneWhen);
}

/** Enough of a fingerprint for people to tell snapshots apart. */
export function shortFingerprint({ fingerprint }: { fingerprint: string }): string {
  return fingerprint.slice(0, 8);
}
