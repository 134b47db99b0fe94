/*
 * Finds the sandbox that works here by running a program that does nothing inside it, so one that
 * is installed but cannot start does not count. A platform without a probe, or a probe that does
 * not end with 0, gives `host_env_only`.
 */
import { runCommand } from '../../../node/process/runCommand';
import type { GateIsolationMode } from '../../../shared/autopilot/gates';

export const SANDBOX_EXEC = '/usr/bin/sandbox-exec';

const PROBES: Partial<Record<NodeJS.Platform, { mode: GateIsolationMode; command: string[] }>> = {
  darwin: {
    mode: 'macos_seatbelt',
    command: [SANDBOX_EXEC, '-p', '(version 1)(allow default)', '/usr/bin/true'],
  },
  linux: {
    mode: 'linux_bwrap',
    command: [
      'bwrap',
      '--ro-bind',
      '/',
      '/',
      '--unshare-pid',
      '--unshare-net',
      '--die-with-parent',
      '/bin/true',
    ],
  },
};

let cachedIsolationMode: Promise<GateIsolationMode> | undefined;

/** The sandbox that this machine offers. It is tried once in the life of the process. */
export function detectGateIsolationMode(): Promise<GateIsolationMode> {
  // The promise is kept, not its result, so callers that come while the probe still runs share it.
  cachedIsolationMode ??= probe();
  return cachedIsolationMode;
}

async function probe(): Promise<GateIsolationMode> {
  const sandbox = PROBES[process.platform];
  const works = sandbox && (await runCommand(sandbox.command, { timeout: 3 })).rc === 0;
  return works ? sandbox.mode : 'host_env_only';
}
