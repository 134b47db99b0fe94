import type { ChildProcess } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { endWindowsTree, isPidAlive } from '../../node/process/processes';
import { atExit } from './atExit';
import { PumpGroup, send } from './logPump/pumpGroup';
import { type LogPumpStatus, readStatus, removeStatus } from './logPump/status';
import type { ToldAddress } from './output/findInOutput';

/** How long the pump may take to tell the end of a program that is gone. */
const LAST_WORDS_MS = 1500;
/** How long a program may take to end when it is asked to. */
const GOODBYE_MS = 2500;
const KILL_MS = 1500;
const LOOK_AGAIN_MS = 20;
/** How long a busy computer may take to start a program. */
const START_MS = 10_000;
const REPORT_STEP_MS = 8;

/** A program that runs on its own behind the log pump, which reports through a file. */
export class BoundedLogProcess {
  private exitCode: number | null = null;
  private last: LogPumpStatus | undefined;
  private goneSince: number | undefined;
  private readonly group: PumpGroup;
  private ending: Promise<void> | undefined;

  constructor(
    private readonly pump: ChildProcess,
    readonly statusFile: string,
    readonly logFile: string,
  ) {
    this.group = new PumpGroup(pump.pid, () => this.isPumpRunning());
    // Its last report is read, also when nobody asks any more, and not left behind.
    pump.once('exit', () => {
      this.poll();
      this.cleanupStatusFiles();
      this.group.isAlive();
    });
  }

  /** The program's process id; the pump's until the program's is known. */
  get pid(): number {
    return this.status()?.pid ?? this.pumpPid ?? 0;
  }

  get toldAddress(): ToldAddress | undefined {
    return this.status()?.address;
  }

  get pumpPid(): number | null {
    return this.pump.pid ?? null;
  }

  /** Resolves when the program is known to have started, or to have failed to: before that, nothing seems wrong. */
  async reported(limitMs = START_MS): Promise<void> {
    const deadline = performance.now() + limitMs;
    const hasReported = () => this.status() !== undefined || !this.isPumpRunning();
    while (!hasReported() && performance.now() < deadline) await wait(REPORT_STEP_MS);
  }

  /** Whether nothing of it is left, also none of the programs that it started in its group. */
  isOver(): boolean {
    return this.poll() !== null && !this.isPumpRunning() && !this.group.isAlive();
  }

  /** The exit code once the program has ended; 1 when nobody could tell it. */
  poll(): number | null {
    if (this.exitCode !== null) return this.exitCode;
    const status = this.status();
    const code = status?.exited ? (status.exitCode ?? 1) : this.codeWithoutReport(status);
    if (code === null) return null;
    this.exitCode = code;
    this.cleanupStatusFiles();
    return code;
  }

  terminate(): Promise<void> {
    return this.kill('SIGTERM');
  }

  /** Asks the program to end, and ends it when it does not. It is asked once: a second signal would cut its goodbye short. */
  end(): Promise<void> {
    this.ending ??= this.signalAndWait('SIGTERM', GOODBYE_MS).then(() =>
      this.signalAndWait('SIGKILL', KILL_MS),
    );
    return this.ending;
  }

  /** It does not outlive this process, unless that is killed. */
  killAtExit(): void {
    if (this.isPumpRunning())
      this.pump.once(
        'exit',
        atExit(() => void this.kill('SIGKILL')),
      );
  }

  /** Sends a signal to the program and all that it started in its group. On Windows they are always ended at once. */
  async kill(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    const pids = this.pidsStillOurs();
    if (process.platform === 'win32') {
      for (const pid of pids) await endWindowsTree(pid);
      return;
    }
    if (this.group.signal(signal)) return;
    // Without the pump the id of a program that has left the group may be another's by now.
    if (this.isPumpRunning()) for (const pid of pids) send(pid, signal);
  }

  cleanupStatusFiles(): void {
    removeStatus(this.statusFile);
  }

  private async signalAndWait(signal: NodeJS.Signals, limitMs: number): Promise<void> {
    if (this.isOver()) return;
    await this.kill(signal);
    const deadline = performance.now() + limitMs;
    while (!this.isOver() && performance.now() < deadline) await wait(LOOK_AGAIN_MS);
  }

  private status(): LogPumpStatus | undefined {
    this.last = readStatus(this.statusFile) ?? this.last;
    return this.last;
  }

  private isPumpRunning(): boolean {
    return this.pump.pid !== undefined && this.pump.exitCode === null && this.pump.signalCode === null;
  }

  private codeWithoutReport(status: LogPumpStatus | undefined): number | null {
    if (!this.isPumpRunning()) return status?.exitCode ?? (this.pump.exitCode || 1);
    if (!status?.pid || isStillAlive(status)) return null;
    // Something that the program started may still hold its output open; the pump waits for that.
    this.goneSince ??= Date.now();
    return Date.now() - this.goneSince < LAST_WORDS_MS ? null : (status.exitCode ?? 1);
  }

  /** Ids are given away again. One is ours while the pump runs, whose child the program is, or while its end is unknown. */
  private pidsStillOurs(): number[] {
    const status = this.status();
    const program = status?.pid && isStillAlive(status) ? [status.pid] : [];
    return this.isPumpRunning() && this.pumpPid ? [...program, this.pumpPid] : program;
  }
}

/** Once its end has been told, its id may be another's. */
const isStillAlive = ({ pid, exitCode }: LogPumpStatus) =>
  exitCode === null && pid !== null && isPidAlive(pid);
