import { writeSync } from 'node:fs';

const PART_BYTES = 64 * 1024;
const PAUSE_MS = 4;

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

  private goOn(): void {
    this.timer = undefined;
    this.waiting = this.isOpen() ? this.waiting.subarray(this.writePart()) : Buffer.alloc(0);
    if (this.waiting.length > 0) this.timer = setTimeout(() => this.goOn(), PAUSE_MS);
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
