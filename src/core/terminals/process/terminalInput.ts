import { writeSync } from 'node:fs';

const PART_BYTES = 64 * 1024;
const PAUSE_MS = 4;
/** A program may leave its input unread for hours. */
const LONGEST_PAUSE_MS = 100;

/**
 * Keys on their way into a terminal. A terminal takes a few kilobytes; for the rest its program has to read first.
 * The library waits for that and keeps the whole application waiting, for ever when the terminal echoes what it
 * gets and nobody takes the echo.
 */
export class TerminalInput {
  /** On its way; what was typed since waits behind it. */
  private part = Buffer.alloc(0);
  private readonly later: Buffer[] = [];
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly fd: number,
    private readonly isOpen: () => boolean,
  ) {}

  write(text: string): void {
    this.later.push(Buffer.from(text));
    if (!this.timer) this.goOn();
  }

  private goOn(lastPause = PAUSE_MS): void {
    this.timer = undefined;
    if (this.part.length === 0) this.part = Buffer.concat(this.later.splice(0));
    const taken = this.isOpen() ? this.writePart() : this.part.length;
    this.part = this.part.subarray(taken);
    if (this.part.length + this.later.length === 0) return;
    const pause = taken > 0 ? PAUSE_MS : Math.min(2 * lastPause, LONGEST_PAUSE_MS);
    this.timer = setTimeout(() => this.goOn(pause), pause);
  }

  /** How much the terminal took. */
  private writePart(): number {
    try {
      return writeSync(this.fd, this.part, 0, Math.min(this.part.length, PART_BYTES));
    } catch {
      // It is full. When it is gone instead, the next turn notices.
      return 0;
    }
  }
}
