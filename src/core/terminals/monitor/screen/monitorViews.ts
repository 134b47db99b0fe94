/*
 * Holds the shape of a terminal snapshot and turns a terminal's modes into escape sequences. One
 * function sets them in a fresh widget, the other switches reporting off again; both build strings
 * and send nothing.
 */
import type { PtyStatus } from '../../../../shared/terminals/records';
import type { HeadlessTerminal } from './headlessTerminal';

export interface TerminalSnapshot {
  status: PtyStatus;
  rows: string[];
  cursorX: number;
  cursorY: number;
  cols: number;
  rowsCount: number;
  composerEmpty: boolean;
  promptQuestion: string | null;
  workSeq: number;
  hookActive: boolean;
}

type Modes = HeadlessTerminal['modes'];

/**
 * The Record type demands an entry for each mode the terminal can report.
 */
const MOUSE_TRACKING: Record<Modes['mouseTrackingMode'], string> = {
  none: '',
  x10: '\x1b[?9h',
  vt200: '\x1b[?1000h',
  drag: '\x1b[?1002h',
  any: '\x1b[?1003h',
};

const MOUSE_ENCODING: Record<Modes['mouseEncoding'], string> = {
  default: '',
  sgr: '\x1b[?1006h',
  sgrPixels: '\x1b[?1016h',
};

/**
 * Puts a fresh terminal widget into the modes that the running program has set. The alternate screen begins empty, so
 * it is for programs that draw themselves anew.
 */
export function modeRestoreSequence(modes: Modes, drawsAnew: boolean): string {
  // An encoding matters only while the mouse is tracked. Tracking "drag" with "sgr" gives
  // "\x1b[?1002h\x1b[?1006h"; with "none" both are left out.
  const tracksMouse = modes.mouseTrackingMode !== 'none';
  return [
    drawsAnew && modes.isAlternateScreen ? '\x1b[?1049h' : '',
    modes.applicationCursorKeysMode ? '\x1b[?1h' : '',
    modes.applicationKeypadMode ? '\x1b=' : '',
    modes.bracketedPasteMode ? '\x1b[?2004h' : '',
    modes.sendFocusMode ? '\x1b[?1004h' : '',
    MOUSE_TRACKING[modes.mouseTrackingMode],
    tracksMouse ? MOUSE_ENCODING[modes.mouseEncoding] : '',
    modes.isCursorHidden ? '\x1b[?25l' : '',
  ].join('');
}

/**
 * Without mouse or focus reports the result is empty and the screen stays untouched. Otherwise all
 * tracking modes and encodings go off at once, whichever was set, the cursor is shown, and the
 * screen is erased from the cursor down.
 */
export function cleanUpSequence({ mouseTrackingMode, sendFocusMode }: Modes): string {
  return mouseTrackingMode === 'none' && !sendFocusMode
    ? ''
    : '\x1b[?9;1000;1002;1003;1004;1006;1016l\x1b[?25h\x1b[J';
}
