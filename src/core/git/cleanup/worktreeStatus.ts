import { join } from 'node:path';
import { mapLimited } from '../../../shared/mapLimited';
import { isPathInsideOrEqual, safeRealpath } from '../paths';
import { gitOutput, runGit } from '../runGit';
import { NO_WATCHER, readStatus } from '../status';
import { listWorktrees } from '../worktreeList';
import { countMarkedChanges, hasPausedOperation } from './hiddenChanges';
import { hasOwnCommits, THOROUGH } from './ownCommits';

export interface WorktreeStatusSummary {
  ok: boolean;
  /** Changed, staged and untracked entries, and what else holds work; never 0 when they could not be counted. */
  dirtyCount: number;
  /** What git ignores and a removal of the worktree would delete. */
  ignored: string[];
}

const STATUS = ['--untracked-files=normal', '--ignored=matching', '--ignore-submodules=none'];
const UNREADABLE: WorktreeStatusSummary = { ok: false, dirtyCount: 1, ignored: [] };
const CLONES_AT_ONCE = 4;

/**
 * Says whether a worktree can go. Other worktrees inside its folder, and clones with work of their own, count as
 * changes even where git ignores that folder: removing the outer one would delete them with everything uncommitted.
 */
export async function readWorktreeStatus(folder: string): Promise<WorktreeStatusSummary> {
  const [entries, listed, marked, gitFolder, repositories] = await Promise.all([
    readStatus(folder, STATUS, THOROUGH),
    listWorktrees(folder),
    countMarkedChanges(folder),
    gitOutput(folder, ['rev-parse', '--absolute-git-dir']),
    findInnerRepositories(folder),
  ]);
  if (!entries || !listed.ok || marked === undefined || !gitFolder || !repositories) return UNREADABLE;
  const root = safeRealpath(folder);
  const inner = listed.worktrees
    .map((worktree) => safeRealpath(worktree.path))
    .filter((path) => path !== root && isPathInsideOrEqual(path, root));
  const holdsInner = (path: string) =>
    inner.some((worktree) => isPathInsideOrEqual(worktree, `${root}/${path}`));
  const changes = entries.filter((entry) => entry.code !== '!!' && !holdsInner(entry.path));
  const clones = repositories.filter((path) => !inner.includes(safeRealpath(path)));
  const atWork = (await mapLimited(clones, CLONES_AT_ONCE, holdsWork)).filter(Boolean);
  const count = changes.length + inner.length + marked + atWork.length;
  return {
    ok: true,
    dirtyCount: count || Number(hasPausedOperation(gitFolder)),
    ignored: entries.filter((entry) => entry.code === '!!').map((entry) => entry.path),
  };
}

/** Whether a clone has anything that would be lost with its folder. */
export async function holdsWork(clone: string): Promise<boolean> {
  return (await readWorktreeStatus(clone)).dirtyCount > 0 || hasOwnCommits(clone);
}

/** A dry run of `git clean` names them, and passes quickly over all else that git ignores. */
async function findInnerRepositories(folder: string): Promise<string[] | undefined> {
  const run = await runGit(
    folder,
    [...NO_WATCHER, '-c', 'core.quotePath=false', 'clean', '--dry-run', '-dx'],
    THOROUGH,
  );
  const paths = Array.from(run.stdout.matchAll(/^Would skip repository (.+)$/gm), ([, path = '']) => path);
  return run.ok ? paths.map((path) => join(folder, unquoted(path))) : undefined;
}

const unquoted = (path: string) =>
  path.startsWith('"') ? path.slice(1, -1).replace(/\\(["\\])/g, '$1') : path;
