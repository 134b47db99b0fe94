import type { DashboardReplyTarget } from '../../../shared/terminals/results';
import { resultSignature } from '../replies/terminalText';
import type { PtySession } from '../session/ptySession';

const TARGET_ROWS = 40;

/** What an answer from the dashboard is written to: it counts only while all this stands. */
export function dashboardReplyTarget(session: PtySession, workSeq: number): DashboardReplyTarget {
  const { id: sessionId, generation, inputRevision } = session;
  return { sessionId, generation, inputRevision, workSeq, screenSignature: screenSignature(session) };
}

/** Names what the bottom of the terminal shows. The mark of a call that waits blinks in Claude Code. */
export function screenSignature(session: Pick<PtySession, 'rows'>): string {
  return resultSignature(bottomRows(session).map((row) => row.replace(/^●/u, ' ')));
}

/** The last rows up to the end of what is written: in a tall terminal a prompt may stand above a blank screenful. */
export function bottomRows(session: Pick<PtySession, 'rows'>, count = TARGET_ROWS): string[] {
  const rows = session.rows();
  return rows.slice(0, rows.findLastIndex((row) => row.trim() !== '') + 1).slice(-count);
}
