/*
 * Carries out the effects that the state machine returns, since the machine itself only computes
 * states. The new state is first passed on to the goal runs, then the effects are handled in their
 * order, each behind its own guard. Reviews and watchdog checks are put off to a microtask and
 * look up the session again or check the run once more, because things may have changed by then.
 * What the timers and checks find goes back to the machine as events, with the epoch where it
 * matters.
 */
import type { UserDecision } from '../../shared/autopilot/decisions';
import type { ControllerEffect } from './machine/events';
import { ATTENTION_SETTLE_MS } from './machine/limits';
import type { ControllerState } from './machine/state';
import { launchReview } from './runs/reviewLaunch';
import { type Autopilot, isIdle, type Terminal } from './state/autopilot';
import { autoResolveDecisionsForSession, showsPromptOf } from './state/decisions';
import { runNonReentrantCalibration } from './steering/calibration';
import { inspectRunningParticipantHealth } from './steering/watchdog';

/** Does what the state machine wants done. It never throws: the events behind would stay in their queue. */
export function handleFsmEffects(
  autopilot: Autopilot,
  effects: ControllerEffect[],
  state: ControllerState,
): void {
  // Before the effects, because steps such as `watch` read the run's status from `autopilot.runs`
  // and not from the machine's state.
  autopilot.runs.syncFsmStateToGoalRuns(state);
  for (const effect of effects) guarded(effect, () => handle(autopilot, effect));
}

function handle(autopilot: Autopilot, effect: ControllerEffect): void {
  const { sessionId } = effect;
  // May be undefined when the terminal is already gone, hence the optional calls below. The timers
  // and decisions are reached by id, so they are cleaned up even then.
  const session = autopilot.liveSessions.get(sessionId);
  // No review can begin while the machine's queue is worked off.
  const afterwards = (step: () => void) => queueMicrotask(() => guarded(effect, step));
  switch (effect.type) {
    case 'CancelParticipantTimers':
      autopilot.states.get(sessionId)?.clearTimers();
      break;
    case 'ResolveDecision':
      autoResolveDecisionsForSession(autopilot, sessionId, effect.status, effect.reason, (decision) =>
        stillStands(autopilot, decision),
      );
      break;
    case 'CalibrateMonitorRunning':
      runNonReentrantCalibration(autopilot, sessionId, () =>
        session?.calibrateRunning(`Autopilot watchdog verified ${session.title} is working`),
      );
      break;
    case 'ScheduleSettleTimer':
      // The check is made when the effect is handled: no timer is armed for a terminal that is
      // gone or for which the Autopilot is not enabled.
      if (session && autopilot.isSessionEnabled(session)) armSettleTimer(autopilot, sessionId, effect.epoch);
      break;
    case 'ClearPendingSubmit':
      session?.clearPendingSubmit();
      break;
    case 'RunWatchdog':
      // When this step runs, the guard around `handle` has long returned, so `afterwards` puts the
      // step behind a guard of its own.
      afterwards(() => watch(autopilot, effect.runId, sessionId, effect.epoch));
      break;
    case 'RunReview':
      afterwards(() => launchReview(autopilot, effect));
      break;
  }
}

/**
 * Catches what a step throws synchronously. A promise that a step starts is not awaited here and
 * has to deal with its own failure.
 */
function guarded({ type, sessionId }: ControllerEffect, step: () => void): void {
  try {
    step();
  } catch (error) {
    console.error(`[Autopilot] ${type} failed for session=${sessionId}:`, error);
  }
}

/** The participant has left one decision behind, but not the one that it waits for now, nor a prompt that is reviewed again. */
function stillStands(autopilot: Autopilot, decision: UserDecision): boolean {
  const phase = autopilot.fsmParticipant(decision.sessionId)?.phase;
  // A participant that waits for the user settles the matter by id: if it waits for d2, then d2
  // stands and an older d1 does not, even if both are about the same prompt.
  if (phase?.kind === 'waiting_user') return phase.decisionId === decision.id;
  const session = autopilot.liveSessions.get(decision.sessionId);
  const isReviewed = phase?.kind === 'reviewing' && phase.reviewKind === 'permission';
  return (
    isReviewed && session !== undefined && decision.kind === 'permission' && showsPromptOf(session, decision)
  );
}

function armSettleTimer(autopilot: Autopilot, sessionId: string, epoch: number): void {
  const { settleMs } = autopilot.times;
  const phase = autopilot.fsmParticipant(sessionId)?.phase;
  // A dialog needs no more than the time in which it is drawn. With `settleMs` at 1500 it is
  // reviewed after 400 ms, while an ordinary turn waits the full 1500; with `settleMs` at 200 both
  // wait 200, since the smaller value wins.
  const isUrgent = phase?.kind === 'settling_turn' && phase.trigger === 'needs_attention';
  autopilot
    .state(sessionId)
    .startTimer('timer', isUrgent ? Math.min(ATTENTION_SETTLE_MS, settleMs) : settleMs, () =>
      autopilot.dispatchGoalFsm({ type: 'SettleTimerFired', sessionId, epoch }),
    );
}

/**
 * Runs a microtask after the machine asked for it, so the session and the run are looked up again.
 * If the terminal still runs, its health is inspected; if it does not, the machine has missed a
 * change of status and is told of it now.
 */
function watch(autopilot: Autopilot, runId: string, sessionId: string, epoch: number): void {
  const session = autopilot.liveSessions.get(sessionId);
  const run = autopilot.runs.find(runId);
  if (!session || run?.status !== 'running') return;
  if (session.status() === 'running') {
    // One inspection at a time for a terminal; a second request while the first is under way is
    // dropped.
    if (!autopilot.state(sessionId).healthCheckInFlight)
      void inspectRunningParticipantHealth(autopilot, session, run, 'running', epoch);
    return;
  }
  const participant = autopilot.fsmParticipant(sessionId);
  const type = missedEvent(session);
  // The event is made up from the status, so it is sent only if the machine still believes in the
  // same piece of work. With another phase or a newer epoch the machine has already moved on.
  if (type && participant?.phase.kind === 'working' && participant.epoch === epoch)
    autopilot.dispatchGoalFsm({ type, sessionId });
}

/**
 * Translates the present status into the event that should have reported it. Undefined means that
 * there is nothing to report, and `watch` then sends nothing.
 */
function missedEvent(session: Terminal) {
  if (isIdle(session)) return 'TerminalIdle';
  if (session.status() === 'waiting_permission') return 'TerminalPermissionPrompt';
  return session.status() === 'needs_attention' ? 'TerminalNeedsAttention' : undefined;
}
