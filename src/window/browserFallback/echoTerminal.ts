/*
 * Imitates the terminal part of the coding area in memory. Created terminals get a banner and
 * written text goes back out through the same `show`, which sends it to every current listener
 * with its session id.
 */
import type { CodingArea } from '../../shared/contract/codingArea';
import type { PtyDataEvent } from '../../shared/terminals/records';

const BANNER_DELAY_MS = 30;
const BANNER = [
  '',
  '\x1b[36m[Browser Preview Mode]\x1b[0m Native PTY spawns inside the desktop application window.',
  'Hotkey & chord system is active here (try Ctrl+K Ctrl+S or custom chords).',
  '$ ',
].join('\r\n');

type EchoMembers = Pick<CodingArea, 'createPty' | 'getTerminalProgram' | 'writePty' | 'onPtyData'>;

/** Terminals without a program: they show what is typed, so that panes and keys can be tried. */
export function echoTerminal(): EchoMembers {
  const ptyListeners = new Set<(event: PtyDataEvent) => void>();
  const show = (sessionId: string, data: string) => {
    for (const listener of ptyListeners) listener({ sessionId, data });
  };
  return {
    createPty: async ({ id }) => {
      // Output is not kept for later listeners, so the delay gives the caller time to subscribe
      // after `createPty` has answered.
      setTimeout(() => show(id, BANNER), BANNER_DELAY_MS);
      return { ok: true, pid: 0, reused: false };
    },
    getTerminalProgram: async () => ({
      runs: 'shell',
      generation: '',
      status: 'waiting_input',
      isBusy: false,
      acceptsPaste: false,
    }),
    // A lone carriage return, the Enter key, becomes a line break and a new prompt.
    writePty: (sessionId, data) => show(sessionId, data === '\r' ? '\r\n$ ' : data),
    onPtyData: (listener) => {
      ptyListeners.add(listener);
      return () => void ptyListeners.delete(listener);
    },
  };
}
