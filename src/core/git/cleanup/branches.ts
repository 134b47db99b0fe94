/*
 * Decides which local branches a clean-up may offer, and deletes one on request. The caller takes
 * the branches from listBranches, finds out how their heads were merged, and gives both to
 * branchRow, which answers with a row or with nothing. deleteBranch relies on no earlier row: it
 * resolves the head and tests the merge again before it calls git. Both ask isProtected, so the
 * current branch and the lasting ones are neither offered nor deleted.
 */
import { basename } from 'node:path';
import type { CleanGitBranch, CleanGitLogItem, CleanGitWorktree } from '../../../shared/git/cleanGit';
import { t } from '../../../shared/language';
import { gitOutput, runGit } from '../runGit';
import { checkMergedIntoBase, type Merge, mergeKindOf } from './merged';

interface Repository {
  repoRoot: string;
  baseRef: string;
  currentBranch: string;
}

/** What was found out about all branches at once. */
interface Scanned {
  /**
   * Keyed by the full commit hash, so branches with the same head share one finding.
   */
  merged: ReadonlyMap<string, Merge>;
  /**
   * Full ref names, such as "refs/heads/topic".
   */
  newBranches: ReadonlySet<string>;
}

interface LocalBranch extends Pick<CleanGitBranch, 'name' | 'shortHead' | 'upstream' | 'upstreamGone'> {
  head: string;
}

const PROTECTED_BRANCH_NAMES = ['main', 'master', 'develop', 'trunk'];
// The short name of a branch is "heads/x" when a tag is called x too.
const FIELDS = ['refname:lstrip=2', 'objectname:short', 'objectname', 'upstream:short', 'upstream:track'];

/**
 * Empty on a detached HEAD, where git prints nothing, and when git gives no answer.
 */
export async function currentBranchOf(repoRoot: string): Promise<string> {
  return (await gitOutput(repoRoot, ['branch', '--show-current'])) ?? '';
}

export async function listBranches(repoRoot: string): Promise<LocalBranch[]> {
  const format = `--format=${FIELDS.map((field) => `%(${field})`).join('\t')}`;
  const lines = (await gitOutput(repoRoot, ['for-each-ref', 'refs/heads', format]))?.split('\n') ?? [];
  return lines.map((line) => {
    // A ref name can hold no tab, so the split keeps the fields whole. A branch without an
    // upstream has two empty fields at the end, which become null and false.
    const [name = '', shortHead = '', head = '', upstream, track = ''] = line.split('\t');
    return { name, shortHead, head, upstream: upstream || null, upstreamGone: track.includes('[gone]') };
  });
}

/** Undefined for a branch that has to stay. */
export function branchRow(
  { head, ...branch }: LocalBranch,
  worktrees: readonly CleanGitWorktree[],
  repository: Repository & Scanned,
): CleanGitBranch | undefined {
  const { name, upstream, upstreamGone } = branch;
  const { baseRef: ref, merged: found, newBranches } = repository;
  const holders = worktrees.filter((worktree) => worktree.branch === name);
  if (isProtected(name, repository) || holders.some(({ removable }) => !removable)) return undefined;
  const merge = found.get(head);
  // Worktree heads are searched for squashed merges too, so a branch can be found "squashed" while
  // its upstream still exists or was never set. Such a branch stays.
  const mergeKind = merge === 'squashed' && !upstreamGone ? undefined : mergeKindOf(merge);
  if (!mergeKind) return undefined;

  const [worktree] = holders;
  // A branch without commits of its own is an ancestor of the base as well. It is listed, but not
  // recommended, as work on it may be about to start.
  const isNew = mergeKind === 'ancestor' && newBranches.has(`refs/heads/${name}`);
  const merged =
    mergeKind === 'ancestor' ? t('gitClean.mergedBranch', { ref }) : t('gitClean.squashedBranch', { ref });
  const details = [
    isNew ? t('gitClean.newBranch') : merged,
    upstreamGone && upstream && t('gitClean.upstreamGone', { ref: upstream }),
    worktree && t('gitClean.checkedOut', { path: basename(worktree.path) }),
  ];
  return {
    ...branch,
    mergeKind,
    checkedOutInWorktree: worktree?.path ?? null,
    removable: true,
    recommended: !isNew && (worktree?.recommended ?? true),
    detail: details.filter(Boolean).join(' · '),
  };
}

/** Deletes a branch, if it is merged as it stands now. */
export async function deleteBranch(
  name: string,
  repository: Repository,
): Promise<Pick<CleanGitLogItem, 'ok' | 'message'>> {
  const { repoRoot, baseRef } = repository;
  const refuse = (message: string) => ({ ok: false, message });
  // Git would take a name such as "-D" for an option.
  if (!name || name.startsWith('-') || isProtected(name, repository)) return refuse(t('gitClean.branchSkip'));
  // The full ref keeps a tag of the same name from being resolved instead.
  const head = await gitOutput(repoRoot, ['rev-parse', '--verify', `refs/heads/${name}`]);
  if (!head) return refuse(t('gitClean.branchMissing'));
  if (!(await checkMergedIntoBase(repoRoot, head, baseRef, true))) {
    return refuse(t('gitClean.branchUnmerged', { branch: name, ref: baseRef }));
  }
  let run = await runGit(repoRoot, ['branch', '-d', name]);
  // Git's own test knows nothing of the base ref, nor of squashed merges.
  if (!run.ok && !/checked out at|used by worktree at/.test(run.stderr)) {
    // Reached only after the merge test above. If a worktree holds the branch, the first refusal
    // stands and its text is reported.
    run = await runGit(repoRoot, ['branch', '-D', name]);
  }
  if (!run.ok) return refuse(run.stderr.trim() || t('gitClean.deleteFailed'));
  return { ok: true, message: t('gitClean.deletedBranch', { head: head.slice(0, 7) }) };
}

const isProtected = (name: string, { baseRef, currentBranch }: Repository) =>
  name === currentBranch || isLasting(name, baseRef);

/** Whether a branch outlives all work on it. The base's own is always "merged", whatever the repository calls it. */
export function isLasting(name: string, baseRef: string): boolean {
  // With "origin/vendor-6.1" as base, the local "vendor-6.1" is kept; a base without that prefix
  // is compared as it is.
  return [...PROTECTED_BRANCH_NAMES, baseRef.replace(/^(remotes\/)?origin\//, '')].includes(name);
}
