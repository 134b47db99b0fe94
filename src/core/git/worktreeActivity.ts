/*
 * Finds out how many uncommitted changes a worktree has and when its files and its HEAD last
 * changed. The status and the HEAD log are read side by side, so a failed status still leaves the
 * time from the log.
 */
import { readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { WorktreeActivity } from '../../shared/git/worktrees';
import { lookWithGit } from './look';
import { isDirectory, mtimeMs } from './paths';
import { parseStatus } from './status';

/**
 * With `normal`, a wholly untracked folder is one entry, whatever it holds.
 */
const STATUS = ['status', '--porcelain=v1', '-z', '--untracked-files=normal'];
const STATUS_TIMEOUT_MS = 20_000;
const MAX_STAT_PATHS = 200;

export const NO_ACTIVITY: WorktreeActivity = {
  uncommittedCount: null,
  lastFileChangeMs: null,
  lastFileChangeSampled: false,
  lastGitActivityMs: null,
};

export async function readActivity(worktree: string): Promise<WorktreeActivity> {
  const [status, lastGitActivityMs] = await Promise.all([
    lookWithGit(worktree, STATUS, { timeoutMs: STATUS_TIMEOUT_MS }),
    readLastGitActivity(worktree),
  ]);
  if (!status.ok) return { ...NO_ACTIVITY, lastGitActivityMs };
  const entries = parseStatus(status.stdout);
  const changes = await Promise.all(
    entries.slice(0, MAX_STAT_PATHS).map(({ path }) => mtimeMs(join(worktree, path))),
  );
  // Paths without a time drop out; `Math.max` of nothing would be -Infinity, hence the null below.
  const known = changes.filter((time) => time !== null);
  return {
    uncommittedCount: entries.length,
    lastFileChangeMs: known.length > 0 ? Math.max(...known) : null,
    lastFileChangeSampled: entries.length > MAX_STAT_PATHS,
    lastGitActivityMs,
  };
}

/** When the worktree's HEAD last moved: a commit, a checkout, a reset. */
async function readLastGitActivity(worktree: string): Promise<number | null> {
  const gitFolder = await resolveGitDir(worktree);
  return gitFolder ? mtimeMs(join(gitFolder, 'logs', 'HEAD')) : null;
}

/** A linked worktree has a file in place of the `.git` folder; it names the real one. */
async function resolveGitDir(worktree: string): Promise<string | undefined> {
  const path = join(worktree, '.git');
  if (await isDirectory(path)) return path;
  const text = await readFile(path, 'utf8').catch(() => '');
  const named = /^gitdir:(.*)$/m.exec(text)?.[1]?.trim();
  // A relative name counts from the worktree; an absolute one stays as it is.
  return named && resolve(worktree, named);
}
