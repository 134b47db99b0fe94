import { withoutEscapes } from '../../../shared/terminals/escapes';

// Text of a terminal that is written back into another one, or read by people and models.

/** Questions that the terminal would answer, into a program that never asked, and what would fill the clipboard. */
const REQUESTS = [
  /\x1b\[[?>=]?[\d;]*\$?[cnRup]/g,
  /\x1b\](?:4;\d+|1[0-2]|7501);\?(?:\x07|\x1b\\)/g,
  /\x1b\]52;[^\x07\x1b]*(?:\x07|\x1b\\)/g,
  /\x1bP[^\x1b]*\x1b\\/g,
];

/** Saved text without anything that would act again when it is written back. Empty when nothing is left to see. */
export function harmlessText(saved: string): string {
  const text = REQUESTS.reduce((rest, request) => rest.replace(request, ''), saved);
  return text.trim() ? text : '';
}

/** Switches off what an earlier program had switched on; the cursor stays where it is. */
export function modesOff(isAlternateScreen: boolean): string {
  // On the normal screen the first sequence would take the cursor home.
  return `${isAlternateScreen ? '\x1b[?1049l' : ''}\x1b[?1000;1002;1003;1006l\x1b[!p`;
}

/** A message of the workbench in the midst of a terminal's output. */
export const errorLine = (text: string) => `\r\n\x1b[31m${text}\x1b[0m\r\n`;

/** The last lines that say something, without colours. */
export function plainTextTail(text: string, maxLines: number): string {
  const lines = withoutEscapes(text).split(/\r\n|\r|\n/);
  return lines
    .map((line) => line.trimEnd())
    .filter(Boolean)
    .slice(-maxLines)
    .join('\n');
}
