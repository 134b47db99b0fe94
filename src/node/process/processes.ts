import { once } from 'node:events';
import { readdir, readFile } from 'node:fs/promises';
import { mapLimited } from '../../shared/mapLimited';
import { spawnChild } from './spawnChild';

const TASKKILL_LIMIT_MS = 4_000;
const FILES_AT_ONCE = 16;

/** Whether a process runs, be it another user's. */
export function isPidAlive(pid: number | null | undefined): boolean {
  if (!pid || !Number.isInteger(pid) || pid < 0) return false;
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}

export function signalProcess(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It has ended by itself.
  }
}

/** Ends a process on Windows and all that it started. Resolves when that is done, or could not be. */
export async function endWindowsTree(pid: number): Promise<void> {
  const options = { stdio: 'ignore', windowsHide: true, timeout: TASKKILL_LIMIT_MS } as const;
  await once(spawnChild('taskkill', ['/PID', String(pid), '/T', '/F'], options), 'exit').catch(() => {});
}

export interface RunningProcess {
  pid: number;
  parent: number;
  /** The process that leads the session; in a terminal that is the shell. */
  session?: number;
}

/** Those that have not ended. Only Linux lists them this way; elsewhere there are none. */
export async function readProcesses(): Promise<RunningProcess[]> {
  const pids = (await readdir('/proc').catch(() => [])).filter((name) => /^\d+$/.test(name));
  const read = async (pid: string) => {
    const stat = await readFile(`/proc/${pid}/stat`, 'latin1').catch(() => '');
    const [state, parent, , session] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
    const hasEnded = !state || state === 'Z';
    return hasEnded ? [] : [{ pid: Number(pid), parent: Number(parent), session: Number(session) }];
  };
  return (await mapLimited(pids, FILES_AT_ONCE, read)).flat();
}
