import type { TerminalSize } from '../process/pseudoTerminal';
import { sanitizeReplayScrollback } from '../process/scrollback';
import type { PtySession } from './ptySession';

const REDRAW_MS = 25;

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

/** An agent draws its whole screen anew when it sees that the size has changed, and only then. */
function redraw(session: PtySession, size: TerminalSize): void {
  resizeTerminal(session, { ...size, cols: size.cols + 1 });
  session.sizeAfterRedraw = size;
  setTimeout(() => {
    if (session.sizeAfterRedraw) resizeQuietly(session, session.sizeAfterRedraw);
    session.sizeAfterRedraw = undefined;
  }, REDRAW_MS);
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
