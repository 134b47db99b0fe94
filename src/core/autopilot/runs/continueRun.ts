import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { GoalParticipant, GoalRun, GoalRunAnswer } from '../../../shared/autopilot/goalRuns';
import { say } from '../../../shared/language';
import { invalidateUnconfirmedGoalInstructions } from '../context/sharedContext';
import { cancellationSignature } from '../screen/cancellation';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import { type Autopilot, hasEnded, refused, type Terminal } from '../state/autopilot';
import { autoResolveDecisionsForSession, hasPendingDecisionForSession } from '../state/decisions';
import { copyOfRun } from '../state/registry';
import { reviewDue } from './worktreePeers';

/** The user wants it to go on: budgets begin anew, and what has got stuck or was cancelled is given up. */
export function continueGoalRun(
  autopilot: Autopilot,
  goalRunId: string,
  reason = 'User requested Autopilot to continue the Goal Run.',
): GoalRunAnswer {
  const run = autopilot.runs.find(goalRunId);
  if (!run) return refused(say('Autopilot Goal Run not found.'));
  if (run.status !== 'running') return refused(say('Only an active running Goal can be continued.'));
  for (const participant of run.participants) {
    const session = autopilot.liveSessions.get(participant.sessionId);
    if (session && participant.state !== 'exited') free(autopilot, run, participant, session);
  }
  autopilot.runs.completionRetry(run).reset();
  autopilot.dispatchGoalFsm({ type: 'ChatProposalConfirmed', runId: run.id, kind: 'resume_goal' });
  autopilot.changed.sharedContexts();
  const isAnyLive = resumeGoalRunFromContinue(autopilot, run, reason);
  autopilot.runs.emitGoalRunsChanged(run);
  if (!isAnyLive) return refused(say('No live agents are available to continue this Goal Run.'));
  const held = findHeld(autopilot, run);
  return held ? refused(draftInTheWay(held.title)) : { ok: true, goalRun: copyOfRun(run) };
}

/** Nothing is typed over a text of the user's. Once they have sent or cleared it, the agent is steered again. */
export function findHeld({ liveSessions }: Autopilot, run: GoalRun): GoalParticipant | undefined {
  return run.participants.find(({ sessionId }) => {
    const session = liveSessions.get(sessionId);
    return session && !hasEnded(session) && session.status() !== 'running' && session.hasActiveDraft();
  });
}

export function draftInTheWay(title: string): string {
  return say('{title} currently has an active user draft or pending input. Clear it first and retry.', {
    title,
  });
}

function free(autopilot: Autopilot, run: GoalRun, participant: GoalParticipant, session: Terminal): void {
  const sessionId = session.id;
  const s = autopilot.state(sessionId);
  s.renewBudgets(session);
  s.ignoreCancellationScreenSig = cancellationSignature(
    session.readRows(QUESTION_MAX_ROWS),
    s.workingCommand,
  );
  const context = autopilot.sharedContexts.get(sessionId);
  if (context) context.cancelled = false;
  if (session.status() === 'running') return;
  invalidateUnconfirmedGoalInstructions(autopilot, sessionId, { includeManual: true });
  if (s.busy) return;
  session.clearPendingSubmit();
  autoResolveDecisionsForSession(
    autopilot,
    sessionId,
    'resolved_in_terminal',
    'User requested Autopilot to continue',
    (decision) => asksSomething(autopilot, session, decision),
  );
  const phaseOf = () => autopilot.fsmParticipant(sessionId)?.phase;
  const phase = phaseOf();
  const isAnswered = phase?.kind === 'waiting_user' && !hasPendingDecisionForSession(autopilot, sessionId);
  // Idle at once, it would be reviewed with the budget that is used up.
  if (isAnswered) {
    const { decisionId } = phase;
    autopilot.dispatchGoalFsm({ type: 'UserDecisionResolved', sessionId, decisionId, action: 'reply' });
  }
  const isRefused = isAnswered && phaseOf()?.kind === 'waiting_user';
  if (phase?.kind === 'working' || isRefused)
    autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId, restarted: true });
  if (phase?.kind === 'working' || participant.state === 'working')
    autopilot.runs.setParticipantState(run, sessionId, 'idle');
}

/**
 * Other cards only say that the Autopilot has stopped by itself, or that the agent's turn has ended in an error or without
 * its login.
 */
function asksSomething(
  autopilot: Autopilot,
  session: Terminal,
  { id, kind, triggerSource }: UserDecision,
): boolean {
  if (autopilot.answersUnderWay.has(id)) return true;
  if (autopilot.state(session.id).mayHaveLogin) return false;
  const isStop = triggerSource === 'circuit_breaker' || session.hasFailed();
  return kind === 'permission' || !isStop;
}

/** Has every agent that rests looked at again, with the reason as a hint. False when no agent is left. */
export function resumeGoalRunFromContinue(autopilot: Autopilot, run: GoalRun, reason: string): boolean {
  if (run.status !== 'running') return false;
  autopilot.runs.goalContinueHints.set(run.id, reason);
  autopilot.bumpProjectSteeringRev(run);
  let isAnyLive = false;
  for (const participant of run.participants) {
    const { sessionId } = participant;
    const session = autopilot.liveSessions.get(sessionId);
    if (participant.state === 'exited' || !session || hasEnded(session)) continue;
    isAnyLive = true;
    autopilot.state(sessionId).forgetReviews();
    if (session.status() === 'running' || participant.state === 'working') continue;
    // Who waits for a card goes on showing that.
    if (hasPendingDecisionForSession(autopilot, sessionId)) continue;
    autopilot.runs.setParticipantState(run, sessionId, 'idle');
    void reviewDue(autopilot, session)?.();
  }
  return isAnyLive;
}
