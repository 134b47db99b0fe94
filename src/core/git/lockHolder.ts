/** Whether a worktree is locked in the name of a process that is gone. */
export function detectDeadLockPid(lockReason: string | null): boolean {
  const pid = /\bpid\s+(\d+)/i.exec(lockReason ?? '')?.[1];
  return pid !== undefined && !isPidAlive(Number(pid));
}

export function isPidAlive(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0) return false;
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    // It runs, for another user.
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}
