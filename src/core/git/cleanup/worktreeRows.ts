/*
 * Judges one listed worktree and builds its row: cautious base facts come first, and the verdict
 * for its case is spread over them, so that the verdict's fields win. The main worktree and the
 * current project return early; stale entries and those on disk then go to separate judges. For
 * one on disk, the status is read before anything asks where its commits are kept. A row starts as
 * not removable, and only a stale unlocked worktree or a readable, clean, unlocked one changes
 * that.
 */
import { existsSync } from 'node:fs';
import type { CleanGitWorktree, WorktreeSyncState } from '../../../shared/git/cleanGit';
import { say, t } from '../../../shared/language';
import { isPathInsideOrEqual, safeRealpath } from '../paths';
import type { listWorktrees, WorktreePorcelainEntry } from '../worktreeList';
import { isLasting } from './branches';
import { detectDeadLockPid } from './lockHolder';
import type { Merge } from './merged';
import { isNewCheckoutWithoutWork, isNewWorktree } from './newCheckout';
import { getNamedRefsContaining, getRemoteBranchesContaining } from './refs';
import { findMoved, isLastHolder } from './staleWorktree';
import { readWorktreeStatus } from './worktreeStatus';

interface Scan {
  repoRoot: string;
  baseRef: string;
  terminalCwds: readonly string[];
  /**
   * Passed on to the status reader, which would otherwise list the worktrees again for every row.
   */
  listed: ReturnType<typeof listWorktrees>;
  /** Looked for while the worktrees are read. */
  merged: Promise<ReadonlyMap<string, Merge>>;
}

/**
 * The partial half lets a verdict replace base facts, such as the dirty count or `removable`.
 */
type Verdict = Pick<CleanGitWorktree, 'syncState' | 'statusLabel' | 'detail'> & Partial<CleanGitWorktree>;
type Facts = Omit<CleanGitWorktree, 'syncState' | 'statusLabel' | 'detail'>;

const IGNORED_NAMED = 3;

/** What a worktree is, and what would be lost with it. It may go only where a verdict says so. */
export async function worktreeRow(
  entry: WorktreePorcelainEntry,
  isFirst: boolean,
  scan: Scan,
): Promise<CleanGitWorktree> {
  // The entry is spread first, so git's own `prunable` and its reason are reset here. The stale
  // judge therefore takes the entry, not these facts, and sets both again.
  const facts: Facts = {
    ...entry,
    shortHead: entry.head.slice(0, 7) || 'unknown',
    isMain: isFirst || entry.bare,
    isCurrentProject: false,
    existsOnDisk: existsSync(entry.path),
    lockProcessDead: detectDeadLockPid(entry.lockReason),
    prunable: false,
    prunableReason: null,
    clean: true,
    dirtyCount: 0,
    hasActiveTerminal: scan.terminalCwds.some((cwd) => isPathInsideOrEqual(cwd, entry.path)),
    removable: false,
    recommended: false,
  };
  if (facts.isMain) {
    return {
      ...facts,
      isCurrentProject: true,
      ...verdict('main', t('gitClean.mainStatus'), t('gitClean.mainDetail')),
    };
  }
  // Real paths are compared, so a project opened through a link still matches its worktree.
  if (safeRealpath(entry.path) === safeRealpath(scan.repoRoot)) {
    const own = verdict('current_project', t('gitClean.activeStatus'), t('gitClean.activeDetail'));
    return { ...facts, isCurrentProject: true, ...own };
  }
  // Git can call a worktree prunable while its folder exists, for instance when the `.git` file in
  // it is gone.
  const isStale = !facts.existsOnDisk || entry.prunable;
  return { ...facts, ...(await (isStale ? judgeStale(entry, scan) : judgePresent(facts, scan))) };
}

const verdict = (syncState: WorktreeSyncState, statusLabel: string, detail: string): Verdict => ({
  syncState,
  statusLabel,
  detail,
});

async function judgeStale(entry: WorktreePorcelainEntry, { repoRoot }: Scan): Promise<Verdict> {
  const moved = await findMoved(repoRoot, entry);
  const detail = moved
    ? say(
        'Moved to {path}. In the project, this command makes Git find it again: git worktree repair "{path}"',
        { path: moved },
      )
    : (entry.prunableReason ?? t('gitClean.pruneDetail'));
  const stale = {
    prunable: true,
    prunableReason: entry.prunableReason ?? t('gitClean.missingDisk'),
    hasActiveTerminal: false,
  };
  // A lock ends the matter before the search for work, and the row keeps `removable: false` from
  // the base facts.
  if (entry.locked) return { ...stale, ...verdict('locked', t('gitClean.lockedMissing'), detail) };
  // A moved worktree is never recommended, so the slower search for work is spared.
  const isLast = !moved && (await isLastHolder(repoRoot, entry));
  const told = isLast ? t('gitClean.lastHolder', { detail }) : detail;
  return {
    ...stale,
    ...verdict('prunable', t('gitClean.stale'), told),
    removable: true,
    recommended: !moved && !isLast,
  };
}

async function judgePresent(facts: Facts, scan: Scan): Promise<Verdict> {
  const { ok, dirtyCount: count, ignored } = await readWorktreeStatus(facts.path, scan.listed);
  const changes = { clean: count === 0, dirtyCount: count };
  // The lock comes before the unreadable case, so a locked worktree is shown as locked even when
  // its status failed.
  if (facts.locked) {
    const label = changes.clean ? t('gitClean.lockedClean') : t('gitClean.lockedDirty', { count });
    return { ...changes, ...verdict('locked', label, lockNote(facts)) };
  }
  // An unreadable status carries a count of 1, so without this step the next one would report a
  // single change.
  if (!ok) {
    const detail = say(
      'Git cannot read it. If the project was moved, this command helps there: git worktree repair',
    );
    return { ...changes, ...verdict('dirty', say('UNREADABLE'), detail) };
  }
  if (!changes.clean) {
    return {
      ...changes,
      ...verdict('dirty', t('gitClean.dirty', { count }), t('gitClean.dirtyDetail', { count })),
    };
  }
  // A verdict on commits names `recommended` only to say no; left out, it counts as yes.
  const { detail, recommended = true, ...kept } = await judgeCommits(facts, scan);
  const isLastingCheckout = facts.branch !== null && isLasting(facts.branch, scan.baseRef);
  const inUse = facts.hasActiveTerminal ? t('gitClean.activeTerminal', { detail }) : detail;
  // A terminal or a lasting branch costs the recommendation only; the row stays removable.
  return {
    ...kept,
    removable: true,
    recommended: recommended && !facts.hasActiveTerminal && !isLastingCheckout,
    detail: ignored.length > 0 ? `${inUse} · ${describeIgnored(ignored)}` : inUse,
  };
}

function lockNote({ lockReason: reason, lockProcessDead }: Facts): string {
  if (!reason) return t('gitClean.locked');
  return lockProcessDead ? t('gitClean.exitedLock', { reason }) : reason;
}

/** Where else the commits of a clean worktree are kept. */
async function judgeCommits(facts: Facts, { repoRoot, baseRef, ...scan }: Scan): Promise<Verdict> {
  const { detached, branch, shortHead: head } = facts;
  const merged = (await scan.merged).get(facts.head);
  // An ancestor of the base is either merged work or a checkout where nothing has been done yet.
  // The second must not be recommended for removal.
  if (merged === 'ancestor' && (await isNew(facts, repoRoot))) {
    const label = detached ? t('gitClean.detachedNew') : t('gitClean.new');
    return { ...verdict('merged', label, t('gitClean.newDetail', { ref: baseRef })), recommended: false };
  }
  if (merged) {
    const label = detached ? t('gitClean.detachedMerged') : t('gitClean.cleanMerged');
    return verdict('merged', label, t('gitClean.mergedDetail', { head, ref: baseRef }));
  }
  const [remote] = await getRemoteBranchesContaining(repoRoot, facts.head);
  if (remote)
    return verdict('pushed', t('gitClean.pushed'), t('gitClean.pushedDetail', { head, ref: remote }));
  // A branch always contains its own head, so the question only tells something when the worktree
  // is detached.
  const [ref] = detached ? await getNamedRefsContaining(repoRoot, facts.head) : [];
  if (ref)
    return verdict('detached_safe', t('gitClean.detached'), t('gitClean.detachedDetail', { head, ref }));
  const unpushed = detached
    ? verdict('unpushed', t('gitClean.detachedUnpushed'), t('gitClean.detachedUnpushedDetail', { head }))
    : verdict(
        'unpushed',
        t('gitClean.unpushed'),
        t('gitClean.unpushedDetail', { branch: branch ?? '', head }),
      );
  return { ...unpushed, recommended: false };
}

/**
 * When the first check has no answer for HEAD, the second decides. For the branch, only a clear
 * false counts against being new; no answer does not.
 */
async function isNew({ path, branch }: Facts, repoRoot: string): Promise<boolean> {
  if (!((await isNewCheckoutWithoutWork(path, 'HEAD')) ?? (await isNewWorktree(path)))) return false;
  return !branch || (await isNewCheckoutWithoutWork(repoRoot, `refs/heads/${branch}`)) !== false;
}

function describeIgnored(ignored: string[]): string {
  // Of five ignored paths, three are named and two are counted as more; with three or fewer,
  // nothing is added.
  const others = ignored.length - IGNORED_NAMED;
  const paths =
    ignored.slice(0, IGNORED_NAMED).join(', ') + (others > 0 ? t('gitClean.more', { count: others }) : '');
  return t('gitClean.ignored', { count: ignored.length, paths });
}
