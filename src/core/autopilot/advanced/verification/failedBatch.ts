/*
 * Handles a batch in which a required gate has not passed. It reopens the criteria that depended
 * on such gates, has the first failure diagnosed, and types the repair prompt into a participant's
 * terminal. If the plan's retries are used up, nobody is there to repair, or the prompt cannot be
 * delivered, the same diagnosis goes to the user as a question.
 */
import type { GoalParticipant, GoalRun } from '../../../../shared/autopilot/goalRuns';
import { diagnoseGateFailure, type GateFailureDiagnosis } from '../../../planner/diagnosis';
import { requiredGateIds } from '../../../planner/plan/invariants';
import { dispatchDirectInstructionToParticipant } from '../../chat/directInstruction';
import { type Autopilot, hasEnded, isIdle } from '../../state/autopilot';
import { type AdvancedRun, criteriaOf, enterPhase } from '../advancedRun';
import { readChanges } from '../delivery';
import type { Batch, Pass } from './pass';

/**
 * Stands in when no record failed, as when a required gate has left no record at all.
 */
const NO_FAILED_RECORD: GateFailureDiagnosis = {
  repairPrompt: 'Required verification gate did not pass. Inspect and fix the failing check.',
  humanSummary: 'Required verification gate failed.',
  suggestedActions: ['Provide a steering hint and retry', 'Stop Goal'],
};

/** An agent is told to repair, as often as the plan allows; then the user is asked. */
export async function handleFailedBatch(pass: Pass, batch: Batch): Promise<void> {
  const { autopilot, run, signal } = pass;
  if (pass.mustGiveUp()) return;
  // Done before the diagnosis, so the reopened criteria are in the run even if the pass gives up
  // during that wait.
  noteUnmetGates(run, batch);
  const failed = batch.records.find(({ passed }) => !passed);
  const diagnosis = failed
    ? await diagnoseGateFailure(autopilot.services, run.goal, failed, signal)
    : NO_FAILED_RECORD;
  // The diagnosis may have taken a while, and by now an agent may be working again, which voids
  // these results.
  if (pass.mustGiveUp()) return;

  let summary = diagnosis.humanSummary;
  const repairer = advancedRepairParticipant(autopilot, run);
  // With `maxGateRetries` at 2, repairs go out at counts 0 and 1; at 2 the user is asked.
  if (repairer && run.advancedState.gateRepairAttempts < run.advancedPlan.policy.maxGateRetries) {
    const error = await sendRepair(pass, repairer, diagnosis);
    if (error === undefined) return;
    summary += ` (Auto-repair could not be delivered: ${error})`;
  }
  // No check is needed after this wait for an overtaken pass, because `ask` makes it itself.
  const { shown: diffStat } = await readChanges(run);
  pass.ask({
    kind: 'gate_failure',
    batchId: batch.batchId,
    snapshotFingerprint: batch.snapshot.fingerprint,
    summary,
    diffStat,
    gateResults: batch.records,
    doneWhen: criteriaOf(run),
    suggestedActions: diagnosis.suggestedActions,
  });
}

/** What an earlier batch had proven by these gates is open again. */
function noteUnmetGates({ advancedPlan, advancedState }: AdvancedRun, { records }: Batch): void {
  // A gate without a record counts as unmet, just like one that failed.
  const unmet = requiredGateIds(advancedPlan.gates).filter(
    (id) => !records.some(({ gateId, passed }) => gateId === id && passed),
  );
  advancedState.unmetGateIds = unmet;
  for (const criterion of advancedPlan.doneWhen) {
    if (criterion.verification !== 'deterministic' || criterion.status !== 'verified') continue;
    // With `b` unmet, a criterion bound to `a` and `b` is reopened, while one bound to `a` alone
    // stays verified. One without `gateIds` is reopened too, as the optional call then gives
    // `undefined`.
    if (criterion.gateIds?.every((id) => !unmet.includes(id))) continue;
    criterion.status = 'pending';
    criterion.evidence = undefined;
  }
}

/** Answers why it could not be typed. Only a repair that was delivered counts. */
async function sendRepair(
  { autopilot, run }: Pass,
  { sessionId }: GoalParticipant,
  { repairPrompt, humanSummary }: GateFailureDiagnosis,
): Promise<string | undefined> {
  // While gates are running, nothing may be typed in their worktree.
  enterPhase(autopilot, run, 'idle');
  const attempt = run.advancedState.gateRepairAttempts + 1;
  const sent = await dispatchDirectInstructionToParticipant(autopilot, run, sessionId, {
    text: repairPrompt,
    source: 'autopilot',
    commandKind: 'gate_repair',
    questionFromAgent: `Repair attempt ${attempt}/${run.advancedPlan.policy.maxGateRetries}`,
    reason: humanSummary,
    reviewer: 'planner',
    supersedeAutopilot: false,
  });
  // `||` also replaces an empty message. The caller takes `undefined` for a delivered repair, so a
  // failure has to answer with a text.
  if (!sent.ok) return sent.error || 'terminal busy';
  // Written after delivery, so a refused prompt uses up none of the plan's retries.
  run.advancedState.gateRepairAttempts = attempt;
  autopilot.runs.emitGoalRunsChanged(run);
  return undefined;
}

/** Who gets repairs and the user's notes: the first who can take one now, else the first who is still there. */
export function advancedRepairParticipant(autopilot: Autopilot, run: GoalRun): GoalParticipant | undefined {
  const live = run.participants.filter(({ sessionId }) => {
    const session = autopilot.liveSessions.get(sessionId);
    return session && !hasEnded(session);
  });
  // The fallback may be busy or hold a draft, so callers must expect that delivery to it fails.
  // With no live session the result is `undefined`.
  return live.find((participant) => isParticipantDeliverable(autopilot, participant)) ?? live[0];
}

function isParticipantDeliverable(autopilot: Autopilot, { sessionId }: GoalParticipant): boolean {
  const session = autopilot.liveSessions.get(sessionId);
  if (!session || autopilot.state(sessionId).busy) return false;
  return isIdle(session) && session.canOperateTerminal() && !session.hasActiveDraft();
}
