/*
 * Reads a terminal on request, either as an excerpt of its recent rows or as the agent's last
 * reply. Output under way is flushed first, and the session is checked again after that wait.
 * While the agent is busy, a reply is not read from the half-written screen; the latest held one
 * is returned instead.
 */
import type { PtyStatus } from '../../../shared/terminals/records';
import type { ResultScope, ResultSnapshot } from '../../../shared/terminals/results';
import { extractLastReply, RESULT_MAX_ROWS, showsWork } from '../replies/screenReply';
import { cleanTerminalText, resultSignature } from '../replies/terminalText';
import type { LiveSessions, PtySession } from '../session/ptySession';
import type { HeldResults } from './heldResults';
import { takeSnapshot } from './snapshot';

/**
 * The exited states are here too: what the screen shows then need not be the agent's reply, so the
 * held one is used.
 */
const BUSY: readonly PtyStatus[] = ['running', 'starting', 'waiting_permission', 'agent_exited', 'exited'];
/**
 * Matches an empty text or a lone prompt mark such as "❯ ", neither of which is an answer.
 */
const PROMPT_ONLY = /^(?:[❯›>]\s*)?$/u;

/** Takes a terminal's text when the user asks for it. */
export class ScreenCapture {
  constructor(
    private readonly sessions: LiveSessions,
    private readonly held: HeldResults,
  ) {}

  busy(session: PtySession): boolean {
    // The rows are looked at as well, since they can show work while the status does not.
    return BUSY.includes(session.status()) || showsWork(session.rows());
  }

  async capture(sessionId: string, scope: ResultScope): Promise<ResultSnapshot | undefined> {
    const session = this.sessions.get(sessionId);
    if (!session || session.agentType === 'shell') return undefined;
    await session.flush();
    if (!this.sessions.isLive(session)) return undefined;
    if (scope === 'recent') return this.readRecent(session);
    return this.busy(session) ? this.held.latestOf(session) : this.readScreen(session);
  }

  /** The agent's last reply; the screen is read only when the agent's tool did not tell it. */
  readScreen(session: PtySession): ResultSnapshot | undefined {
    const { toldReply, agentType } = session;
    // An empty told reply counts as none here and leads to the screen.
    const { text, quality, truncated } = toldReply
      ? { text: toldReply.trim(), quality: 'detected' as const, truncated: false }
      : extractLastReply(session.rows(), agentType, session.hasDraft());
    // An undetected text may be the output of the session's own command, so the held reply is
    // preferred.
    if (session.runsOwnCommand && quality !== 'detected') return this.held.latestOf(session);
    if (PROMPT_ONLY.test(text)) return undefined;
    return this.held.rememberLatest(takeSnapshot(session, { scope: 'reply', quality, text, truncated }));
  }

  private readRecent(session: PtySession): ResultSnapshot | undefined {
    const rows = session.rows();
    const text = cleanTerminalText(rows.join('\n')).trim();
    if (!text) return undefined;
    // A full window may have lost earlier rows, so it counts as cut even if nothing is known to be
    // missing.
    const truncated = rows.length >= RESULT_MAX_ROWS;
    const snapshot = takeSnapshot(session, { scope: 'recent', quality: 'excerpt', text, truncated });
    // Replaces the signature of the text with one of the rows, because the staleness check
    // compares it with the session's rows.
    return this.held.remember({ ...snapshot, signature: resultSignature(rows) });
  }
}
