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
  private waiting = Buffer.alloc(0);
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly fd: number,
    private readonly isOpen: () => boolean,
  ) {}

  write(text: string): void {
    this.waiting = Buffer.concat([this.waiting, Buffer.from(text)]);
    if (!this.timer) this.goOn();
  }

  private goOn(lastPause = PAUSE_MS): void {
    this.timer = undefined;
    const taken = this.isOpen() ? this.writePart() : this.waiting.length;
    this.waiting = this.waiting.subarray(taken);
    if (this.waiting.length === 0) return;
    const pause = taken > 0 ? PAUSE_MS : Math.min(2 * lastPause, LONGEST_PAUSE_MS);
    this.timer = setTimeout(() => this.goOn(pause), pause);
  }

  /** How much the terminal took. */
  private writePart(): number {
    try {
      return writeSync(this.fd, this.waiting, 0, Math.min(this.waiting.length, PART_BYTES));
    } catch {
      // It is full. When it is gone instead, the next turn notices.
      return 0;
    }
  }
}
