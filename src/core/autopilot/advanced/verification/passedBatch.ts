/*
 * Decides what a passed batch is worth. It first compares the worktree with the snapshot that the
 * gates ran on, then judges each criterion and gathers reasons for doubt into a `Proof`. Depending
 * on that, the user is asked to accept, or the run is completed after one more comparison. A
 * changed worktree leads to the drift handling in place of either. Until `applyVerifiedBatchState`
 * the plan's criteria stay untouched, so a pass that gives up before it leaves no verdict on them.
 */
import type { CompletionTier } from '../../../../shared/autopilot/gates';
import type { DoneWhenCriterion } from '../../../../shared/autopilot/plans';
import { say } from '../../../../shared/language';
import { requiredGateIds } from '../../../planner/plan/invariants';
import { summarizeProjectChecks } from '../../../planner/plan/scan';
import { type AdvancedRun, criteriaOf, enterPhase, shortFingerprint } from '../advancedRun';
import { describeProgress, findLeftBranches, takeLiveSnapshot } from '../delivery';
import { type Batch, handleAdvancedSnapshotDrift, type Pass } from './pass';

const HOST_NOTICE = ' [HOST-CHECKED · UNSANDBOXED: explicit human acceptance required]';

/** A batch that has passed, with what follows from it. It is written into the run only at the very end. */
type Proof = Batch & {
  doneWhen: DoneWhenCriterion[];
  projectChecks: string | undefined;
  /** Why the gates have not seen the goal's work. */
  unseen: string | undefined;
};

/** The run completes by itself only when a sandbox has proven every criterion on what the worktree holds now. */
export async function handlePassedBatch(pass: Pass, batch: Batch): Promise<void> {
  const { autopilot, run } = pass;
  // Taken with the same `dependenciesFrozen` value as the batch's snapshot, so that the two
  // fingerprints can be compared.
  const live = await takeLiveSnapshot(run, batch.snapshot.dependenciesFrozen, pass.signal);
  const isUnchanged = live.fingerprint === batch.snapshot.fingerprint;
  // These are the same objects that `record` put into the gate history, so the history shows the
  // outcome of this comparison too.
  for (const record of batch.records) {
    record.deliverySnapshotAfter = live;
    record.snapshotValid = isUnchanged;
  }
  // Has to come before the drift check. A worktree that changed because an agent is working again
  // should not count towards the limit on drifts.
  if (pass.mustGiveUp()) return;
  if (!isUnchanged) return handleAdvancedSnapshotDrift(autopilot, run, 'post_pass', batch.records);

  const doneWhen = judgeCriteria(run.advancedPlan.doneWhen, batch);
  const proof = {
    ...batch,
    doneWhen,
    projectChecks: await summarizeProjectChecks(run.advancedPlan.deliveryWorktreeRoot),
    unseen: await findUnseenWork(run, batch),
  };
  // Unseen work alone does not lead to a question. It withholds the sandbox tier and changes the
  // closing words in `complete`.
  const needsHuman =
    batch.completionTier === 'host_checked' || doneWhen.some(({ status }) => status === 'needs_human');
  await (needsHuman ? askForAcceptance(pass, proof) : complete(pass, proof));
}

async function findUnseenWork(run: AdvancedRun, { snapshot }: Batch): Promise<string | undefined> {
  // All else may have changed: installed packages, what Git ignores, a deployed program, another worktree.
  if (run.advancedState.initialSnapshot?.sourceFingerprint === snapshot.sourceFingerprint)
    return 'Nothing in the sources that the gates check has changed since the goal began.';
  const branches = await findLeftBranches(run);
  if (branches.length === 0) return undefined;
  return `The gates have not seen what was committed on ${branches.join(', ')}, or not all of it.`;
}

/** Gates that stand for several criteria at once cannot tell whether each of them is met. */
function judgeCriteria(criteria: DoneWhenCriterion[], proof: Batch): DoneWhenCriterion[] {
  // Sorting makes the order of gates irrelevant: `b, a` and `a, b` both become `a,b`. It sorts a
  // duplicate because `sort` would otherwise reorder the plan's own list.
  const bindingOf = ({ verification, gateIds = [] }: DoneWhenCriterion) =>
    verification === 'deterministic' ? [...gateIds].sort().join(',') : undefined;
  const batch = `batch ${proof.batchId} (${shortFingerprint(proof.snapshot)})`;
  const doubts = doubtsOf(proof).map(({ evidence }) => evidence);
  return criteria.map((criterion) => {
    const binding = bindingOf(criterion);
    // Compared with `undefined` and not by truthiness, since a deterministic criterion without
    // gates has the empty string as its binding.
    if (binding === undefined) return { ...criterion, status: 'needs_human' };
    // The criterion counts itself, so 1 means that no other has the same set of gates. Two
    // criteria bound to `a` give 2, and both go to the user; `a` and `a,b` are different bindings.
    const count = criteria.filter((other) => bindingOf(other) === binding).length;
    // Tested before the count, because a doubt about the batch also touches a criterion that has
    // its gates to itself.
    if (doubts.length > 0)
      return { ...criterion, status: 'needs_human', evidence: `Passed ${batch} ${doubts.join(', ')}` };
    if (count === 1) return { ...criterion, status: 'verified', evidence: `Passed ${batch}` };
    const evidence = `Shared gate(s) passed in ${batch}; confirm all ${count} criteria bound to [${binding}] are covered in diff`;
    return { ...criterion, status: 'needs_human', evidence };
  });
}

async function askForAcceptance(pass: Pass, proof: Proof): Promise<void> {
  const { autopilot, run, signal } = pass;
  const { batchId, snapshot, records: gateResults, doneWhen } = proof;
  const { brief, diffStat } = await describeProgress(autopilot, run, { gateResults, doneWhen }, signal);
  if (pass.mustGiveUp()) return;
  // Must come before the question, which takes its criteria from the run and should show the new
  // verdicts. The check above keeps an overtaken pass from writing them.
  applyVerifiedBatchState(run, proof);
  const isHostChecked = proof.completionTier === 'host_checked';
  const doubts = doubtsOf(proof).map(({ text }) => text);
  // The summary begins with the doubts and the unseen work, so the user reads them before the
  // brief. Missing parts are filtered out.
  pass.ask({
    kind: 'human_acceptance',
    batchId,
    snapshotFingerprint: snapshot.fingerprint,
    snapshotDependenciesFrozen: snapshot.dependenciesFrozen,
    completionTier: provenTier(proof),
    summary: [...doubts, proof.unseen, isHostChecked ? brief + HOST_NOTICE : brief].filter(Boolean).join(' '),
    diffStat,
    gateResults,
    doneWhen: criteriaOf(run),
    suggestedActions: ['Accept & Complete', 'Request Changes', 'Stop Goal'],
  });
}

/** Nothing calls a run verified whose gates may have checked something else, or nothing. */
function provenTier(proof: Proof): CompletionTier | undefined {
  const { completionTier, unseen } = proof;
  // Withholding applies to the sandbox tier alone. A host-checked batch keeps its tier, and the
  // user has to accept it anyway.
  if (completionTier !== 'sandbox_verified') return completionTier;
  return unseen || doubtsOf(proof).length > 0 ? undefined : completionTier;
}

function doubtsOf({ doubtful, idle }: Batch): { evidence: string; text: string }[] {
  // Repeated names are dropped, so `x, x, y` reads `x, y`. An empty list becomes an empty string,
  // which makes its entry below falsy.
  const [paths, targets, untested, sourceless] = [doubtful, idle.targets, idle.untested, idle.sourceless].map(
    (names) => [...new Set(names)].join(', '),
  );
  // An entry is either a doubt or the empty string left by `&&`; the filter at the end keeps the
  // objects. `evidence` is worded to follow "Passed batch …" in a criterion, `text` to stand alone
  // before the user.
  return [
    paths && {
      evidence: `with new ${paths}`,
      text: say(
        'The gates have passed, but new files may have changed what they check: {paths}. Look at these before you accept.',
        { paths },
      ),
    },
    targets && {
      evidence: `though make did nothing for ${targets}`,
      text: say(
        'The gates have passed, but make did nothing for {targets}, so they may have checked nothing. Often a file or folder has that name. Look at this before you accept.',
        { targets },
      ),
    },
    untested && {
      evidence: `though no test ran in ${untested}`,
      text: say(
        'The gates have passed, but no test ran in {gates}: none was found, or all were skipped. Look at this before you accept.',
        { gates: untested },
      ),
    },
    sourceless && {
      evidence: `though tsc had no file to look at in ${sourceless}`,
      text: say(
        'The gates have passed, but tsc had no file to look at in {gates}: tsconfig.json only refers to others, which "tsc -b" checks. Look at this before you accept.',
        { gates: sourceless },
      ),
    },
  ].filter((doubt) => typeof doubt === 'object');
}

async function complete(pass: Pass, proof: Proof): Promise<void> {
  const { autopilot, run } = pass;
  const { snapshot, completionTier, records, unseen } = proof;
  // The worktree is compared a second time because the project checks and the search for left
  // branches took time in which files may have changed.
  const live = await takeLiveSnapshot(run, snapshot.dependenciesFrozen, pass.signal);
  if (pass.mustGiveUp()) return;
  if (live.fingerprint !== snapshot.fingerprint)
    return handleAdvancedSnapshotDrift(autopilot, run, 'commit_time', records);
  applyVerifiedBatchState(run, proof);
  // The count is of drifts in a row, so a batch that held to the end starts it anew.
  run.advancedState.consecutiveSnapshotInvalidations = 0;
  enterPhase(autopilot, run, 'idle');
  // The end of a run waits for its pass, which would wait for itself.
  pass.release();
  const passed = `all ${requiredGateIds(run.advancedPlan.gates).length} required gate(s) passed on snapshot ${shortFingerprint(snapshot)}.`;
  // With unseen work the reason says "Completed" and not "Verified", in line with `provenTier`.
  await autopilot.flows.finalizeGoalRun(
    run,
    'completed',
    unseen ? `Completed: ${passed} ${unseen}` : `Verified (${completionTier}): ${passed}`,
  );
}

function applyVerifiedBatchState({ advancedPlan, advancedState }: AdvancedRun, proof: Proof): void {
  advancedState.unmetGateIds = [];
  advancedState.lastVerifiedSnapshot = proof.snapshot;
  advancedState.completionTier = provenTier(proof);
  // Without a new summary the note of an earlier batch stays.
  if (proof.projectChecks) advancedState.supplementaryCheckNote = `Supplementary ${proof.projectChecks}`;
  advancedPlan.doneWhen = proof.doneWhen;
}
