import type { Terminal } from '@xterm/xterm';

interface ProgramRequestHandlers {
  /** Answers go the way of typed text. */
  answer(text: string): void;
  onOscCwdChange(folder: string): void;
}

const LONGEST_PATH = 4096;

/** What programs in the terminal tell and ask by escape sequences, beyond what the terminal widget answers itself. */
export function handleProgramRequests(
  terminal: Terminal,
  { answer, onOscCwdChange }: ProgramRequestHandlers,
): void {
  const take = (code: number, handle: (payload: string) => void) =>
    terminal.parser.registerOscHandler(code, (payload) => {
      handle(payload);
      return true;
    });
  const answerColor = (code: number, color: () => string | undefined) =>
    take(code, (payload) => {
      if (payload.trim() === '?') answer(`\x1b]${code};${hexToOscRgb(color() ?? '')}\x1b\\`);
    });
  take(7, (payload) => {
    const folder = reportedFolder(payload);
    if (folder && folder.length <= LONGEST_PATH) onOscCwdChange(folder);
  });
  answerColor(10, () => terminal.options.theme?.foreground);
  answerColor(11, () => terminal.options.theme?.background);
  take(52, copyText);
  // Status reports of agents: the core has read them.
  take(7501, () => {});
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

/** A colour such as "#fbfbfb" in the form in which terminals name colours. */
export function hexToOscRgb(color: string): string {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1]?.toLowerCase() ?? 'fbfbfb';
  const parts = digits.length === 3 ? [...digits].map((digit) => digit + digit) : digits.match(/../g);
  return `rgb:${parts?.map((part) => part + part).join('/')}`;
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
