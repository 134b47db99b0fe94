import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { endWindowsTree, isPidAlive } from '../../../node/process/processes';
import { runCommand } from '../../../node/process/runCommand';
import { SCOPE_VARIABLE } from './gateEnvironment';

export const ABORT_GRACE_MS = 3000;
const AFTER_KILL_MS = 2000;
const LOOK_AGAIN_MS = 60;

/**
 * Ends a gate's process group and, given the scope id, what has left the group but kept its environment. Never
 * fails, and gives up after its time.
 */
export async function terminateProcessScope(
  child: ChildProcess,
  scopeId: string | undefined,
  graceMs = ABORT_GRACE_MS,
): Promise<void> {
  const { pid } = child;
  if (!pid) return;
  if (process.platform === 'win32') {
    await waitUntil(Math.max(graceMs, AFTER_KILL_MS), async () => {
      if (isPidAlive(pid)) await endWindowsTree(pid);
      return !isPidAlive(pid);
    });
    return;
  }
  // `kill` does nothing once the child has gone, when its id may be another's.
  if (!send(-pid, 'SIGTERM')) child.kill('SIGTERM');
  if (await waitUntil(graceMs, async () => (await listRemaining(pid, scopeId)).length === 0)) return;
  await waitUntil(AFTER_KILL_MS, async () => {
    send(-pid, 'SIGKILL');
    const remaining = await listRemaining(pid, scopeId);
    for (const target of remaining) send(target, 'SIGKILL');
    return remaining.length === 0;
  });
}

async function waitUntil(limitMs: number, isDone: () => Promise<boolean>): Promise<boolean> {
  const deadline = performance.now() + limitMs;
  while (!(await isDone())) {
    if (performance.now() >= deadline) return false;
    await sleep(LOOK_AGAIN_MS);
  }
  return true;
}

/** What is still to be signalled. The dead that nobody has collected yet keep a group alive, but do not count. */
async function listRemaining(group: number, scopeId: string | undefined): Promise<number[]> {
  if (!scopeId && !send(-group, 0)) return [];
  const columns = scopeId ? ['axeww', '-o', 'pid=,pgid=,stat=,command='] : ['ax', '-o', 'pid=,pgid=,stat='];
  const { rc, stdout } = await runCommand(['ps', ...columns], { timeout: 3 });
  if (rc !== 0) return send(-group, 0) ? [-group] : [];
  return stdout.split('\n').flatMap((line) => {
    const [, pid, pgid, state] = /^\s*(\d+)\s+(\d+)\s+(\S)/.exec(line) ?? [];
    const belongs = Number(pgid) === group || (scopeId && line.includes(`${SCOPE_VARIABLE}=${scopeId}`));
    return pid && belongs && state !== 'Z' && Number(pid) !== process.pid ? [Number(pid)] : [];
  });
}

/** False when nobody is there. A negative id names a group. */
function send(target: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(target, signal);
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}
