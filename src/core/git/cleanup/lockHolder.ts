import { isPidAlive } from '../../../node/process/processes';

/** Whether a worktree is locked in the name of a process that is gone. */
export function detectDeadLockPid(lockReason: string | null): boolean {
  const pid = /\bpid\s+(\d+)/i.exec(lockReason ?? '')?.[1];
  return pid !== undefined && !isPidAlive(Number(pid));
}
