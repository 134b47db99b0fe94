/*
 * Carries out what the user has chosen on a decision card. resolveGoalDecision checks the card
 * against the run and hands both to the handler that ACTIONS holds for the action; the handler
 * returns a refusal, or undefined on success. goOn closes the card and sets the run idle, and
 * verifyAgain also starts the completion flow. A card can be closed while a handler awaits
 * something, so its status is looked at again before the run is changed.
 */
import type {
  GoalDecision,
  GoalDecisionAction,
  GoalDecisionResolveRequest,
} from '../../../shared/autopilot/decisions';
import type { GoalRunAnswer, Refused } from '../../../shared/autopilot/goalRuns';
import { errorText } from '../../../shared/errorText';
import { say } from '../../../shared/language';
import { str, truncateText } from '../../models/answers/text';
import { dispatchDirectInstructionToParticipant } from '../chat/directInstruction';
import { resumeGoalRunFromContinue } from '../runs/continueRun';
import { type Autopilot, refused } from '../state/autopilot';
import { copyOfRun } from '../state/registry';
import { stale } from '../userAnswers/refusals';
import {
  type AdvancedRun,
  enterPhase,
  isRunningAdvanced,
  renewBudgets,
  shortFingerprint,
} from './advancedRun';
import { takeLiveSnapshot } from './delivery';
import { closeGoalDecision } from './goalDecisions';
import { runAdvancedCompletionFlow } from './verification/completionFlow';
import { advancedRepairParticipant } from './verification/failedBatch';
import {
  deferAdvancedAcceptanceIfBusy,
  handleAdvancedSnapshotDrift,
  verifyAgainSoon,
} from './verification/pass';

/**
 * Functions, so that the text is looked up when a refusal is given, not when the module loads.
 */
const alreadyClosed = () => say('This Goal decision was already resolved or expired.');
const runOver = () => say('The Goal Run is no longer active.');

interface Answer {
  autopilot: Autopilot;
  run: AdvancedRun;
  /**
   * The same object that pendingGoalDecisions holds, so after an await its status shows whether it
   * was closed meanwhile.
   */
  decision: GoalDecision;
  note: string;
}

/** Nothing when the action has taken effect. */
type Outcome = Refused | undefined;

/** How a note that the user has typed on a card stands in the run's log. */
const NOTES = {
  steer: {
    commandKind: 'follow_up',
    questionFromAgent: 'User steered agent from Goal decision card',
    reason: 'User steered agent from Goal decision card',
  },
  request_changes: {
    commandKind: 'follow_up',
    questionFromAgent: 'User requested changes from Goal decision card',
    reason: 'User requested changes before accepting completion',
  },
  continue: {
    commandKind: 'checkpoint_continue',
    questionFromAgent: 'User continued checkpoint with instruction',
    reason: 'User approved checkpoint with steering note',
  },
} as const;

const TIERS = { sandbox_verified: 'VERIFIED', host_checked: 'HOST-CHECKED (UNSANDBOXED)' };

/**
 * The Record type makes the compiler demand a handler for every action.
 */
const ACTIONS: Record<GoalDecisionAction, (answer: Answer) => Outcome | Promise<Outcome>> = {
  stop_goal: stopGoal,
  steer: (answer) => steer(answer, 'steer'),
  request_changes: (answer) => steer(answer, 'request_changes'),
  continue: continueFromCheckpoint,
  reapprove_verification: reapproveVerification,
  authorize_host_isolation: authorizeHost,
  confirm_scope: (answer) => {
    // While this flag is set, acceptCompletion expires the card instead of completing the run.
    answer.run.advancedState.scopeReconfirmRequired = false;
    return verifyAgain(answer, 'User confirmed existing gates cover updated Goal.');
  },
  retry_gates: (answer) => {
    // Otherwise the repairs and drifts from before this answer would still count in the new pass.
    renewBudgets(answer.run);
    return verifyAgain(answer, 'User requested re-running deterministic gates.');
  },
  accept_complete: acceptCompletion,
};

/** Nothing is done on the strength of a card that the run has left behind. */
export async function resolveGoalDecision(
  autopilot: Autopilot,
  { decisionId, action, note }: GoalDecisionResolveRequest,
): Promise<GoalRunAnswer> {
  const decision = autopilot.pendingGoalDecisions.get(decisionId);
  if (!decision) return stale(alreadyClosed());
  // Handlers await terminals and snapshots, so a second click can arrive while the first is still
  // at work. It is turned away without touching the card.
  if (autopilot.answersUnderWay.has(decisionId))
    return stale(say('This Goal decision is already being processed.'));
  const run = autopilot.runs.find(decision.goalRunId);
  if (!isRunningAdvanced(run)) return expire({ autopilot, decision }, runOver());
  // reconfirmScope raises the version first and closes the old card only after waiting for the
  // gates to abort. In between, a card of version 2 can face a plan of version 3; answering it
  // only expires it.
  if (run.advancedPlan.planVersion !== decision.planVersion) {
    return expire({ autopilot, decision }, say('Goal plan version changed before your confirmation.'));
  }
  // A plain lookup would also find inherited names such as "toString". The card stays pending
  // after this refusal.
  if (!Object.hasOwn(ACTIONS, action)) return refused(`Unsupported Goal decision action: ${action}`);

  autopilot.answersUnderWay.add(decisionId);
  try {
    const refusal = await ACTIONS[action]({ autopilot, run, decision, note: str(note, Infinity) });
    return refusal ?? { ok: true, goalRun: copyOfRun(run) };
  } catch (error) {
    return refused(errorText(error));
  } finally {
    // Runs after a refusal or an error too, so a card that is still pending can be answered again.
    autopilot.answersUnderWay.delete(decisionId);
  }
}

async function stopGoal({ autopilot, run, decision, note }: Answer): Promise<undefined> {
  // Closed first, so that the card records the user's answer; a later expiry for the run finds
  // nothing pending.
  closeGoalDecision(autopilot, decision, 'resolved_by_user', 'User stopped Goal Run.');
  await autopilot.flows.finalizeGoalRun(run, 'stopped', note || 'Stopped by user from Goal decision card.');
}

async function steer(answer: Answer, action: keyof typeof NOTES): Promise<Outcome> {
  // Budgets and the turn count are touched only once the note has been delivered.
  const refusal = await typeNote(answer, action);
  if (refusal) return refusal;
  renewBudgets(answer.run);
  answer.run.advancedState.turnsSinceCheckpoint = 0;
  return goOn(answer, `User steered agent: ${truncateText(answer.note, 140)}`);
}

async function continueFromCheckpoint(answer: Answer): Promise<Outcome> {
  const { autopilot, run, note } = answer;
  // The note is optional here, unlike in steer; without one, nothing is typed.
  const refusal = note && (await typeNote(answer, 'continue'));
  if (refusal) return refusal;
  run.advancedState.turnsSinceCheckpoint = 0;
  // The agent already has the note as its instruction, so the general prompt to continue below is
  // left out.
  if (note) return goOn(answer, `User continued from checkpoint: ${truncateText(note, 120)}`);
  goOn(answer, 'User continued from checkpoint.');
  if (advancedRepairParticipant(autopilot, run)) {
    resumeGoalRunFromContinue(
      autopilot,
      run,
      'User approved checkpoint; continue toward remaining doneWhen criteria.',
    );
  }
  return undefined;
}

/**
 * Types the note into the terminal of the participant that advancedRepairParticipant picks. It
 * does not close the card: on success the caller does that through goOn, and after a failed
 * delivery the card stays open for another try.
 */
async function typeNote(
  { autopilot, run, decision, note }: Answer,
  action: keyof typeof NOTES,
): Promise<Outcome> {
  const target = advancedRepairParticipant(autopilot, run);
  if (!target) return refused(say('Participating terminal is closed; stop the goal or start a new session.'));
  if (!note) return refused(say('Enter a steering instruction or change request first.'));
  const sent = await dispatchDirectInstructionToParticipant(autopilot, run, target.sessionId, {
    text: note,
    source: 'user',
    reviewer: 'user',
    supersedeAutopilot: true,
    ...NOTES[action],
  });
  const kind = action === 'continue' ? 'checkpoint' : 'steering';
  if (!sent.ok) return refused(sent.error || `Could not deliver ${kind} instruction to the terminal.`);
  // The card may have been superseded while the note was being delivered; the caller must then not
  // move the run on.
  return decision.status === 'pending' ? undefined : stale(alreadyClosed());
}

function authorizeHost(answer: Answer): Outcome {
  // Read at the time of the answer, so the setting counts even if it was turned on after the card
  // appeared.
  if (answer.autopilot.services.getConfig().requireOsSandbox) {
    return refused(
      say('Strict OS sandbox setting (autopilot_require_os_sandbox) is enabled; host execution is blocked.'),
    );
  }
  const plan = answer.run.advancedPlan;
  plan.effectiveIsolationMode = 'host_env_only';
  plan.hostIsolationAcknowledged = true;
  // Cards made for the earlier isolation mode no longer match: one of version 1 fails the check
  // against version 2. This card is closed straight afterwards by verifyAgain.
  plan.planVersion += 1;
  return verifyAgain(answer, 'User authorized HOST-CHECKED execution (no OS sandbox).');
}

/** The approval is for the files that the card has named, not for what they have become since. */
async function reapproveVerification(answer: Answer): Promise<Outcome> {
  const { autopilot, run, decision } = answer;
  const { candidateVerificationHashes, snapshotFingerprint } = decision;
  if (!candidateVerificationHashes || !snapshotFingerprint)
    return stale(say('Missing candidate verification hashes.'));
  // The snapshot must treat dependencies as the card's did, or the fingerprints could differ
  // without any change to the files. A card that says nothing counts as not frozen.
  const live = await takeLiveSnapshot(run, decision.snapshotDependenciesFrozen === true);
  // The scope is not checked, because this answer leads to another verification and does not
  // itself complete the run.
  const outdated = recheckDecisionStillCurrent(answer, { withScope: false });
  if (outdated) return outdated;
  if (![live.fingerprint, live.sourceFingerprint].includes(snapshotFingerprint)) {
    // Closing alone would leave the run in its waiting phase, so it is set to idle before the new
    // verification is asked for.
    closeGoalDecision(autopilot, decision, 'expired', 'Worktree changed before verification re-approval.');
    enterPhase(autopilot, run, 'idle');
    verifyAgainSoon(autopilot, run);
    return stale(say('Worktree changed before verification re-approval. Re-running verification.'));
  }
  // Copied, so that the plan and the closed card do not share one object.
  run.advancedPlan.verificationLogicHashes = { ...candidateVerificationHashes };
  return verifyAgain(answer, 'User re-approved modified verification logic.');
}

/**
 * Completes the run only if the worktree still has the fingerprint that the card names. The card
 * is checked before the snapshot, to spare that work for an outdated one, and again after it,
 * since the run can change while the files are read.
 */
async function acceptCompletion(answer: Answer): Promise<Outcome> {
  const { autopilot, run, decision } = answer;
  const verified = run.advancedState.lastVerifiedSnapshot;
  // The card of a failed batch has a fingerprint too.
  if (!verified || decision.kind !== 'human_acceptance')
    return stale(say('Missing verified snapshot for acceptance.'));
  const outdatedBefore = recheckDecisionStillCurrent(answer, { withScope: true });
  if (outdatedBefore) return outdatedBefore;
  const live = await takeLiveSnapshot(run, verified.dependenciesFrozen);
  const outdated = recheckDecisionStillCurrent(answer, { withScope: true });
  if (outdated) return outdated;
  // An agent at work could change the files right after the snapshot, so acceptance has to wait
  // for the team.
  if (deferAdvancedAcceptanceIfBusy(autopilot, run)) {
    return stale(say('A participant resumed work. Verification will run again when the team settles.'));
  }
  if (live.fingerprint !== decision.snapshotFingerprint) {
    closeGoalDecision(autopilot, decision, 'expired', 'Snapshot drifted before human acceptance.');
    handleAdvancedSnapshotDrift(autopilot, run, 'commit_time', decision.gateResults ?? []);
    return stale(say('Worktree content changed after gates passed. Re-verification required.'));
  }

  const snapshot = `snapshot ${shortFingerprint(live)}`;
  // Only criteria left to a human are settled by this answer; the others keep their status and
  // evidence.
  for (const criterion of run.advancedPlan.doneWhen.filter(({ status }) => status === 'needs_human')) {
    criterion.status = 'verified';
    criterion.evidence = `Accepted by user on ${snapshot}`;
  }
  closeGoalDecision(autopilot, decision, 'resolved_by_user', 'Accepted by user.');
  run.advancedState.consecutiveSnapshotInvalidations = 0;
  const { completionTier } = run.advancedState;
  // With "sandbox_verified" the summary starts "Completed (VERIFIED) with human acceptance";
  // without a tier the brackets are left out.
  const tier = completionTier ? ` (${TIERS[completionTier]})` : '';
  await autopilot.flows.finalizeGoalRun(
    run,
    'completed',
    `Completed${tier} with human acceptance on ${snapshot}.`,
  );
  return undefined;
}

/**
 * Returns a refusal when the card no longer fits its run. A closed card is reported first and not
 * closed again, which would overwrite how it ended; in the other cases the card is expired here.
 */
function recheckDecisionStillCurrent(answer: Answer, { withScope }: { withScope: boolean }): Outcome {
  const { run, decision } = answer;
  const { scopeReconfirmRequired, latestBatchId } = run.advancedState;
  if (decision.status !== 'pending') {
    return stale(say('This Goal decision was superseded or expired while verifying the worktree.'));
  }
  if (run.status !== 'running') return expire(answer, runOver());
  if (run.advancedPlan.planVersion !== decision.planVersion) {
    return expire(answer, say('Goal plan version changed before your confirmation could be committed.'));
  }
  if (withScope && scopeReconfirmRequired) {
    return expire(answer, say('Goal scope changed and requires re-confirmation before completion.'));
  }
  // Compared only when both ids are known, so a card without a batch passes.
  if (decision.batchId && latestBatchId && decision.batchId !== latestBatchId) {
    return expire(answer, say('A newer verification batch superseded this Goal decision.'));
  }
  return undefined;
}

function goOn({ autopilot, run, decision }: Answer, summary: string): undefined {
  closeGoalDecision(autopilot, decision, 'resolved_by_user', summary);
  enterPhase(autopilot, run, 'idle');
  autopilot.runs.emitGoalRunsChanged(run);
}

function verifyAgain(answer: Answer, summary: string): undefined {
  goOn(answer, summary);
  // Not awaited: the user gets an answer while the gates are still running.
  void runAdvancedCompletionFlow(answer.autopilot, answer.run);
}

/**
 * Leaves the run's phase as it is; only the card is closed.
 */
function expire({ autopilot, decision }: Pick<Answer, 'autopilot' | 'decision'>, error: string): Refused {
  closeGoalDecision(autopilot, decision, 'expired');
  return stale(error);
}
