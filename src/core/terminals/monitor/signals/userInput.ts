import { isWholePaste } from '../../../../shared/terminals/paste';

const ANSWERS_AND_NAVIGATION = new RegExp(
  [
    '\\x1b\\[<\\d+;\\d+;\\d+[Mm]', // SGR mouse report
    '\\x1b\\[M[\\s\\S]{3}', // X10 mouse report
    '\\x1b\\[[IO]', // focus in and out
    '\\x1b\\][^\\x07\\x1b]*(?:\\x07|\\x1b\\\\)', // OSC answer
    '\\x1bP[^\\x1b]*\\x1b\\\\', // settings and capabilities
    '\\x1b\\[\\??[>\\d;$]*[Rcny]', // cursor position, device attributes, modes
    '\\x1b\\[\\?[\\d;]*u', // keyboard flags; without "?" it is a key press of the kitty protocol
    '\\x1b\\[\\d*(?:;\\d+)?[ABCDHF~]', // arrows, home, end, pages
    '\\x1bO[ABCDHF]',
  ].join('|'),
  'g',
);

/** What the user typed, without what the terminal answers by itself and without moves of the cursor. */
export function typedInput(data: string): string {
  return isWholePaste(data) ? '' : data.replace(ANSWERS_AND_NAVIGATION, '');
}

/** Whether the input submits a line: Enter as a character, or as a key press of the kitty protocol. */
export function submitsLine(typed: string): boolean {
  return /[\r\n]|\x1b\[13(?:;[\d:]*)?u/.test(typed);
}

/** Whether there is more than text in the input: Enter, Escape or Ctrl+C may begin or end a turn. */
export function holdsCommand(typed: string): boolean {
  return /[\x00-\x1f]/.test(typed);
}
