import type { Terminal } from '@xterm/xterm';

const LONGEST_PATH = 4096;

/** What programs in the terminal tell by escape sequences, beyond what the terminal widget takes itself. */
export function handleProgramRequests(terminal: Terminal, onOscCwdChange: (folder: string) => void): void {
  const take = (code: number, handle: (payload: string) => void) =>
    terminal.parser.registerOscHandler(code, (payload) => {
      handle(payload);
      return true;
    });
  take(7, (payload) => {
    const folder = reportedFolder(payload);
    if (folder && folder.length <= LONGEST_PATH) onOscCwdChange(folder);
  });
  take(52, copyText);
  // The core has answered the questions for colours and read the agents' status reports.
  for (const code of [10, 11, 7501]) take(code, () => {});
}

export function reportedFolder(payload: string): string {
  if (!payload.startsWith('file://')) return payload.trim();
  try {
    const path = decodeURIComponent(new URL(payload).pathname);
    return /^\/[a-z]:/i.test(path) ? path.slice(1).replaceAll('/', '\\') : path;
  } catch {
    return '';
  }
}

/** Programs may fill the clipboard. They never get to read it: any text on the screen could ask for that. */
function copyText(payload: string): void {
  const encoded = payload.slice(payload.indexOf(';') + 1);
  if (encoded === '?' || encoded === '') return;
  try {
    const bytes = Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0));
    navigator.clipboard.writeText(new TextDecoder().decode(bytes)).catch(() => {});
  } catch {
    // Not base64: there is nothing to copy.
  }
}
