/*
 * Carries out a verdict on a terminal: it records the finding on the participant, corrects the
 * terminal's status where needed, and informs the goal's state machine or the user. actOnVerdict
 * does the shared bookkeeping and then picks one handler by status. Handlers that recalibrate a
 * terminal may set off other steering code, so they compare state before and after to avoid
 * handling the same turn twice. Verdicts for the state machine carry an epoch, and outdated ones
 * are discarded.
 */
import type { UserDecision } from '../../../shared/autopilot/decisions';
import type { AutopilotEntry, GoalRun } from '../../../shared/autopilot/goalRuns';
import type { SessionEvents } from '../machine/events';
import { MAX_STALLS } from '../machine/limits';
import { dialogDetail, QUESTION_MAX_ROWS, type Rows } from '../screen/excerpts';
import { isSameSignature, signature } from '../screen/signature';
import { type Autopilot, isIdle, type Terminal } from '../state/autopilot';
import { createUserDecision, hasPendingDecisionForSession } from '../state/decisions';
import { participantOf } from '../state/registry';
import type { SessionSteeringState } from '../state/steeringState';
import { runNonReentrantCalibration } from './calibration';
import { showIdle } from './turnEnd';
import type { HealthVerdict } from './watchdogPrompt';

export type WatchdogMode = 'running' | 'stuck_state';

export interface Inspection {
  autopilot: Autopilot;
  session: Terminal;
  s: SessionSteeringState;
  run: GoalRun;
  mode: WatchdogMode;
  /**
   * Set when the state machine asked for the check; otherwise tellMachine works out an epoch
   * itself.
   */
  epoch: number | undefined;
}

interface Finding extends HealthVerdict {
  /** What the model was shown. */
  rows: Rows;
  reviewer: string;
  latencyMs: number;
}

/**
 * Keyed by the status names of the reply, so a new status needs a handler here.
 */
const ACTIONS = { working, actually_idle: idle, blocked_prompt: blocked, stalled };

export function actOnVerdict(inspection: Inspection, finding: Finding): void {
  const { autopilot, session, s, run } = inspection;
  const { status, summary, reason, reviewer, rows } = finding;
  const isUnchanged = isSameSignature(signature(session.readRows(QUESTION_MAX_ROWS)), signature(rows));
  // Idleness read from a screen that has since changed proves nothing, so neither the finding nor
  // the screen is recorded and the terminal's status stays as it is.
  if (status === 'actually_idle' && !isUnchanged) {
    tellMachine(inspection, { status, screenChangedDuringCall: true });
    return;
  }
  // The next check compares its screen with this one to tell the model whether anything moved.
  s.lastHealthCheckScreen = signature(rows);
  // Counts stalls in a row; a recorded verdict of another kind sets it back to 0.
  s.consecutiveStalledChecks = status === 'stalled' ? s.consecutiveStalledChecks + 1 : 0;
  const participant = participantOf(run, session.id);
  if (participant) {
    participant.healthCheck = { at: new Date().toISOString(), status, summary, reason, reviewer };
    // An idle verdict leaves the last summary of the work in place; endTurn fills it only if it is
    // empty.
    if (status !== 'actually_idle') participant.lastSummary = summary;
  }
  ACTIONS[status](inspection, finding);
  autopilot.runs.emitGoalRunsChanged(run);
}

function working(inspection: Inspection): void {
  const { autopilot, session, s, mode } = inspection;
  if (mode === 'stuck_state') {
    s.stuckSinceAt = undefined;
    // The terminal leaves the stuck state, so its time as running is measured from now.
    s.runningSinceAt = Date.now();
    runNonReentrantCalibration(autopilot, session.id, () =>
      session.calibrateRunning(`Autopilot watchdog verified ${session.title} is working`),
    );
  }
  tellMachine(inspection, { status: 'working' });
}

function idle(inspection: Inspection, finding: Finding): void {
  const { autopilot, session, s, mode } = inspection;
  stopClocks(s);
  // Taken before the calibration, which may change both; the comparison below depends on the old
  // values.
  const { sawWork, timer } = s;
  const wasTakenIn = runNonReentrantCalibration(autopilot, session.id, () => {
    session.clearPendingSubmit();
    session.calibrateIdle(`Autopilot watchdog verified ${session.title} is idle`);
  });
  log(inspection, finding, 'reviewed', `Watchdog (${mode}): calibrated state to idle`);
  // The turn is already being handled if the calibration set a new timer or used up sawWork. A
  // timer that was there before does not count. With sawWork true before and false after, endTurn
  // is skipped.
  const isInHand = wasTakenIn && ((s.timer && s.timer !== timer) || (sawWork && !s.sawWork));
  if (!isInHand && !autopilot.sharedContexts.get(session.id)?.cancelled) endTurn(inspection, finding);
}

function endTurn({ autopilot, session, s, run }: Inspection, { summary }: Finding): void {
  s.sawWork = false;
  const participant = participantOf(run, session.id);
  if (participant) participant.lastSummary ||= summary;
  autopilot.dispatchGoalFsm({ type: 'TerminalIdle', sessionId: session.id });
  autopilot.bumpProjectSteeringRev(run);
  showIdle(autopilot, session.id, { freesWorktree: true });
  // The calls above may have started other steering or changed the terminal, so the review starts
  // only if it is still idle, free and without a timer or queued steering.
  if (s.timer || s.steeringQueued || !isIdle(session) || !isFree(autopilot, session)) return;
  s.allowTurnReview();
  void autopilot.flows.reviewTurnEnd(session, s, 'periodic_check');
}

function blocked(inspection: Inspection, finding: Finding): void {
  const { autopilot, session, s } = inspection;
  const { summary, humanOnly } = finding;
  stopClocks(s);
  // A prompt goes to the user if it needs a human, if the terminal cannot be operated, or if
  // isFree finds it already taken up.
  if (humanOnly || !session.canOperateTerminal() || !isFree(autopilot, session)) {
    log(inspection, finding, 'left_to_user', 'Watchdog: human-required prompt or blocked dialog detected');
    askUser(inspection, finding, 'tui_dialog', summary);
    return;
  }
  const wasTakenIn = runNonReentrantCalibration(autopilot, session.id, () =>
    session.calibrateAttention(`Watchdog delegated interactive prompt to Autopilot (${summary})`, summary),
  );
  log(
    inspection,
    finding,
    'reviewed',
    'Watchdog: delegating unrecognized interactive prompt to Autopilot LLM',
  );
  // Asks for the review directly unless the calibration was taken in and a timer is set, which
  // means the prompt is already being followed up.
  if (!wasTakenIn || !s.timer) void autopilot.flows.reviewAttention(session, s, summary);
}

function stalled(inspection: Inspection, finding: Finding): void {
  const { session, s } = inspection;
  // Already includes this verdict, as actOnVerdict counts first. If MAX_STALLS were 3, counts 1
  // and 2 would go to the state machine and 3 to the user.
  const count = s.consecutiveStalledChecks;
  log(inspection, finding, 'reviewed', `Running watchdog: suspected stall (#${count})`);
  if (count < MAX_STALLS) tellMachine(inspection, { status: 'stalled' });
  else
    askUser(inspection, finding, 'circuit_breaker', `${session.title} appears stalled (${finding.summary})`);
}

function stopClocks(s: SessionSteeringState): void {
  s.runningSinceAt = undefined;
  s.stuckSinceAt = undefined;
}

function isFree(autopilot: Autopilot, session: Terminal): boolean {
  const s = autopilot.state(session.id);
  return !s.isLeftToUser(session) && !s.busy && !hasPendingDecisionForSession(autopilot, session.id);
}

function tellMachine(
  { autopilot, session, mode, epoch: askedAt }: Inspection,
  verdict: Pick<SessionEvents['WatchdogVerdict'], 'status' | 'screenChangedDuringCall'>,
): void {
  const participant = autopilot.fsmParticipant(session.id);
  // Outside the working phase there is no watchdog check to answer, so the verdict is dropped.
  if (participant?.phase.kind !== 'working') return;
  const epoch = askedAt ?? participant.phase.watchdog.inFlightEpoch ?? participant.epoch;
  // A check asked for in epoch 4 is ignored once the participant is in epoch 5. Without a
  // requested or in-flight epoch, the current one is used and passes.
  if (epoch !== participant.epoch) return;
  const fromStuckState = mode === 'stuck_state';
  autopilot.dispatchGoalFsm({
    type: 'WatchdogVerdict',
    sessionId: session.id,
    epoch,
    fromStuckState,
    ...verdict,
  });
}

function log(
  { autopilot, session }: Inspection,
  { rows, reason, reviewer, latencyMs }: Finding,
  outcome: AutopilotEntry['outcome'],
  request: string,
): void {
  const detail = dialogDetail(rows);
  autopilot.entry(session, { kind: 'goal', outcome, request, detail, reason, reviewer, latencyMs });
}

function askUser(
  { autopilot, session }: Inspection,
  { rows, reason }: Finding,
  triggerSource: UserDecision['triggerSource'],
  promptQuestion: string,
): void {
  // Excerpt and signature come from the rows the model judged, not from a new reading, so the
  // question matches what the verdict was based on.
  createUserDecision(autopilot, session, {
    kind: 'question',
    triggerSource,
    promptQuestion,
    promptExcerpt: dialogDetail(rows),
    screenSignature: signature(rows),
    autopilotReason: reason,
  });
}
