import { isPathInsideOrEqual, safeRealpath } from './paths';
import { runGit } from './runGit';
import { listWorktrees } from './worktreeList';

export interface WorktreeStatusSummary {
  ok: boolean;
  /** Changed, staged and untracked entries; never 0 when they could not be counted. */
  dirtyCount: number;
  /** What git ignores and a removal of the worktree would delete. */
  ignored: string[];
}

const CLEANUP_STATUS_TIMEOUT_MS = 30_000;
const UNREADABLE: WorktreeStatusSummary = { ok: false, dirtyCount: 1, ignored: [] };

/**
 * Says whether a worktree can go. Another worktree inside its folder counts as a change even where git ignores
 * that folder: removing the outer one would delete it with everything uncommitted.
 */
export async function readWorktreeStatus(folder: string): Promise<WorktreeStatusSummary> {
  const args = ['--untracked-files=normal', '--ignored=matching'];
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

export interface StatusEntry {
  /** Two letters, such as " M" or "??". */
  code: string;
  path: string;
}

/** The repository's own settings may name a program for this, which would run as soon as a project is shown. */
export const NO_WATCHER = ['-c', 'core.fsmonitor=false'];

/** What git status reports in a folder, without taking locks that an agent at work there may need. */
export async function readStatus(
  folder: string,
  args: string[],
  timeoutMs: number,
): Promise<StatusEntry[] | undefined> {
  const run = await runGit(
    folder,
    [...NO_WATCHER, '--no-optional-locks', 'status', '--porcelain=v1', '-z', ...args],
    { timeoutMs },
  );
  return run.ok ? parseStatus(run.stdout) : undefined;
}

export function parseStatus(text: string): StatusEntry[] {
  const entries: StatusEntry[] = [];
  const fields = text.split('\0').values();
  for (const field of fields) {
    if (field.length < 4) continue;
    const code = field.slice(0, 2);
    entries.push({ code, path: field.slice(3) });
    // A moved or copied file is followed by the place it came from.
    if (/[RC]/.test(code)) fields.next();
  }
  return entries;
}
