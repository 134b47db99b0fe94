import type { BoundedLogProcess } from '../boundedLogProcess';
import type { TargetExecutionScope } from '../executionScope';
import { OWN_PROCESS, recordFailedRun } from './failures';
import { type Run, statusOf } from './run';

/** A program that the runner has started, from its start until another takes its place. */
export class Program {
  private readonly startedAtMs = Date.now();
  private stoppedAtIso: string | null = null;
  private stopRequested = false;
  private failureRecord: Promise<void> | undefined;

  constructor(
    private readonly scope: TargetExecutionScope,
    private readonly command: string,
    private readonly process: BoundedLogProcess,
  ) {
    process.killAtExit();
  }

  isRunning(): boolean {
    return this.process.poll() === null;
  }

  /** How it stands. Whoever learns that it has failed finds the failure in the debug context. */
  async observe(): Promise<Run> {
    const exitCode = this.process.poll();
    const running = exitCode === null;
    if (!running) this.stoppedAtIso ??= new Date().toISOString();
    const { command, startedAtMs, stoppedAtIso, stopRequested } = this;
    const pid = running ? this.process.pid : null;
    const run = { command, running, pid, startedAtMs, stoppedAtIso, stopRequested, exitCode };
    if (statusOf(run) === 'error') this.failureRecord ??= recordFailedRun(this.scope, run, OWN_PROCESS);
    await this.failureRecord;
    return run;
  }

  async stop(): Promise<void> {
    this.stopRequested = true;
    await this.end();
    this.stoppedAtIso = new Date().toISOString();
  }

  /** Ends what is left of it, such as a server that it has put into the background. */
  end(): Promise<void> {
    return this.process.end();
  }
}
