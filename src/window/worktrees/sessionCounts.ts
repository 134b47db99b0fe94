/*
 * Counts the terminals that work in one worktree. The lists of both windows are first merged, so
 * that a terminal known to both counts once, and each session is then given to the checkout that
 * findCheckout names for its folder.
 */
import { findCheckout, normalizeFsPath } from '../../shared/git/worktreePaths';
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import type { PtyStatus } from '../../shared/terminals/records';

export interface WorktreeSession {
  id?: string;
  cwd: string;
  lastStatus?: PtyStatus;
}

/** How many terminals work in a worktree, and how. */
export interface WorktreeSessionSummary {
  total: number;
  working: number;
  needsUser: number;
}

export function summarizeWorktreeSessions(
  worktreePath: string,
  worktrees: readonly Pick<WorktreeOverviewEntry, 'path' | 'existsOnDisk'>[],
  sessions: readonly WorktreeSession[],
): WorktreeSessionSummary {
  const key = normalizeFsPath(worktreePath);
  // Comparing owners, not path prefixes, keeps a session in a nested worktree out of the count of
  // the outer one.
  const own = sessions.filter(({ cwd }) => {
    const owner = findCheckout(cwd, worktrees);
    return owner && normalizeFsPath(owner.path) === key;
  });
  // A session without a status is taken as starting, so it adds to the total alone.
  const count = (...statuses: PtyStatus[]) =>
    own.filter(({ lastStatus = 'starting' }) => statuses.includes(lastStatus)).length;
  return {
    total: own.length,
    working: count('running'),
    needsUser: count('waiting_permission', 'needs_attention'),
  };
}

/** The sessions of this window and those of the other persona's window, each once. */
export function mergeWorktreeSessions(
  local: readonly WorktreeSession[],
  companion: readonly WorktreeSession[],
): WorktreeSession[] {
  const known = new Set(local.map(({ id }) => id));
  // For a shared id the local entry wins, with its status. Sessions without an id cannot be
  // compared and all stay.
  return [...local, ...companion.filter(({ id }) => !id || !known.has(id))];
}
