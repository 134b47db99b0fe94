/*
 * Pauses an idle run for a user decision. Progress is gathered from the worktree, logged for the
 * team and put on a card, and creating that card takes the run out of the idle phase. The run's id
 * stays in checkpointInFlight meanwhile, so a second call raises no second card. Whether or not a
 * card came of it, the participants' held reviews are then let go.
 */
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import type { Autopilot } from '../state/autopilot';
import { type AdvancedRun, criteriaOf, isRunningAdvanced } from './advancedRun';
import { describeProgress, logForTeam } from './delivery';
import { createGoalDecision } from './goalDecisions';

/** Asks the user whether the work is on the right way. Turn reviews are held meanwhile. Never rejects. */
export async function triggerAdvancedTurnCheckpoint(
  autopilot: Autopilot,
  run: GoalRun,
  sessionId: string,
): Promise<void> {
  if (isAtWork(run) && !autopilot.checkpointInFlight.has(run.id)) {
    autopilot.checkpointInFlight.add(run.id);
    // The error ends here, so the id is still removed and the held reviews are still released
    // below.
    await raiseCheckpoint(autopilot, run).catch((error) => console.error('[Autopilot] checkpoint', error));
    autopilot.checkpointInFlight.delete(run.id);
  }
  for (const id of new Set([...run.participants.map((participant) => participant.sessionId), sessionId])) {
    releaseHeldReview(autopilot, id);
  }
}

function isAtWork(run: GoalRun): run is AdvancedRun {
  return isRunningAdvanced(run) && run.advancedState.phase === 'idle';
}

async function raiseCheckpoint(autopilot: Autopilot, run: AdvancedRun): Promise<void> {
  const { gates, policy, doneWhen } = run.advancedPlan;
  const gateResults = run.advancedState.gateHistory.slice(-gates.length);
  const { brief, diffStat } = await describeProgress(autopilot, run, { gateResults, doneWhen });
  // Git and the brief take time; a run that has ended or changed its phase meanwhile gets no card.
  if (!isAtWork(run)) return;
  logForTeam(autopilot, run, {
    kind: 'checkpoint_pause',
    questionFromAgent: `Checkpoint (every ${policy.turnInterval ?? 4} turns)`,
    promptSent: brief,
    reviewer: 'planner',
  });
  createGoalDecision(autopilot, run, {
    kind: 'checkpoint',
    summary: brief,
    diffStat,
    doneWhen: criteriaOf(run),
    gateResults,
    suggestedActions: ['Continue', 'Steer with instructions', 'Stop Goal'],
  });
}

function releaseHeldReview(autopilot: Autopilot, sessionId: string): void {
  const s = autopilot.states.get(sessionId);
  const participant = autopilot.fsmParticipant(sessionId);
  // A session that is busy or has steering queued is left alone.
  if (!participant || s?.busy || s?.steeringQueued) return;
  const { phase, epoch } = participant;
  if (phase.kind === 'settling_turn') {
    autopilot.dispatchGoalFsm({ type: 'SettleTimerFired', sessionId, epoch });
  } else if (phase.kind === 'reviewing' && phase.reviewKind === 'turn') {
    // Ends the turn review as a passing failure without delay, not as a verdict on the work.
    autopilot.dispatchGoalFsm({
      type: 'ReviewVerdict',
      sessionId,
      epoch,
      verdict: { transientError: true },
      backoffMs: 0,
    });
  }
}
