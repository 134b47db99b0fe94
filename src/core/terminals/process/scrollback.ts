export const SCROLLBACK_CHARACTERS = 120_000;

const PART_CHARACTERS = 8192;

/** Normal screen, no mouse reports, everything else as a new terminal has it. The cursor stays where it is. */
const MODES_OFF = '\x1b[?47l\x1b[?1000;1002;1003;1006l\x1b[!p';

/** The last part of a terminal's raw output. */
export class Scrollback {
  /** In parts: cutting one long text at every chunk would copy it every time. */
  private parts: string[] = [''];
  private length = 0;

  append(chunk: string): void {
    const last = this.parts.at(-1) ?? '';
    if (last.length + chunk.length > PART_CHARACTERS) this.parts.push(chunk);
    else this.parts[this.parts.length - 1] = last + chunk;
    this.length += chunk.length;
    while (this.length - this.firstLength >= SCROLLBACK_CHARACTERS) {
      this.length -= this.firstLength;
      this.parts.shift();
    }
  }

  /** Goes on from the text of an earlier program, whose screen and modes end with it. */
  continueFrom(earlier: string): void {
    if (earlier) this.append(`${earlier}${MODES_OFF}${earlier.endsWith('\n') ? '' : '\r\n'}`);
  }

  get text(): string {
    return this.parts.join('').slice(-SCROLLBACK_CHARACTERS);
  }

  private get firstLength(): number {
    return this.parts[0]?.length ?? 0;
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
  /\x1bP[+$]q[^\x1b]*(?:\x1b\\)?/g, // capabilities and settings
  /\x1b\](?:1[0-9]|7501);[^\x07\x1b?]*\?[^\x07\x1b]*(?:\x07|\x1b\\)/g, // colours and status reports
  /\x1b\]4;[^\x07\x1b?]*\?[^\x07\x1b]*(?:\x07|\x1b\\)/g, // palette colours
  /\x1b\]7;[^\x07\x1b]*(?:\x07|\x1b\\)/g, // folders, which may be those of a server
  /\x1b\]52;[^\x07\x1b]*(?:\x07|\x1b\\)/g, // clipboard
  /\x1b\]633;kest-exit-[^\x07\x1b]*(?:\x07|\x1b\\)/g, // exit reports
];

export function sanitizeReplayScrollback(text: string | undefined): string {
  return NOT_REPLAYED.reduce((left, pattern) => left.replace(pattern, ''), text ?? '');
}
