import type { TerminalSize } from '../process/pseudoTerminal';
import { sanitizeReplayScrollback } from '../process/scrollback';
import type { PtySession } from './ptySession';

const REDRAW_MS = 25;
/** One that is still busy with its start sees a shorter change only at times. */
const REDRAW_AT_START_MS = 1200;
/** Codex prints this over its input line, and paints the line over parts of it only. */
const PRINTED_BY_CODEX = 'state db backfill is running';

/** Gives a page that shows this terminal anew what it needs to go on; `send` brings it terminal output. */
export function reattach(session: PtySession, size: TerminalSize, send: (text: string) => void): void {
  const status = session.status();
  const isReplayed = session.agentType === 'shell' || status === 'agent_exited' || status === 'exited';
  const past = isReplayed ? sanitizeReplayScrollback(session.scrollbackBuffer.text) : '';
  // The program that still runs set its modes long ago and will not do so again.
  const modes = session.monitor.modeRestoreSequence({ drawsAnew: !isReplayed });
  for (const text of [past, modes]) if (text) send(text);
  if (status === 'exited') return;
  if (isReplayed) resizeQuietly(session, size);
  else redraw(session, size);
}

/** What looks like a draft of the user there could be neither sent nor cleared. */
export function noteOverprinting(session: PtySession, output: string): void {
  if (session.agentType === 'codex' && output.includes(PRINTED_BY_CODEX)) session.isOverprinted = true;
}

/** Once the agent waits for input. */
export function clearOverprinting(session: PtySession): void {
  if (!session.isOverprinted) return;
  session.isOverprinted = false;
  const { cols, rows } = session.ptyProcess;
  redraw(session, session.sizeAfterRedraw ?? { cols, rows }, REDRAW_AT_START_MS);
}

/** An agent draws its whole screen anew when it sees that the size has changed, and only then. */
function redraw(session: PtySession, size: TerminalSize, afterMs = REDRAW_MS): void {
  resizeTerminal(session, { ...size, cols: size.cols + 1 });
  session.sizeAfterRedraw = size;
  setTimeout(() => {
    if (session.sizeAfterRedraw) resizeQuietly(session, session.sizeAfterRedraw);
    session.sizeAfterRedraw = undefined;
  }, afterMs);
}

function resizeQuietly(session: PtySession, size: TerminalSize): void {
  const { cols, rows } = session.ptyProcess;
  if (cols !== size.cols || rows !== size.rows) resizeTerminal(session, size);
  session.monitor.resize(size.cols, size.rows);
}

function resizeTerminal(session: PtySession, { cols, rows }: TerminalSize): void {
  try {
    session.ptyProcess.resize(cols, rows);
  } catch {
    // Its program is ending.
  }
}
