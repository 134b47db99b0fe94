/*
 * Finds the folder a process is in, through /proc on Linux and lsof on macOS.
 */
import { readlink } from 'node:fs/promises';
import { runCommand } from '../../../node/process/runCommand';

const LSOF_TIMEOUT_S = 2;

/** The folder that a process is in now; undefined where the system does not tell. */
export async function readProcessCwd(pid: number): Promise<string | undefined> {
  if (!Number.isInteger(pid) || pid <= 0) return undefined;
  if (process.platform === 'linux') return readlink(`/proc/${pid}/cwd`).catch(() => undefined);
  if (process.platform === 'darwin') return askLsof(pid);
  return undefined;
}

async function askLsof(pid: number): Promise<string | undefined> {
  // With -a both conditions must hold, so lsof lists just this process's cwd entry.
  const args = ['-a', '-d', 'cwd', '-p', String(pid), '-Fn'];
  const { rc, stdout } = await runCommand(['lsof', ...args], { timeout: LSOF_TIMEOUT_S });
  const line = rc === 0 ? stdout.split('\n').find((text) => text.startsWith('n')) : undefined;
  // The name field starts with "n": "n/tmp" gives "/tmp", and a bare "n" gives undefined.
  return line?.slice(1) || undefined;
}
