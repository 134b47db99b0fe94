import { isTerminalReport } from './terminalReport';

const REPORT = /\x1b\[<(\d+);(\d+;\d+)([Mm])/g;
const OTHER_BUTTON = 3;
const MOTION_OR_WHEEL = 32 | 64;
const DOUBLE_CLICK_MS = 400;

/** Whether the user has selected text in a program that follows the mouse itself, as far as the mouse tells. */
export class MouseSelection {
  exists = false;
  private pressedAt = '';
  private lastPress = Number.NEGATIVE_INFINITY;

  /** Follows all that is written into the terminal: a key takes the selection away. */
  note(data: string): void {
    if (!isTerminalReport(data)) this.exists = false;
    else
      for (const [, code, place = '', end] of data.matchAll(REPORT)) {
        if (Number(code) & (MOTION_OR_WHEEL | OTHER_BUTTON)) continue;
        if (end === 'M') this.press(place);
        else this.exists ||= place !== this.pressedAt;
      }
  }

  private press(place: string): void {
    this.exists = place === this.pressedAt && Date.now() - this.lastPress < DOUBLE_CLICK_MS;
    this.pressedAt = place;
    this.lastPress = Date.now();
  }
}
