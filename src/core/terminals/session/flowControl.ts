import type { PseudoTerminal } from '../process/pseudoTerminal';

/** Characters on the way from a program to whoever reads them. */
const TOO_MUCH = 1024 * 1024;
/** The rest lasts until the program prints again: with less, a window would run dry. */
const FEW_ENOUGH = 768 * 1024;

/** Holds a program back that prints faster than its readers can take it. */
export class FlowControl {
  private paused = false;

  constructor(
    private readonly terminal: PseudoTerminal,
    private readonly waiting: () => number,
  ) {}

  check(): void {
    const waiting = this.waiting();
    if (!this.paused && waiting > TOO_MUCH) {
      this.paused = true;
      this.terminal.pause();
    } else if (this.paused && waiting < FEW_ENOUGH) {
      this.paused = false;
      this.terminal.resume();
    }
  }
}
