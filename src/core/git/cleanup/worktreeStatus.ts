import { isPathInsideOrEqual, safeRealpath } from '../paths';
import { readStatus } from '../status';
import { listWorktrees } from '../worktreeList';

export interface WorktreeStatusSummary {
  ok: boolean;
  /** Changed, staged and untracked entries; never 0 when they could not be counted. */
  dirtyCount: number;
  /** What git ignores and a removal of the worktree would delete. */
  ignored: string[];
}

export const CLEANUP_STATUS_TIMEOUT_MS = 30_000;
const UNREADABLE: WorktreeStatusSummary = { ok: false, dirtyCount: 1, ignored: [] };

/**
 * Says whether a worktree can go. Another worktree inside its folder counts as a change even where git ignores
 * that folder: removing the outer one would delete it with everything uncommitted.
 */
export async function readWorktreeStatus(folder: string): Promise<WorktreeStatusSummary> {
  const args = ['--untracked-files=normal', '--ignored=matching', '--ignore-submodules=none'];
  const [entries, listed] = await Promise.all([
    readStatus(folder, args, CLEANUP_STATUS_TIMEOUT_MS),
    listWorktrees(folder),
  ]);
  if (!entries || !listed.ok) return UNREADABLE;
  const root = safeRealpath(folder);
  const inner = listed.worktrees
    .map((worktree) => safeRealpath(worktree.path))
    .filter((path) => path !== root && isPathInsideOrEqual(path, root));
  const holdsInner = (path: string) =>
    inner.some((worktree) => isPathInsideOrEqual(worktree, `${root}/${path}`));
  const changes = entries.filter((entry) => entry.code !== '!!' && !holdsInner(entry.path));
  return {
    ok: true,
    dirtyCount: changes.length + inner.length,
    ignored: entries.filter((entry) => entry.code === '!!').map((entry) => entry.path),
  };
}
