import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { mapLimited } from '../../../shared/mapLimited';
import { isPathInsideOrEqual, safeRealpath } from '../paths';
import { gitOutput, runGit } from '../runGit';
import { NO_WATCHER, readStatus, type StatusEntry } from '../status';
import { listWorktrees } from '../worktreeList';
import { countMarkedChanges, hasPausedOperation, readIndex } from './hiddenChanges';
import { hasOwnCommits, THOROUGH } from './ownCommits';
import { clonesHoldCommits, submodulesIn } from './submodules';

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
const MOST_NAMED = 50;

/**
 * Says whether a worktree can go. Other worktrees inside its folder, and clones and submodules with work of their own,
 * count as changes even where git status leaves them out: removing the outer one would delete them too.
 */
export async function readWorktreeStatus(
  folder: string,
  worktrees = listWorktrees(folder),
): Promise<WorktreeStatusSummary> {
  const status = readStatus(folder, STATUS, THOROUGH);
  const [entries, listed, index, gitFolder, buried] = await Promise.all([
    status,
    worktrees,
    readIndex(folder),
    gitOutput(folder, ['rev-parse', '--absolute-git-dir']),
    status.then((found) => findBuriedRepositories(folder, found ?? [])),
  ]);
  const marked = index && (await countMarkedChanges(folder, index));
  if (!entries || !listed.ok || !index || marked === undefined || !gitFolder || !buried) return UNREADABLE;
  const root = safeRealpath(folder);
  const inner = listed.worktrees
    .map((worktree) => safeRealpath(worktree.path))
    .filter((path) => path !== root && isPathInsideOrEqual(path, root));
  const holdsInner = (path: string) =>
    inner.some((worktree) => isPathInsideOrEqual(worktree, `${root}/${path}`));
  const changes = entries.filter((entry) => entry.code !== '!!' && !holdsInner(entry.path));
  const ignored = entries.filter((entry) => entry.code === '!!').map((entry) => entry.path);

  const told = [...inner, ...changes.map((entry) => resolve(root, entry.path))];
  // A link, which git lists without a slash, goes without what it leads to.
  const folders = [...buried, ...ignored.filter((path) => path.endsWith('/')), ...submodulesIn(index)];
  const isClone = (path: string) => !told.includes(path) && existsSync(join(path, '.git'));
  const clones = new Set(folders.map((path) => resolve(root, path)).filter(isClone));
  const atWork = (await mapLimited([...clones], CLONES_AT_ONCE, holdsWork)).filter(Boolean);
  const count = changes.length + inner.length + marked + atWork.length;
  const holdsMore = async () => hasPausedOperation(gitFolder) || clonesHoldCommits(gitFolder);
  return { ok: true, dirtyCount: count || Number(await holdsMore()), ignored };
}

/** Whether a clone has anything that would be lost with its folder. */
async function holdsWork(clone: string): Promise<boolean> {
  return (await readWorktreeStatus(clone)).dirtyCount > 0 || hasOwnCommits(clone);
}

/**
 * The clones somewhere below folders that git does not follow. A dry run of `git clean` names them, and passes quickly
 * over all else there.
 */
async function findBuriedRepositories(folder: string, status: StatusEntry[]): Promise<string[] | undefined> {
  const folders = status.filter(({ code, path }) => /^(!!|\?\?)$/.test(code) && path.endsWith('/'));
  if (folders.length === 0) return [];
  const paths = folders.map(({ path }) => path);
  // A name that is no UTF-8 cannot be given back to git, nor can more names than a command line holds.
  const canName = paths.length <= MOST_NAMED && !paths.some((path) => path.includes('\uFFFD'));
  const settings = [...NO_WATCHER, '-c', 'core.quotePath=false', '--literal-pathspecs'];
  const clean = ['clean', '--dry-run', '-dx', '--', ...(canName ? paths : [])];
  const run = await runGit(folder, [...settings, ...clean], THOROUGH);
  const found = Array.from(run.stdout.matchAll(/^Would skip repository (.+)$/gm), ([, path = '']) => path);
  return run.ok ? found.map(unquoted) : undefined;
}

const unquoted = (path: string) =>
  path.startsWith('"') ? path.slice(1, -1).replace(/\\(["\\])/g, '$1') : path;
