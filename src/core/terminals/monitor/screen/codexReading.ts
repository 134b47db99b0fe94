/** What Codex says in its last row while the user reads in it, and the keys that only they need then. */
const HINTS: [hint: RegExp, keys: string[]][] = [
  [/\besc clear\b/, ['\x03', '\r', '\x1b']], // text is selected
  [/\benter (?:expand|collapse) · esc back\b/, ['\r', '\x1b']], // a folded part has the keys
  [/\benter\/esc latest\b/, ['\r', '\x1b']], // earlier text shows
  [/\besc latest\b/, ['\x1b']], // the same, while a draft stands
];
const FAINT_HINTS = HINTS.slice(0, 2);

/** Whether the agent gets nothing of this key. */
export function isCodexReadingKey(rows: readonly string[], key: string): boolean {
  return HINTS.find(([hint]) => hint.test(lastRow(rows)))?.[1].includes(key) === true;
}

/** Whether the whole input box is faint, a draft like a suggestion. It takes text all the same. */
export function isCodexInputFaint(rows: readonly string[]): boolean {
  return FAINT_HINTS.some(([hint]) => hint.test(lastRow(rows)));
}

const lastRow = (rows: readonly string[]) => rows.findLast((row) => row !== '') ?? '';
