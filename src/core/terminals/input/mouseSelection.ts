import { isWholePaste } from '../../../shared/terminals/paste';
import { isTerminalReport } from './terminalReport';

const REPORT = /\x1b\[<(\d+);(\d+);(\d+)([Mm])/g;
const LEFT = 0;
const RIGHT = 2;
const BUTTON = 3;
const SHIFT = 4;
const MOTION = 32;
const WHEEL_OR_OTHER = 64 | 128;
const DOUBLE_CLICK_MS = 500;
/** Escape, the page keys, words and the ends of the conversation, and arrows with any key but Ctrl alone. */
const KEEPING_KEYS = /^(?:\x1b(?:[bf]|\[[56](?:;\d+)?~|\[1;(?!5[A-D])\d+[A-DFH])?)+$/;

interface Place {
  column: number;
  row: number;
}

/**
 * Whether the user has selected text in Claude Code, which follows the mouse itself and does not say so. Each rule is
 * one that Claude Code was seen to keep.
 */
export class MouseSelection {
  exists = false;
  private pressed: (Place & { button: number; at: number }) | undefined;

  /** Follows all that is written into the terminal. */
  note(data: string): void {
    if (!isTerminalReport(data)) this.exists &&= KEEPING_KEYS.test(data) || isWholePaste(data);
    else
      for (const [, code, column, row, end] of data.matchAll(REPORT))
        this.follow(Number(code), { column: Number(column), row: Number(row) }, end === 'm');
  }

  private follow(code: number, place: Place, isRelease: boolean): void {
    const button = code & BUTTON;
    if (code & WHEEL_OR_OTHER || (button !== LEFT && button !== RIGHT)) return;
    const { pressed } = this;
    const distance = pressed ? distanceOf(pressed, place) : Number.POSITIVE_INFINITY;
    const isSameButton = pressed?.button === button;
    if (isRelease) {
      if (button === RIGHT && isSameButton && distance === 0) this.exists = false;
    } else if (code & MOTION) {
      if (button === LEFT && isSameButton && distance > 0) this.exists = true;
    } else {
      const isDouble = isSameButton && distance <= 1 && Date.now() - pressed.at < DOUBLE_CLICK_MS;
      const isExtended = (code & SHIFT) !== 0 && pressed !== undefined;
      if (button === LEFT) this.exists = isDouble || isExtended;
      this.pressed = { ...place, button, at: Date.now() };
    }
  }
}

function distanceOf(one: Place, other: Place): number {
  return Math.max(Math.abs(one.column - other.column), Math.abs(one.row - other.row));
}
