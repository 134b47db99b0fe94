/*
 * Ends a goal run and leaves nothing of it open. Each participant is let go first; then the run
 * gets its status, reason and end time, and only after that are its proposals cancelled, the state
 * machine told and the runs waiting for a worktree woken. The report comes last, when the run has
 * already been announced as ended. An abandoned run takes the same way, unless something under way
 * will end it.
 */
import type { GoalEnding, GoalParticipant, GoalRun } from '../../../shared/autopilot/goalRuns';
import { cancelClarificationsForTarget } from '../context/clarifications';
import { invalidateUnconfirmedGoalInstructions } from '../context/sharedContext';
import { generateGoalReport } from '../report/generateGoalReport';
import { type Autopilot, GOAL_STEP_CEILING } from '../state/autopilot';
import { autoResolveDecisionsForSession } from '../state/decisions';
import { extendDuration, flushParticipantTime } from '../state/registry';
import { wakeWaitingWorktreeRuns } from './worktreePeers';

export const ALL_EXITED = 'All participating coding agents exited before completion.';

/** The only way in which a run ends, and it does so once. Resolves when its report is there. */
export async function finalizeGoalRun(
  autopilot: Autopilot,
  run: GoalRun,
  status: GoalEnding,
  reason: string,
): Promise<void> {
  const { runs } = autopilot;
  // Check and entry happen before the first await, so no other call can slip in between them while
  // the wind-down is awaited.
  if (!runs.goesOn(run)) return;
  runs.ending.add(run);
  if (run.advancedState) await autopilot.flows.advanced.windDown(run, status);

  // Taken after the wind-down, whose time thus still counts. The same instant closes the
  // participants' time, `endedAt` and the total duration.
  const now = Date.now();
  for (const participant of run.participants)
    release(autopilot, participant, `Goal ${run.tag} ended (${status})`, now);
  autopilot.changed.sharedContexts();
  run.status = status;
  run.statusReason = reason;
  run.endedAt = new Date(now).toISOString();
  // Has to follow the assignment of `endedAt`, which the cancelled proposals take over as
  // `executedAt`.
  cancelOpenProposals(run);
  runs.goalContinueHints.delete(run.id);
  autopilot.dispatchGoalFsm({ type: 'GoalFinalized', runId: run.id, status });
  const roots = [
    ...run.participants.map(({ worktreeRoot }) => worktreeRoot),
    run.advancedPlan?.deliveryWorktreeRoot ?? '',
  ];
  // Participants may share a worktree; the set has each root woken once.
  for (const root of new Set(roots)) wakeWaitingWorktreeRuns(autopilot, root);
  extendDuration(run, now);
  run.reportGenerating = true;
  runs.emitGoalRunsChanged(run);
  await generateGoalReport(autopilot, run);
}

function release(autopilot: Autopilot, participant: GoalParticipant, ended: string, now: number): void {
  const { sessionId } = participant;
  flushParticipantTime(participant, now);
  autopilot.states.get(sessionId)?.callOff();
  cancelClarificationsForTarget(autopilot, sessionId, `Autopilot ${ended}`);
  autoResolveDecisionsForSession(autopilot, sessionId, 'expired', ended);
  invalidateUnconfirmedGoalInstructions(autopilot, sessionId);
}

function cancelOpenProposals({ chatMessages = [], endedAt }: GoalRun): void {
  for (const proposal of chatMessages.flatMap(({ proposals = [] }) => proposals)) {
    if (proposal.status !== 'pending') continue;
    proposal.status = 'cancelled';
    proposal.executedAt = endedAt;
    proposal.resultNote = 'Goal ended before confirmation.';
  }
}

/** The state machine has ended its record of this run and takes no more of its events: it would only seem to run. */
export function endAbandonedRun(autopilot: Autopilot, run: GoalRun, status: GoalEnding): void {
  // A completion check under way, or a goal decision still pending for this run, is left to bring
  // the end with its own reason.
  const endsByItself =
    autopilot.goalCompletionInFlight.has(run.id) ||
    [...autopilot.pendingGoalDecisions.values()].some(
      (one) => one.goalRunId === run.id && one.status === 'pending',
    );
  if (!endsByItself) void finalizeGoalRun(autopilot, run, status, whyAbandoned(run, status));
}

function whyAbandoned({ participants }: GoalRun, status: GoalEnding): string {
  if (status === 'limit_reached')
    return `Reached the limit of ${GOAL_STEP_CEILING} Autopilot steps for one agent.`;
  // With the states exited and idle the second text is chosen; an empty list counts as all exited.
  return participants.every(({ state }) => state === 'exited')
    ? ALL_EXITED
    : 'No participating agent can continue the Goal.';
}
