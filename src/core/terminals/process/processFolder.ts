import { execFile } from 'node:child_process';
import { readlink } from 'node:fs/promises';

const LSOF_TIMEOUT_MS = 2000;

/** The folder that a process is in now; undefined where the system does not tell. */
export async function readProcessCwd(pid: number): Promise<string | undefined> {
  if (!Number.isInteger(pid) || pid <= 0) return undefined;
  if (process.platform === 'linux') return readlink(`/proc/${pid}/cwd`).catch(() => undefined);
  if (process.platform === 'darwin') return askLsof(pid);
  return undefined;
}

function askLsof(pid: number): Promise<string | undefined> {
  const args = ['-a', '-d', 'cwd', '-p', String(pid), '-Fn'];
  return new Promise((resolve) => {
    execFile('lsof', args, { timeout: LSOF_TIMEOUT_MS }, (error, stdout) => {
      const line = error ? undefined : stdout.split('\n').find((text) => text.startsWith('n'));
      resolve(line?.slice(1) || undefined);
    });
  });
}
