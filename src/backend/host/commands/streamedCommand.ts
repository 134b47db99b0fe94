import type { ChildProcess } from 'node:child_process';
import { endGroup, killGroup, spawnGroup } from '../../../node/process/childGroup';
import { atExit } from '../atExit';

/** How long what a command has left behind may hold its outputs open. */
const DRAIN_MS = 150;

export type Stream = 'stdout' | 'stderr';

export interface CommandEnd {
  /** Null when a signal ended it, or it never started. */
  code: number | null;
  /** Why it could not start. */
  error?: Error;
}

/** A command in a process group of its own, whose output is told as it comes and kept nowhere. */
export class StreamedCommand {
  readonly ended: Promise<CommandEnd>;
  private readonly child: ChildProcess;
  private stopping: Promise<void> | undefined;

  /** Fails when the system refuses the command as it is written. */
  constructor(
    [program = '', ...args]: readonly string[],
    place: { cwd: string; env: NodeJS.ProcessEnv },
    onText: (text: string, stream: Stream) => void,
  ) {
    this.child = spawnGroup(program, args, {
      ...place,
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsVerbatimArguments: true,
    });
    for (const stream of ['stdout', 'stderr'] as const) {
      this.child[stream]?.setEncoding('utf8').on('data', (text: string) => onText(text, stream));
    }
    this.ended = this.waitForEnd().finally(atExit(() => this.kill()));
  }

  /** Asks it to end, and ends what is left of it after that time. */
  stop(graceMs: number): void {
    this.stopping ??= endGroup(this.child, graceMs);
  }

  /** Ends all that is left in its group. */
  kill(): void {
    killGroup(this.child);
  }

  private async waitForEnd(): Promise<CommandEnd> {
    const { child } = this;
    let drain: NodeJS.Timeout | undefined;
    child.once('exit', () => {
      drain = setTimeout(() => void this.closeOutputs(), DRAIN_MS);
    });
    const end = await new Promise<CommandEnd>((resolve) => {
      child.on('error', (error) => resolve({ code: null, error }));
      child.once('close', (code) => resolve({ code }));
    });
    clearTimeout(drain);
    await this.stopping;
    return end;
  }

  private async closeOutputs(): Promise<void> {
    // The shell goes at once when it is asked to; what it has started still has its time to tidy up.
    await this.stopping;
    this.kill();
    // One more turn of the loop reads what has arrived already.
    setImmediate(() => {
      this.child.stdout?.destroy();
      this.child.stderr?.destroy();
    });
  }
}
