import type { GateResultRecord, WorktreeSnapshot } from '../../../../shared/autopilot/gates';
import type { GateBatchResult } from '../../../gates/runOrderedGates';
import { goalParticipantsSettled } from '../../runs/completion';
import { wakeWaitingWorktreeRuns } from '../../runs/worktreePeers';
import type { Autopilot } from '../../state/autopilot';
import { type AdvancedRun, criteriaOf, enterPhase } from '../advancedRun';
import {
  createGoalDecision,
  expireGoalDecisionsForRun,
  type GoalDecisionFacts,
  pendingGoalDecisionOf,
} from '../goalDecisions';

const MAX_DRIFTS = 2;
/** Lets the pass that asks for the next one end first. */
const NEXT_PASS_MS = 50;

/** The gates' results, and what they were run on. */
export type Batch = GateBatchResult & {
  snapshot: WorktreeSnapshot;
  /** New files that may have let the gates pass in the place of the work. */
  doubtful: string[];
};

/** One attempt to prove a run's goal. From its beginning until `release` it can be aborted and waited for. */
export class Pass {
  readonly planVersion: number;
  private readonly stop = new AbortController();
  private tellEnded = () => {};
  private readonly ended = new Promise<void>((resolve) => {
    this.tellEnded = resolve;
  });

  constructor(
    readonly autopilot: Autopilot,
    readonly run: AdvancedRun,
  ) {
    this.planVersion = run.advancedPlan.planVersion;
    autopilot.activeGateAborts.set(run.id, this);
  }

  get signal(): AbortSignal {
    return this.stop.signal;
  }

  /** Ends when no gate runs any more and the copy is gone. */
  abort(): Promise<void> {
    this.stop.abort();
    return this.ended;
  }

  release(): void {
    if (this.autopilot.activeGateAborts.get(this.run.id) === this)
      this.autopilot.activeGateAborts.delete(this.run.id);
    this.tellEnded();
  }

  /** To be asked after every wait. Whoever has overtaken the pass looks after the run's phase. */
  isOvertaken(): boolean {
    return (
      this.run.status !== 'running' ||
      this.run.advancedPlan.planVersion !== this.planVersion ||
      this.signal.aborted
    );
  }

  /** The same, and an agent that has gone back to work makes the results void too. */
  mustGiveUp(): boolean {
    return this.isOvertaken() || deferAdvancedAcceptanceIfBusy(this.autopilot, this.run);
  }

  ask(facts: GoalDecisionFacts): void {
    if (!this.isOvertaken()) createGoalDecision(this.autopilot, this.run, facts);
  }
}

/** True when the caller has to stop. The gates run again once all agents have settled. */
export function deferAdvancedAcceptanceIfBusy(autopilot: Autopilot, run: AdvancedRun): boolean {
  if (run.status !== 'running') return true;
  if (goalParticipantsSettled(autopilot, run)) return false;
  expireGoalDecisionsForRun(autopilot, run.id, 'A participant resumed work after verification.');
  enterPhase(autopilot, run, 'idle');
  wakeWaitingWorktreeRuns(autopilot, run.advancedPlan.deliveryWorktreeRoot);
  return true;
}

/** The worktree no longer holds what the gates have checked. Once they run again; the second time the user is asked. */
export function handleAdvancedSnapshotDrift(
  autopilot: Autopilot,
  run: AdvancedRun,
  stage: 'post_pass' | 'commit_time',
  records: GateResultRecord[],
): void {
  if (deferAdvancedAcceptanceIfBusy(autopilot, run)) return;
  const count = ++run.advancedState.consecutiveSnapshotInvalidations;
  autopilot.dispatchGoalFsm({ type: 'AdvancedSnapshotDrifted', runId: run.id, maxInvalidations: MAX_DRIFTS });
  if (count < MAX_DRIFTS) {
    autopilot.runs.emitGoalRunsChanged(run);
    verifyAgainSoon(autopilot, run);
    return;
  }
  const during = stage === 'commit_time' ? 'completion verification' : 'post-gate check';
  createGoalDecision(autopilot, run, {
    kind: 'gate_failure',
    snapshotFingerprint: records[0]?.batchSnapshot.fingerprint,
    summary: `Delivery worktree changed repeatedly during ${during} (${count} consecutive drifts). Pause background edits and re-run gates.`,
    gateResults: records,
    doneWhen: criteriaOf(run),
    suggestedActions: ['Re-run Gates Only', 'Stop Goal'],
  });
}

/** Whatever the phase says: the state machine never resets its drift count, so it may wait for a card that is not there. */
export function verifyAgainSoon(autopilot: Autopilot, run: AdvancedRun): void {
  setTimeout(() => {
    if (autopilot.goalCompletionInFlight.has(run.id) || pendingGoalDecisionOf(autopilot, run.id)) return;
    if (!deferAdvancedAcceptanceIfBusy(autopilot, run)) void autopilot.flows.advanced.runCompletionFlow(run);
  }, NEXT_PASS_MS).unref();
}
