/*
 * Collects a folder's git state through git calls that are limited in time and size. The status
 * read first makes sure that the folder exists and that HEAD can be named; only then do the other
 * questions run, side by side. A failed question turns into a missing field or an empty worktree
 * list instead of an error.
 */
import { lookWithGit } from '../look';
import { isDirectory } from '../paths';
import { parseWorktreePorcelain, type WorktreePorcelainEntry } from '../worktreeList';

const TIMEOUT_MS = 1500;
const MAX_BYTES = 256 * 1024;
const NOTE =
  'Local Git state only (no GitHub/network access). Git output does not establish task ownership or Goal completion.';

/** A folder's git state, short enough for a model. */
export interface LocalGitStatus {
  isGitRepo: boolean;
  cwd: string;
  branch?: string;
  shortHead?: string;
  worktrees?: { path: string; branch?: string }[];
  /** Not there when they are not known. */
  changes?: string[];
  recentCommits?: string[];
  note: string;
}

/** A quick look into a repository in which agents work. It never fails. */
export async function execLocalGit(
  folder: string,
  args: string[],
  timeoutMs = TIMEOUT_MS,
): Promise<{ ok: boolean; stdout: string }> {
  const { ok, stdout } = await lookWithGit(folder, args, { timeoutMs, maxBytes: MAX_BYTES });
  return { ok, stdout };
}

export async function readLocalProjectGitStatus(cwd: string): Promise<LocalGitStatus> {
  if (!cwd || !(await isDirectory(cwd))) {
    return { isGitRepo: false, cwd, note: `Directory not available locally. ${NOTE}` };
  }
  const head = await execLocalGit(cwd, ['rev-parse', '--abbrev-ref', 'HEAD']);
  if (!head.ok) return { isGitRepo: false, cwd, note: `Not a local git repository. ${NOTE}` };
  // Each question has its own time limit, so one that fails leaves the others' answers standing.
  const [shortHead, worktrees, changes, commits] = await Promise.all([
    outputLines(cwd, ['rev-parse', '--short', 'HEAD']),
    readLocalWorktrees(cwd),
    outputLines(cwd, ['status', '--porcelain']),
    outputLines(cwd, ['log', '-n', '5', '--oneline']),
  ]);
  return {
    isGitRepo: true,
    cwd,
    branch: head.stdout.trim() || undefined,
    shortHead: shortHead?.[0],
    worktrees: worktrees.slice(0, 10).map(({ path, branch }) => ({ path, branch: branch ?? undefined })),
    changes: changes?.slice(0, 25),
    recentCommits: commits?.slice(0, 5),
    note: NOTE,
  };
}

export async function readLocalWorktrees(folder: string): Promise<WorktreePorcelainEntry[]> {
  const { ok, stdout } = await execLocalGit(folder, ['worktree', 'list', '--porcelain']);
  return ok ? parseWorktreePorcelain(stdout) : [];
}

/**
 * Undefined means that git failed, an empty list that it had nothing to say: a clean work tree
 * gives `[]`.
 */
async function outputLines(folder: string, args: string[]): Promise<string[] | undefined> {
  const { ok, stdout } = await execLocalGit(folder, args);
  // An empty line becomes `[]`, which flatMap drops. Only the end is trimmed, since the leading
  // space in ` M readme` is part of the status.
  return ok ? stdout.split('\n').flatMap((line) => line.trimEnd() || []) : undefined;
}
