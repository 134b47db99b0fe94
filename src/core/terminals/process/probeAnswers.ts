import { OSC_7501_REPLY } from '../monitor/signals/osc7501';
import type { PseudoTerminal } from './pseudoTerminal';

const INTERVAL_MS = 50;

/** Answers a program that asks whether its status reports are understood, once for a burst of questions. */
export class ProbeAnswers {
  private lastAt = 0;

  constructor(private readonly terminal: PseudoTerminal) {}

  send(): void {
    const now = Date.now();
    if (now - this.lastAt < INTERVAL_MS) return;
    this.lastAt = now;
    this.terminal.write(OSC_7501_REPLY);
  }
}
