/*
 * Turns each detected status into changes of the session's fields and into calls to the autopilot,
 * the result capture and the window events. The session is updated before the autopilot is asked,
 * and the autopilot's answer decides the reason and the alert that the window gets. The fields
 * carry over from call to call, so the changes of a session must arrive in their order.
 */
import type { AutopilotWiring } from '../autopilot/autopilotWiring';
import type { DetectedStatus } from '../monitor/detectedStatus';
import type { ResultCapture } from '../results/resultCapture';
import type { PtySession } from '../session/ptySession';
import { clearOverprinting } from '../session/reattach';
import type { StatusEvents } from './statusEvents';

/**
 * Statuses at which a result may be read. Exits are not among them, so an exit schedules no
 * capture here.
 */
const SETTLED = ['completed', 'waiting_input', 'waiting_permission', 'needs_attention'];

/** Takes every status change of a terminal's monitor and tells those whom it concerns. */
export class SessionStatus {
  constructor(
    private readonly autopilot: Pick<AutopilotWiring, 'statusChanged'>,
    private readonly capture: Pick<ResultCapture, 'cancel' | 'scheduleResultCapture'>,
    private readonly events: Pick<StatusEvents, 'emitStatus'>,
  ) {}

  take(session: PtySession, change: DetectedStatus, notify: boolean): void {
    // Must be decided before follow, which sets sawWork on 'running' and would make every start-up
    // look like work.
    const done = drawsOnly(session, change) ? { ...change, status: 'starting' as const } : change;
    this.follow(session, done);
    const isReviewed = this.autopilot.statusChanged(session, done, notify);
    const reason = isReviewed ? 'Autopilot is reviewing this request' : change.reason;
    // Sends the detected status and not the rewritten one. A request under review raises no alert.
    this.events.emitStatus(session.id, session.title, { ...change, reason }, notify && !isReviewed);
  }

  private follow(session: PtySession, { status }: DetectedStatus): void {
    countRunningTime(session, status === 'running');
    if (status === 'starting') {
      // The line that was typed into the shell to launch it was no prompt.
      session.sawWork = false;
      session.hasWorked = false;
    } else if (status === 'running') {
      session.sawWork = true;
      session.hasWorked = true;
      session.pendingSubmit = false;
      // A command of the tool's own begins no new turn at this point, so the last reply stays
      // valid.
      if (!session.runsOwnCommand) session.toldReply = undefined;
      if (session.autopilotDraft) {
        session.autopilotDraft = false;
        session.draftDirty = false;
      }
      // A capture scheduled when the agent last settled would otherwise run in the middle of new
      // work.
      this.capture.cancel(session);
    } else if (SETTLED.includes(status)) {
      session.pendingSubmit = false;
      if (status === 'waiting_input' || status === 'completed') clearOverprinting(session);
      // sawWork outlasts settling, so 'completed' followed by 'waiting_input' schedules twice;
      // only 'starting' resets it here.
      if (session.sawWork) this.capture.scheduleResultCapture(session);
    }
  }
}

/** What a tool prints before its first prompt, and the echo of the line that launched it, is no work. */
function drawsOnly({ monitor, sawWork }: PtySession, { status }: DetectedStatus): boolean {
  return status === 'running' && !sawWork && monitor.isPlain();
}

/**
 * Repeated 'running' keeps the first start. Running at 1000, again at 3000 and settled at 6000
 * adds 5000 ms; a further settled status adds nothing.
 */
function countRunningTime(session: PtySession, isRunning: boolean): void {
  const now = Date.now();
  if (isRunning) {
    session.dashboardRunningSince ??= now;
  } else if (session.dashboardRunningSince !== undefined) {
    // Date.now can jump back when the system clock is set; the floor of 0 keeps the total from
    // shrinking.
    session.dashboardRunningMs += Math.max(0, now - session.dashboardRunningSince);
    session.dashboardRunningSince = undefined;
  }
}
