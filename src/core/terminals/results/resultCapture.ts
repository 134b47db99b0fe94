/*
 * Waits for a pause in a terminal's output, then captures the turn and puts a short form of it on
 * the session. The timer lives on the session, so each terminal has at most one, and new output
 * pushes it back.
 */
import type { LiveSessions, PtySession } from '../session/ptySession';
import type { AgentResultService } from './agentResultService';

const QUIET_MS = 1500;
const SUMMARY_CHARS = 600;

/** Captures an agent's reply once its terminal has been quiet for a moment. */
export class ResultCapture {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly results: Pick<AgentResultService, 'captureDashboardTurn' | 'latestReply'>,
  ) {}

  scheduleResultCapture(session: PtySession): void {
    // Every chunk of output comes here.
    if (session.resultTimer) return void session.resultTimer.refresh();
    session.resultTimer = setTimeout(() => {
      // Cleared before the capture starts, so that output arriving meanwhile sets a timer of its
      // own.
      session.resultTimer = undefined;
      if (this.sessions.isLive(session)) void this.refreshCapturedResult(session);
    }, QUIET_MS);
    // A waiting capture does not keep the process alive.
    session.resultTimer.unref();
  }

  cancel(session: PtySession): void {
    clearTimeout(session.resultTimer);
    session.resultTimer = undefined;
  }

  async refreshCapturedResult(session: PtySession): Promise<void> {
    const readWorkSeq = () => session.monitor.getWorkSeq();
    // Read before the await, so the record names the work that the capture began with.
    const workSeq = readWorkSeq();
    const snapshot = await this.results.captureDashboardTurn(session, readWorkSeq);
    if (!snapshot || !this.sessions.isLive(session) || session.generation !== snapshot.generation) return;
    // A newer reply may have been stored during the await; the older one must not overwrite its
    // summary.
    if (this.results.latestReply(session.id, session.generation)?.id !== snapshot.id) return;
    session.lastCapturedResult = {
      summary: snapshot.text.slice(0, SUMMARY_CHARS),
      at: snapshot.capturedAt,
      generation: snapshot.generation,
      workSeq,
    };
  }
}
