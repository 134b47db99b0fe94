/*
 * Puts the facts about a worktree and its sessions into short texts in the reader's language. The
 * functions keep no state, and the current time comes in as a parameter, so the same input gives
 * the same age.
 */
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { t } from '../../shared/language';
import type { WorktreeSessionSummary } from './sessionCounts';

export function worktreeBranchLabel({ branch, shortHead }: WorktreeOverviewEntry): string {
  return branch || `${t('worktree.detached')}@${shortHead}`;
}

/** Where a session works, for a place that has no room to say it. */
export function placeText(facts: WorktreeOverviewEntry | undefined, cwd: string): string {
  // Until the facts are there, the bare path has to do.
  if (!facts) return cwd;
  return t('worktree.chipTitle', { name: facts.name, branch: worktreeBranchLabel(facts), path: cwd });
}

export function sessionsText({ total, working, needsUser }: WorktreeSessionSummary): string {
  if (total === 0) return t('worktree.sessions.none');
  // Parts with a count of zero become false and are filtered out, so three sessions with one
  // working and none waiting give two parts.
  return [
    total === 1 ? t('worktree.sessions.one') : t('worktree.sessions.many', { count: total }),
    working > 0 && t('worktree.sessions.running', { count: working }),
    needsUser > 0 && t('worktree.sessions.needsUser', { count: needsUser }),
  ]
    .filter(Boolean)
    .join(', ');
}

export function uncommittedText({ existsOnDisk, uncommittedCount }: WorktreeOverviewEntry): string {
  // The missing folder goes first, as a count would mean nothing there. An unknown count, null, is
  // kept apart from 0, which means clean.
  if (!existsOnDisk) return t('worktree.missing');
  if (uncommittedCount === null) return t('worktree.uncommitted.unknown');
  if (uncommittedCount === 0) return t('worktree.uncommitted.clean');
  return t('worktree.uncommitted.count', { count: uncommittedCount });
}

export function changedText(
  { lastFileChangeMs: files, lastGitActivityMs: git }: WorktreeOverviewEntry,
  nowMs: number,
): string {
  // The later of the two times is shown, and a tie goes to the files. A time that is null loses to
  // one that is known.
  if (files !== null && (git === null || git <= files)) {
    return t('worktree.changed.files', { age: formatAge(files, nowMs) });
  }
  return git === null
    ? t('worktree.changed.none')
    : t('worktree.changed.git', { age: formatAge(git, nowMs) });
}

/** Such as "59m", "47h" or "3d", in the reader's language. */
export function formatAge(timestampMs: number, nowMs: number): string {
  // Each unit is rounded down: 119 minutes read as 1 hour. Hours run up to 47, so the days begin
  // at 2. A timestamp in the future gives negative minutes and reads as now.
  const minutes = Math.floor((nowMs - timestampMs) / 60_000);
  if (minutes < 1) return t('worktree.age.now');
  if (minutes < 60) return t('worktree.age.minutes', { count: minutes });
  const hours = Math.floor(minutes / 60);
  return hours < 48
    ? t('worktree.age.hours', { count: hours })
    : t('worktree.age.days', { count: Math.floor(hours / 24) });
}
