/*
 * Decides when a terminal that seems busy or stuck is due for a look, has a model classify its
 * screen, and passes the verdict on to be acted upon. Timed checks go through checkHealthWhenDue,
 * which keeps a start time per mode in the terminal's steering state;
 * inspectRunningParticipantHealth can also be called directly. Work counters taken at the start
 * are compared again after each wait, so an answer about a terminal that has since moved on is
 * dropped.
 */
import type { GoalRun } from '../../../shared/autopilot/goalRuns';
import { QUESTION_MAX_ROWS } from '../screen/excerpts';
import { isSameSignature, signature } from '../screen/signature';
import type { Autopilot, Terminal } from '../state/autopilot';
import { recordGoalReviewerMetric } from '../state/registry';
import { parseHealthReply, WATCHDOG_PROMPT, watchdogUserText } from './watchdogPrompt';
import { actOnVerdict, type Inspection, type WatchdogMode } from './watchdogVerdicts';

// The monitor misses a change of status now and then, and an agent then looks busy for ever. Here a model reads
// the screen of such a terminal. Nothing is ever typed.

const MAX_TOKENS = 220;
const TIMEOUT_MS = 20_000;

/**
 * Maps each mode to the state field that holds its start time and to the setting that holds its
 * interval.
 */
const CLOCKS = {
  running: { since: 'runningSinceAt', interval: 'runningHealthCheckIntervalMs' },
  stuck_state: { since: 'stuckSinceAt', interval: 'stuckStateCheckIntervalMs' },
} as const;

export function isStuck(session: Terminal): boolean {
  return ['unknown', 'starting'].includes(session.rawStatus()) || session.hasPendingSubmit();
}

export function checkHealthWhenDue(
  autopilot: Autopilot,
  session: Terminal,
  run: GoalRun,
  mode: WatchdogMode,
): void {
  const s = autopilot.state(session.id);
  const { since, interval } = CLOCKS[mode];
  // Set on the first call only, so later calls measure from the same start until the field is
  // cleared.
  s[since] ??= Date.now();
  // Counts from the later of the clock's start and the last check in either mode. With a start at
  // 100,000, a check at 160,000 and an interval of 60,000, the next is due at 220,000.
  const waitedMs = Date.now() - Math.max(s[since], s.lastHealthCheckAt ?? 0);
  const intervalMs = autopilot.times[interval];
  // An interval of zero or less turns the timed checks of this mode off.
  if (intervalMs > 0 && waitedMs >= intervalMs)
    void inspectRunningParticipantHealth(autopilot, session, run, mode);
}

/** `epoch` comes with a check that the state machine has asked for. Never fails. */
export async function inspectRunningParticipantHealth(
  autopilot: Autopilot,
  session: Terminal,
  run: GoalRun,
  mode: WatchdogMode = 'running',
  epoch?: number,
): Promise<void> {
  const s = autopilot.state(session.id);
  const { inputSeq } = s;
  const [workSeq, generation] = [session.workSeq(), session.generation()];
  // Any sign of work voids the check.
  const isUnmoved = () =>
    run.status === 'running' &&
    autopilot.stillOwns(session, s, inputSeq) &&
    (mode === 'running' ? session.status() === 'running' : isStuck(session)) &&
    session.workSeq() === workSeq &&
    session.generation() === generation;
  if (s.healthCheckInFlight || !isUnmoved()) return;
  // Set before the first await, so a second call for this terminal returns early instead of
  // running alongside.
  s.healthCheckInFlight = true;
  // Stamped before the model is asked, so a failed check also waits a full interval before the
  // next timed one.
  s.lastHealthCheckAt = Date.now();
  try {
    await inspect({ autopilot, session, s, run, mode, epoch }, isUnmoved);
  } catch (error) {
    console.error('[Autopilot] The health check failed:', error);
  } finally {
    s.healthCheckInFlight = false;
  }
}

async function inspect(inspection: Inspection, isUnmoved: () => boolean): Promise<void> {
  const { autopilot, session, s, run, mode } = inspection;
  await session.flush();
  // Output handled during the flush may show work, and then there is no need to ask the model.
  if (!isUnmoved()) return;
  const rows = session.readRows(QUESTION_MAX_ROWS);
  const changed = isSameSignature(signature(rows), s.lastHealthCheckScreen) ? 'no' : 'yes';
  const reply = await autopilot.services.complete({
    tier: autopilot.services.getConfig().tier,
    systemPrompt: WATCHDOG_PROMPT,
    wantsJson: true,
    userText: watchdogUserText(run, session, {
      rows,
      state: mode === 'running' ? 'running' : session.rawStatus(),
      sinceAt: s[CLOCKS[mode].since],
      screenChanged: s.lastHealthCheckScreen === undefined ? 'first check' : changed,
      instruction: autopilot.sharedContexts.get(session.id)?.instructions.at(-1)?.text,
    }),
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    whenSlow: 'wait',
  });
  // Recorded before the reply is judged, so unusable replies are counted too.
  recordGoalReviewerMetric(run, reply.latencyMs);
  await session.flush();
  const verdict = reply.ok && isUnmoved() && parseHealthReply(reply.text ?? '');
  if (verdict)
    actOnVerdict(inspection, { ...verdict, rows, reviewer: reply.reviewer, latencyMs: reply.latencyMs });
}
