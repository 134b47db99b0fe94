import { existsSync } from 'node:fs';
import type { CleanGitLogItem } from '../../../shared/git/cleanGit';
import { say, t } from '../../../shared/language';
import { isPathInsideOrEqual, safeRealpath } from '../paths';
import { type GitRunResult, runGit } from '../runGit';
import { listWorktrees, type WorktreePorcelainEntry } from '../worktreeList';
import { isLastHolder } from './staleWorktree';
import { readWorktreeStatus } from './worktreeStatus';

type Outcome = Pick<CleanGitLogItem, 'ok' | 'message'>;
type TerminalCwds = () => Promise<Iterable<string>>;

const REMOVE_TIMEOUT_MS = 300_000;

/** Removes a worktree, unless it is protected, in use, or holds work that the user has not been shown. */
export async function removeWorktree(
  repoRoot: string,
  folder: string,
  shownHead: string | undefined,
  terminalCwds: TerminalCwds = async () => [],
): Promise<Outcome & { target: string; wasMissing?: true }> {
  const { worktrees } = await listWorktrees(repoRoot);
  const isFolder = (path: string) => safeRealpath(path) === safeRealpath(folder);
  const skip = (message: string) => ({ target: folder, ...refusal(message) });
  if (isFolder(repoRoot) || isFolder(worktrees[0]?.path ?? repoRoot))
    return skip(t('gitClean.protectedSkip'));
  const entry = worktrees.find(({ path }) => isFolder(path));
  if (!entry) return skip(t('gitClean.unregistered'));
  if (entry.locked) return skip(t('gitClean.lockedSkip'));
  if (hasMoved(entry, shownHead)) return skip(t('gitClean.headMoved'));

  const target = entry.path;
  if (existsSync(target)) return { target, ...(await removeFolder(repoRoot, target, terminalCwds)) };
  const run = await runGit(repoRoot, ['worktree', 'remove', '--', target]);
  return {
    target,
    wasMissing: true,
    ...outcomeOf(run, t('gitClean.prunedMissing'), t('gitClean.pruneFailed')),
  };
}

/**
 * Forgets all worktrees whose folders are gone. Git takes them all or none, so it is not asked while one of them is
 * the last way to commits that the user did not give up. `chosen` holds each chosen folder with the commit shown.
 */
export async function pruneWorktrees(
  repoRoot: string,
  chosen: ReadonlyMap<string, string | undefined>,
): Promise<Outcome> {
  for (const entry of (await listWorktrees(repoRoot)).worktrees) {
    const isGivenUp = chosen.has(entry.path) && !hasMoved(entry, chosen.get(entry.path));
    if (entry.prunable && !isGivenUp && (await isLastHolder(repoRoot, entry))) {
      const { path } = entry;
      return refusal(
        say('Skipped: pruning would also forget {path}, which holds work that is nowhere else.', { path }),
      );
    }
  }
  const run = await runGit(repoRoot, ['worktree', 'prune', '-v']);
  return outcomeOf(
    run,
    run.stdout.trim() || run.stderr.trim() || t('gitClean.pruned'),
    t('gitClean.pruneCommandFailed'),
  );
}

/** New commits on a branch stay with the branch; without one they would go with the worktree. */
const hasMoved = ({ detached, head }: WorktreePorcelainEntry, shownHead: string | undefined) =>
  detached && !!shownHead && head !== shownHead;

async function removeFolder(repoRoot: string, folder: string, terminalCwds: TerminalCwds): Promise<Outcome> {
  const remove = async (flags: string[], holdsWork: boolean): Promise<Outcome> => {
    if ([...(await terminalCwds())].some((cwd) => isPathInsideOrEqual(cwd, folder))) {
      return refusal(t('gitClean.terminalSkip'));
    }
    if (holdsWork) return refusal(t('gitClean.dirtyAbort'));
    const run = await runGit(repoRoot, ['worktree', 'remove', ...flags, '--', folder], {
      timeoutMs: REMOVE_TIMEOUT_MS,
    });
    return outcomeOf(run, t('gitClean.removed'), t('gitClean.removeFailed'));
  };
  const isDirty = async () => (await readWorktreeStatus(folder)).dirtyCount > 0;

  const plain = await remove([], await isDirty());
  // Git removes a worktree with submodules only by force, and then checks nothing itself.
  if (plain.ok || !/containing submodules/i.test(plain.message)) return plain;
  return remove(['--force'], await isDirty());
}

const refusal = (message: string): Outcome => ({ ok: false, message });

const outcomeOf = ({ ok, stderr }: GitRunResult, success: string, failure: string): Outcome => ({
  ok,
  message: ok ? success : stderr.trim() || failure,
});
