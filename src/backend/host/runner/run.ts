import type { HostRun, HostRunStatus } from '../../../shared/answers/host';
import { _describe_exit_signal } from '../../debug/exitCodes';

/** One run of a target's program as it stands now, whoever has started it. */
export interface Run {
  command: string;
  running: boolean;
  pid: number | null;
  startedAtMs: number;
  stoppedAtIso: string | null;
  stopRequested: boolean;
  exitCode: number | null;
  /** It has failed in a way that no exit code tells; the text may be empty. */
  error?: string;
}

export function statusOf({ running, stopRequested, exitCode, error }: Run): HostRunStatus {
  if (running) return 'running';
  if (stopRequested) return 'stopped';
  return exitCode || error !== undefined ? 'error' : 'exited';
}

/** A run as answers show it; without one the target is stopped. */
export function describeRun(run: Run | undefined, command: string): HostRun {
  const live = run?.running ? run : undefined;
  const ended = live ? undefined : run;
  return {
    running: live !== undefined,
    status: run ? statusOf(run) : 'stopped',
    pid: live?.pid ?? null,
    command,
    started_at: run ? new Date(run.startedAtMs).toISOString() : null,
    stopped_at: ended?.stoppedAtIso ?? null,
    uptime_seconds: live ? Math.max(0, Math.round((Date.now() - live.startedAtMs) / 100) / 10) : 0,
    exit_code: ended?.exitCode ?? null,
    signal: _describe_exit_signal(ended?.exitCode) ?? null,
  };
}
