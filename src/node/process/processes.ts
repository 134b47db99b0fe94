import { execFile } from 'node:child_process';

const TASKKILL_LIMIT_MS = 4_000;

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

/** Ends a process on Windows and all that it started. Resolves when that is done, or could not be. */
export function endWindowsTree(pid: number): Promise<void> {
  const options = { windowsHide: true, timeout: TASKKILL_LIMIT_MS };
  return new Promise((resolve) => {
    execFile('taskkill', ['/PID', String(pid), '/T', '/F'], options, () => resolve());
  });
}
