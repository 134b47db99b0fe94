export const SCROLLBACK_CHARACTERS = 120_000;

/** The last part of a terminal's raw output. */
export class Scrollback {
  private kept = '';

  append(chunk: string): void {
    this.kept += chunk;
    // Cutting copies the text: not worth it at every chunk.
    if (this.kept.length > 2 * SCROLLBACK_CHARACTERS) this.kept = this.text;
  }

  get text(): string {
    return this.kept.slice(-SCROLLBACK_CHARACTERS);
  }
}

// A fresh terminal widget would answer old questions again, into a shell that did not ask, and repeat old
// changes of the clipboard. The patterns run in this order.
const NOT_REPLAYED = [
  /\x1b\[[>?=]?[\d;]*c/g, // device attributes
  /\x1b\[\??[\d;]*n/g, // device status
  /\x1b\[\??[\d;]*\$p/g, // modes
  /\x1b\[\?u/g, // keyboard flags
  /\x1b\[>[\d;]*q/g, // terminal version
  /\x1b\[(?:1[1-9]|2[01])(?:;[\d;]*)?t/g, // window size, position and title
  /\x1bP(?:\+q|\$q)[\s\S]*?\x1b\\/g, // capabilities and settings
  /\x1b\](?:1[0-9]|7501);[^\x07\x1b]*\?[^\x07\x1b]*(?:\x07|\x1b\\)/g, // colours and status reports
  /\x1b\]4;[^\x07\x1b]*\?[^\x07\x1b]*(?:\x07|\x1b\\)/g, // palette colours
  /\x1b\]52;[^\x07\x1b]*(?:\x07|\x1b\\)/g, // clipboard
  /\x1b\]633;kest-exit-[^\x07\x1b]*(?:\x07|\x1b\\)/g, // exit reports
];

export function sanitizeReplayScrollback(text: string | undefined): string {
  return NOT_REPLAYED.reduce((left, pattern) => left.replace(pattern, ''), text ?? '');
}
