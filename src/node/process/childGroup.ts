import type { ChildProcess, SpawnOptions } from 'node:child_process';
import { constants } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { endWindowsTree, readProcesses, signalProcess } from './processes';
import { spawnChild } from './spawnChild';

const LOOK_AGAIN_MS = 25;

const running = new Set<ChildProcess>();
let mayStart = true;

/** Starts a program as the head of its own process group, so that all that it starts can be ended with it. */
export function spawnGroup(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  if (!mayStart) throw new Error('No command is started any more: this process is ending.');
  const child = spawnChild(program, args, {
    ...options,
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  running.add(child);
  child.once('close', () => running.delete(child));
  child.once('error', () => {
    if (child.pid === undefined) running.delete(child);
  });
  return child;
}

/** Ends a program and everything that it started. */
export function killGroup(child: ChildProcess, signal: NodeJS.Signals = 'SIGKILL'): void {
  if (child.pid === undefined) return;
  if (process.platform === 'win32') {
    // Its id may be another's by now, and what it started is not found without it.
    if (child.exitCode !== null || child.signalCode !== null) return;
    void endWindowsTree(child.pid).then(() => child.kill('SIGKILL'));
    return;
  }
  signalGroup(child.pid, signal);
}

/** The same, with those that it gave a group of their own, as a debugger does with its program. */
export async function killSession(child: ChildProcess): Promise<void> {
  killGroup(child);
  for (const { pid, session } of await readProcesses()) {
    if (session === child.pid) signalProcess(pid, 'SIGKILL');
  }
}

/** Asks a program and everything that it started to end, and ends what is left after that time. */
export async function endGroup(child: ChildProcess, graceMs: number): Promise<void> {
  const { pid } = child;
  if (pid !== undefined && process.platform !== 'win32' && signalGroup(pid, 'SIGTERM')) {
    const deadline = performance.now() + graceMs;
    while (performance.now() < deadline) {
      await sleep(LOOK_AGAIN_MS);
      if (!signalGroup(pid, 0)) return;
    }
  }
  killGroup(child);
}

/** False when the group has ended. */
function signalGroup(pid: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-pid, signal);
  } catch {
    return false;
  }
}

/** Ends every command that still runs and starts no new ones: what waits for its turn would outlive this process. */
export function endAllGroups(): void {
  mayStart = false;
  for (const child of running) killGroup(child);
}

/** For a program of the command line: its commands run in groups which an interrupt at the terminal does not reach. */
export function endChildrenOnSignals(): void {
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      endAllGroups();
      process.exit(128 + constants.signals[signal]);
    });
  }
}
