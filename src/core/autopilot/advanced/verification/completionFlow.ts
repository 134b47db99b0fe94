/*
 * Runs a goal's gates in a separate copy of the delivery worktree and sends the result on to the
 * passed or the failed branch, or turns an obstacle into a question for the user. One `Pass` is
 * handed through all the steps and fixes the plan version that they work for. After a wait the
 * code asks this pass whether it has been overtaken, and then leaves without writing results or
 * asking. The in-flight mark on the autopilot keeps a second flow for the same run from starting
 * meanwhile.
 */
import type { GoalRun } from '../../../../shared/autopilot/goalRuns';
import { errorText } from '../../../../shared/errorText';
import { diffVerificationLogicHashes } from '../../../gates/references/verificationLogic';
import { runOrderedGates } from '../../../gates/runOrderedGates';
import { materializeReadOnlySnapshot } from '../../../gates/snapshot/readOnlyCopy';
import type { Autopilot } from '../../state/autopilot';
import { criteriaOf, enterPhase, isRunningAdvanced, shortFingerprint } from '../advancedRun';
import { logForTeam } from '../delivery';
import { createGoalDecision, type GoalDecisionFacts, pendingGoalDecisionOf } from '../goalDecisions';
import { findDoubtfulFiles } from './doubtfulFiles';
import { handleFailedBatch } from './failedBatch';
import { type Batch, Pass } from './pass';
import { handlePassedBatch } from './passedBatch';

const MAX_GATE_HISTORY = 60;

/** Proves the goal against its plan. It ends in a completed run, a repair, or a question to the user. Never rejects. */
export async function runAdvancedCompletionFlow(autopilot: Autopilot, run: GoalRun): Promise<void> {
  if (!isRunningAdvanced(run) || autopilot.shuttingDown) return;
  // An open question blocks a new pass as well, since its answer decides how the run goes on.
  if (autopilot.goalCompletionInFlight.has(run.id) || pendingGoalDecisionOf(autopilot, run.id)) return;
  if (run.advancedState.scopeReconfirmRequired) {
    createGoalDecision(autopilot, run, {
      kind: 'scope_reconfirm',
      summary:
        'The Goal was updated via Goal Chat. Confirm whether the existing locked acceptance criteria and gates still cover the updated Goal, or revise the plan.',
      doneWhen: criteriaOf(run),
      suggestedActions: ['Confirm existing gates cover updated Goal', 'Revise plan with AI', 'Stop Goal'],
    });
    return;
  }

  // There is no wait between the check above and this mark, so two calls for one run cannot both
  // get through.
  autopilot.goalCompletionInFlight.add(run.id);
  const pass = new Pass(autopilot, run);
  try {
    enterPhase(autopilot, run, 'verifying_gates');
    await verify(pass);
  } catch (error) {
    // `ask` drops the question once the pass is overtaken, so an error that follows from an abort
    // does not reach the user.
    pass.ask({
      kind: 'gate_failure',
      summary: `Verification could not finish. ${errorText(error)}`,
      doneWhen: criteriaOf(run),
      suggestedActions: ['Re-run Gates Only', 'Stop Goal'],
    });
  } finally {
    // `verifyAgainSoon` returns without a new pass if it still finds this mark after its short
    // delay, so the mark has to go however the pass ends.
    autopilot.goalCompletionInFlight.delete(run.id);
    // `complete` may have released the pass already. The second call does no harm: it removes the
    // entry only if that is still this pass, and a settled promise stays as it is.
    pass.release();
  }
}

async function verify(pass: Pass): Promise<void> {
  const outcome = await runGatesInCopy(pass);
  // `undefined` stands for a batch that was aborted or overtaken. Nothing of it goes into the
  // history.
  if (!outcome || pass.isOvertaken()) return;
  // The facts of a question carry `kind` and a batch does not, which is how the two are told
  // apart.
  if ('kind' in outcome) return pass.ask(outcome);
  // Comes before the sandbox question, so that a blocked batch also leaves its id and records in
  // the run.
  record(pass, outcome);
  if (outcome.sandboxBlocked) return pass.ask(sandboxQuestion(outcome, outcome.sandboxBlocked));
  await (outcome.allRequiredPassed ? handlePassedBatch(pass, outcome) : handleFailedBatch(pass, outcome));
}

/** The batch, or the question that has to be answered before gates may run. The copy is gone by then. */
async function runGatesInCopy(pass: Pass): Promise<Batch | GoalDecisionFacts | undefined> {
  const { autopilot, run, planVersion, signal } = pass;
  const { deliveryWorktreeRoot, gates, effectiveIsolationMode, verificationLogicHashes } = run.advancedPlan;
  // Stands outside the `try`: if copying fails there is no `materialized` to clean up, and the
  // error becomes the question in `runAdvancedCompletionFlow`.
  const materialized = await materializeReadOnlySnapshot(
    deliveryWorktreeRoot,
    gates,
    effectiveIsolationMode,
    { signal, dataFolder: autopilot.services.dataFolder },
  );
  try {
    if (pass.isOvertaken()) return undefined;
    const { snapshot, materializedVerificationHashes } = materialized;
    const { modified, deleted, summary } = diffVerificationLogicHashes(
      verificationLogicHashes,
      materializedVerificationHashes,
    );
    // Checks that differ from those locked with the plan must not judge the work. New files do not
    // stop the gates here; `findDoubtfulFiles` looks for them after the run.
    if (modified.length > 0 || deleted.length > 0) {
      return {
        kind: 'verification_reconfirm',
        snapshotFingerprint: snapshot.fingerprint,
        snapshotDependenciesFrozen: snapshot.dependenciesFrozen,
        candidateVerificationHashes: materializedVerificationHashes,
        summary:
          'Pre-existing verification files (tests, configs, or manifests) changed in the materialized snapshot. Review and re-approve before running gates.',
        changedVerificationDiff: summary,
        doneWhen: criteriaOf(run),
        suggestedActions: ['Re-approve verification logic & run gates', 'Stop Goal'],
      };
    }
    const result = await runOrderedGates({
      batchId: `batch-${++autopilot.gateBatchSeq}-${Date.now()}`,
      planVersion,
      gates,
      lockedIsolationMode: effectiveIsolationMode,
      // Passed as a function, so that each call reads the setting as it is at that moment.
      requireOsSandbox: () => autopilot.services.getConfig().requireOsSandbox,
      materialized,
      signal,
    });
    if (result.aborted) return undefined;
    // The `await` has to stay inside the `try`: `findDoubtfulFiles` still reads the copy, which
    // `finally` removes.
    return { ...result, snapshot, doubtful: await findDoubtfulFiles(run, materialized, result.idle.targets) };
  } finally {
    // The error is caught here because a rejection inside `finally` would replace the batch that
    // is being returned.
    await materialized.cleanup().catch((error) => console.error('[Autopilot] gate copy not removed', error));
  }
}

function record({ autopilot, run }: Pass, { batchId, records, snapshot }: Batch): void {
  const state = run.advancedState;
  state.latestBatchId = batchId;
  state.lastGateRunAt = new Date().toISOString();
  // The oldest records fall out first: 58 old and 5 new ones make 63, of which the last 60 stay.
  state.gateHistory = [...state.gateHistory, ...records].slice(-MAX_GATE_HISTORY);
  for (const { gateLabel, isolationMode, passed, exitCode, durationMs, outputExcerpt } of records) {
    // `??` keeps an exit code of 0. A missing code is written as a timeout.
    logForTeam(autopilot, run, {
      kind: 'gate_run',
      questionFromAgent: `Gate ${gateLabel} (${isolationMode})`,
      promptSent: `${passed ? 'PASS' : 'FAIL'} exit=${exitCode ?? 'timeout'} (${durationMs}ms) snap=${shortFingerprint(snapshot)}`,
      reason: outputExcerpt.slice(0, 180) || undefined,
      reviewer: 'gate-runner',
      latencyMs: durationMs,
    });
  }
}

/** A sandbox that cannot be used is never left out silently. */
function sandboxQuestion(
  { batchId, snapshot }: Batch,
  { reason, strictBlocked }: { reason: string; strictBlocked: boolean },
): GoalDecisionFacts {
  const facts = { batchId, snapshotFingerprint: snapshot.fingerprint, sandboxFailureDetail: reason };
  // Under the strict setting, running without a sandbox is not offered as a way out; otherwise the
  // user may authorize it below.
  if (strictBlocked) {
    const suggestedActions = ['Fix OS sandbox environment and re-run gates', 'Stop Goal'];
    return { kind: 'gate_failure', ...facts, summary: reason, suggestedActions };
  }
  return {
    kind: 'isolation_reconfirm',
    ...facts,
    summary: `${reason} Authorize unsandboxed HOST-CHECKED execution or stop the Goal.`,
    suggestedActions: ['Authorize HOST-CHECKED execution & run gates', 'Stop Goal'],
  };
}
