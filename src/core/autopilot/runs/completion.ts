/*
 * Judges whether a goal run as a whole is over, and ends or resumes it accordingly.
 * maybeCheckGoalCompletion does nothing until every participant has settled, then hands runs with
 * an advanced plan to their own flow and lets checkCompletion ask the model about the others. A
 * verdict counts only if the situation is the same before and after the model's answer; it then
 * leads to finalizeGoalRun or, through goOn, to another round. goalCompletionInFlight keeps a run
 * to one such check at a time, and completionRetry spaces out failed ones.
 */
import type { GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { readJsonAnswer } from '../../models/answers/jsonAnswer';
import { str } from '../../models/answers/text';
import type { ReviewerReply } from '../../terminals/autopilot/autopilotServices';
import { activeClarificationForTarget } from '../context/clarifications';
import type { GoalEvents } from '../machine/events';
import { MAX_CONTINUES_WITHOUT_PROGRESS } from '../machine/limits';
import type { Autopilot } from '../state/autopilot';
import { hasPendingDecisionForSession } from '../state/decisions';
import { recordGoalReviewerMetric } from '../state/registry';
import { resumeGoalRunFromContinue } from './continueRun';
import { ALL_EXITED, finalizeGoalRun } from './finalize';

const MAX_REASON_CHARS = 240;

/**
 * The three status words must match those that checkCompletion accepts and the keys of
 * USUAL_REASONS; any other word is treated as malformed.
 */
const COMPLETION_PROMPT = [
  'All participating coding agents in a Kest Autopilot Project Goal Run have settled with no further per-agent work.',
  'Evaluate whether the overall project Goal is complete, blocked on an external/human dependency, or still incomplete.',
  'Reply with ONE JSON object and nothing else:',
  '{"status":"completed"|"blocked"|"continue","reason":"<at most 25 words>"}',
].join('\n');

const NO_VERDICT = 'the model has answered, but not whether the goal is reached';
const USUAL_REASONS = {
  completed: 'All participating coding agents settled and completed assigned work.',
  blocked: 'Goal blocked on unresolved dependency.',
  continue: 'Goal completion check indicated remaining work.',
};

/** Nobody works, waits or is about to be asked anything. */
export function goalParticipantsSettled(autopilot: Autopilot, run: GoalRun): boolean {
  return run.status === 'running' && run.participants.every((one) => isSettled(autopilot, one));
}

function isSettled(autopilot: Autopilot, { sessionId, state }: GoalParticipant): boolean {
  // Asked before the state is looked at, so even an exited agent keeps the run open while a
  // decision or clarification is pending for it.
  if (
    hasPendingDecisionForSession(autopilot, sessionId) ||
    activeClarificationForTarget(autopilot, sessionId)
  )
    return false;
  if (state === 'exited') return true;
  if (state !== 'settled' || autopilot.sharedContexts.get(sessionId)?.cancelled) return false;
  const session = autopilot.liveSessions.get(sessionId);
  if (!session) return true;
  const s = autopilot.state(sessionId);
  const isActive = ['running', 'waiting_permission', 'needs_attention'].includes(session.status());
  const isSteered = s.busy || s.steeringQueued || s.sawWork || s.timer !== undefined;
  return !isActive && !isSteered && !session.hasPendingSubmit() && !session.hasActiveDraft();
}

/** When all have settled, the goal as a whole is judged: by a model, or by the gates of its plan. */
export function maybeCheckGoalCompletion(autopilot: Autopilot, run: GoalRun): void {
  const { goalCompletionInFlight, checkpointInFlight } = autopilot;
  if (goalCompletionInFlight.has(run.id) || checkpointInFlight.has(run.id) || autopilot.runs.ending.has(run))
    return;
  if (!goalParticipantsSettled(autopilot, run)) return;
  // With no participants this is true, as is the settled check, so a run without an advanced plan
  // would end as blocked.
  const allExited = run.participants.every(({ state }) => state === 'exited');
  if (run.advancedPlan && run.advancedState) {
    if (run.advancedState.phase !== 'idle') return;
    // Agents that have all exited still get their work judged by the plan's flow; only when there
    // is no sign of work is the run blocked outright.
    if (allExited && !hasProducedWork(autopilot, run)) {
      void finalizeGoalRun(
        autopilot,
        run,
        'blocked',
        'Participating coding agent exited before producing work.',
      );
    } else {
      void autopilot.flows.advanced.runCompletionFlow(run);
    }
  } else if (allExited) {
    void finalizeGoalRun(autopilot, run, 'blocked', ALL_EXITED);
  } else if (autopilot.runs.completionRetry(run).remainingMs() === 0) {
    // Set before anything asynchronous starts, so that a second call meets the guard at the top.
    // checkCompletion awaits finalizeGoalRun, so the mark stays until the run has been ended, and
    // the finally removes it after a failure too.
    goalCompletionInFlight.add(run.id);
    Promise.resolve()
      .then(() => checkCompletion(autopilot, run))
      .catch((error: unknown) => console.error('[Autopilot] The completion check failed:', error))
      .finally(() => goalCompletionInFlight.delete(run.id));
  }
}

function hasProducedWork(autopilot: Autopilot, run: GoalRun): boolean {
  const members = autopilot.fsmQueue.getState().runs.get(run.id)?.participants.values() ?? [];
  // One sign is enough. The last one also finds work that no command accounts for: a member that
  // began at workSeq 5 and now stands at 7 has worked.
  return (
    run.commands.length > 0 ||
    run.participants.some(({ dispatchCount }) => dispatchCount > 0) ||
    [...members].some(({ workSeq, initialWorkSeq }) => workSeq > initialWorkSeq)
  );
}

async function checkCompletion(autopilot: Autopilot, run: GoalRun): Promise<void> {
  // Asked again because this runs a microtask later than the check in maybeCheckGoalCompletion.
  if (!goalParticipantsSettled(autopilot, run)) return;
  const before = situationOf(autopilot, run);
  const reply = await autopilot.services.complete({
    tier: autopilot.services.getConfig().tier,
    systemPrompt: COMPLETION_PROMPT,
    wantsJson: true,
    userText: describe(run),
    maxTokens: 160,
    timeoutMs: 20_000,
    whenSlow: 'wait',
  });
  const { ok, text } = reply;
  recordGoalReviewerMetric(run, reply.latencyMs);
  // A stale verdict is dropped without being noted as a failure, so it adds no back-off and the
  // next check need not wait for one.
  if (!goalParticipantsSettled(autopilot, run) || situationOf(autopilot, run) !== before) {
    const why = 'participant or project state changed during review';
    console.log(`[Autopilot] discarded stale goal completion verdict for ${run.tag}: ${why}`);
    return;
  }
  // A failed call, an empty text and an unreadable answer all end up as an empty object, whose
  // missing status takes the malformed path below.
  const { status, reason: given } = (ok && text && readJsonAnswer(text)) || {};
  if (status !== 'completed' && status !== 'blocked' && status !== 'continue') {
    autopilot.runs.completionRetry(run).noteFailure();
    report(autopilot, run, 'malformed');
    logFailure(autopilot, run, reply);
    const facts = `ok=${ok} status=${str(status, MAX_REASON_CHARS)}`;
    console.log(
      `[Autopilot] goal completion check did not return a terminal verdict for ${run.tag}: ${facts}`,
    );
    return;
  }
  autopilot.runs.completionRetry(run).reset();
  autopilot.runs.setReviewerFailure(run);
  const reason = str(given, MAX_REASON_CHARS) || USUAL_REASONS[status];
  if (status === 'continue') return goOn(autopilot, run, reason);
  report(autopilot, run, status);
  await finalizeGoalRun(autopilot, run, status, reason);
}

/** Once, however often the check is repeated. */
function logFailure(
  autopilot: Autopilot,
  run: GoalRun,
  { error = NO_VERDICT, reviewer }: ReviewerReply,
): void {
  autopilot.runs.setReviewerFailure(run, error);
  // The first live participant stands for the whole run and remembers the error already logged;
  // with none alive, no entry is written. Turn reviews use failedGoalSig too and empty it after a
  // verdict, so the same error can be logged again after one.
  const [session] = run.participants.flatMap(({ sessionId }) => autopilot.liveSessions.get(sessionId) ?? []);
  const s = session && autopilot.state(session.id);
  if (!s || s.failedGoalSig === error) return;
  s.failedGoalSig = error;
  autopilot.entry(session, {
    kind: 'goal',
    outcome: 'reviewed',
    request: 'Goal reviewer unavailable',
    detail: '',
    globalGoal: run.goal,
    reason: `Reviewer failed: ${error}`,
    reviewer,
  });
}

/** All that must not move while the model thinks. */
function situationOf(autopilot: Autopilot, run: GoalRun): string {
  const participants = run.participants.map(({ sessionId, state, dispatchCount }) => {
    const session = autopilot.liveSessions.get(sessionId);
    const inputSeq = autopilot.states.get(sessionId)?.inputSeq ?? 0;
    return [
      state,
      dispatchCount,
      inputSeq,
      session?.inputRevision(),
      session?.workSeq(),
      session?.generation(),
    ];
  });
  // An ended session leaves undefined in its last three places, which JSON writes as null, so an
  // agent that goes away during the check changes the text. The last command's id is enough to
  // notice an added command.
  return JSON.stringify([autopilot.getGoalSteeringRev(run), run.commands.at(-1)?.id, participants]);
}

function describe({ tag, goal, participants, commands }: GoalRun): string {
  const team = participants.map(
    ({ title, agentType, state, dispatchCount, lastSummary }) =>
      `- ${title} (${agentType}, state=${state}, dispatches=${dispatchCount}): ${lastSummary || 'no summary'}`,
  );
  // Only the newest 12 commands go in, each cut to 140 characters, which keeps the prompt small in
  // a long run; of 30 commands the first 18 are left out.
  const actions = commands
    .slice(-12)
    .map(({ kind, sessionTitle, promptSent }) => `- [${kind}] ${sessionTitle}: ${promptSent.slice(0, 140)}`);
  const recent = actions.length > 0 ? [['Recent actions:', ...actions].join('\n')] : [];
  return [`Goal (${tag}): ${goal}`, 'Participants:', team.join('\n'), ...recent].join('\n\n');
}

async function goOn(autopilot: Autopilot, run: GoalRun, reason: string): Promise<void> {
  const known = autopilot.fsmQueue.getState().runs.get(run.id);
  // Compares the commands now with those at the last continuation. With 6 and 6 and a count of 1,
  // this is the second in a row; with 7 and 6 it starts again at 1. Worked out before the report
  // below, which may change these counters.
  const isWithoutProgress = known !== undefined && known.commandCount === known.lastContinueCommandCount;
  const inARow = isWithoutProgress ? known.continueNoProgressCount + 1 : 1;
  report(autopilot, run, 'continue');
  const block = (why: string) => finalizeGoalRun(autopilot, run, 'blocked', why);
  // The limit itself is still allowed; only the continuation after it blocks the run. A resume
  // that returns false blocks it as well.
  if (inARow > MAX_CONTINUES_WITHOUT_PROGRESS) {
    await block(`Goal remains incomplete after repeated continuation checks: ${reason}`);
  } else if (!resumeGoalRunFromContinue(autopilot, run, reason)) {
    await block(`Goal requires continuation (${reason}), but no live agents are available to continue.`);
  }
}

function report(autopilot: Autopilot, run: GoalRun, status: GoalEvents['CompletionVerdict']['status']): void {
  const verdict = { type: 'CompletionVerdict', runId: run.id, status } as const;
  const atGoalRev = autopilot.getGoalSteeringRev(run);
  // A check that fell due at an older revision would make the machine refuse every verdict, and count no continuation.
  const due = autopilot.fsmQueue.getState().runs.get(run.id)?.completionCheck;
  // Spreading due last gives the first event the older revision. If the check fell due at 4 and
  // the goal is now at 6, one event goes out with 4 and a second with 6; when both are equal, only
  // the second is sent.
  if (due && due.atGoalRev !== atGoalRev) autopilot.dispatchGoalFsm({ ...verdict, ...due });
  autopilot.dispatchGoalFsm({ ...verdict, atGoalRev });
}
