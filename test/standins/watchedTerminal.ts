import { setTimeout as sleep } from 'node:timers/promises';
import {
  type PseudoTerminalOptions,
  startPseudoTerminal,
} from '../../src/core/terminals/process/pseudoTerminal';

const QUIET_MS = 120;

/** A real terminal whose output a test can wait for. */
export class WatchedTerminal {
  output = '';
  exitCode: number | undefined;
  private readonly terminal;
  private seen = 0;
  private readonly waiting = new Set<() => void>();

  constructor(
    options: Partial<PseudoTerminalOptions> & Pick<PseudoTerminalOptions, 'file' | 'args' | 'env'>,
  ) {
    this.terminal = startPseudoTerminal({ cols: 100, rows: 30, cwd: '/', ...options });
    this.terminal.onData((text) => this.notice(() => (this.output += text)));
    this.terminal.onExit((code) => this.notice(() => (this.exitCode = code)));
  }

  type(text: string): void {
    this.terminal.write(text);
  }

  /** Waits for new output that matches; later waits look behind it. */
  async until(pattern: RegExp, timeoutMs = 60_000): Promise<RegExpExecArray> {
    const find = () => pattern.exec(this.output.slice(this.seen));
    const found = await this.wait(find, timeoutMs, String(pattern));
    this.seen += found.index + found[0].length;
    return found;
  }

  async ended(timeoutMs = 60_000): Promise<number> {
    return this.wait(
      () => (this.exitCode === undefined ? undefined : { code: this.exitCode }),
      timeoutMs,
      'its end',
    ).then(({ code }) => code);
  }

  /** Types once the program has said all it has to say, as a person would. */
  async answer(text: string): Promise<void> {
    for (let length = -1; length !== this.output.length; await sleep(QUIET_MS)) length = this.output.length;
    this.type(text);
  }

  close(): void {
    this.terminal.kill();
  }

  private notice(change: () => void): void {
    change();
    for (const look of this.waiting) look();
  }

  private wait<T>(find: () => T | null | undefined, timeoutMs: number, what: string): Promise<T> {
    return new Promise((resolve, reject) => {
      const end = () => {
        clearTimeout(timer);
        this.waiting.delete(look);
      };
      const look = () => {
        const found = find();
        if (!found) return;
        end();
        resolve(found);
      };
      const timer = setTimeout(() => {
        end();
        reject(new Error(`Waited for ${what} in ${JSON.stringify(this.output.slice(this.seen))}`));
      }, timeoutMs);
      this.waiting.add(look);
      look();
    });
  }
}
