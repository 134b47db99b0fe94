/*
 * Puts together what a project's check file says, whether it still fits the code, which worktrees
 * hold the project and which commit last touched it. The worktrees come first, because they decide
 * which folder is read; the file and the log are then read side by side. A report is 'current'
 * only while HEAD is its revision and git lists no changes; otherwise a valid one is 'historical'.
 */
import { isAbsolute, join, relative } from 'node:path';
import type { CheckedWorktree, ProjectCheckReport } from '../../shared/git/projectChecks';
import { lookWithGit } from '../git/look';
import { safeRealpath } from '../git/paths';
import { gitOutput } from '../git/runGit';
import { listWorktrees } from '../git/worktreeList';
import { readCheckFile } from './checkFile';

const MAX_SUBJECT = 240;

/** The check report of a project, or of its folder in the worktree `selectedPath`. Never fails. */
export async function readProjectChecks(
  projectPath: string,
  selectedPath?: string,
): Promise<ProjectCheckReport> {
  if (!isAbsolute(projectPath)) return { state: 'invalid', checks: [] };
  // Worktrees are found by comparing paths as text, so links in the project's path are resolved
  // first.
  const realPath = safeRealpath(projectPath);
  const worktrees = await projectInWorktrees(realPath);
  const source = worktrees.find(({ path }) => path === (selectedPath || realPath));
  // A selected path must be one of the listed folders; no other folder is read.
  if (selectedPath && !source) return { state: 'invalid', checks: [], worktrees };

  const folder = source?.path ?? projectPath;
  const [report, lastCommit] = await Promise.all([readReport(folder), readLastCommit(folder)]);
  // HEAD may move between listing the worktrees and checking the status. If the two revisions
  // differ, the report is not called current beside a source at another commit.
  const hasMovedOn = report.state === 'current' && source && source.revision !== report.revision;
  return { ...report, state: hasMovedOn ? 'historical' : report.state, worktrees, source, lastCommit };
}

async function projectInWorktrees(realPath: string): Promise<CheckedWorktree[]> {
  const [{ worktrees }, top] = await Promise.all([
    listWorktrees(realPath),
    gitOutput(realPath, ['rev-parse', '--show-toplevel']),
  ]);
  // With the top at `/a/app` and the project at `/a/app/tool` this is `tool`, so a worktree at
  // `/a/side` is read at `/a/side/tool`.
  const subfolder = top ? relative(top, realPath) : '';
  return worktrees
    .filter(({ bare, prunable }) => !bare && !prunable)
    .map(({ path, branch, head }) => ({
      path: join(path, subfolder),
      branch: branch ?? undefined,
      revision: head,
    }));
}

/** What the file of one folder says. */
export async function readReport(folder: string): Promise<ProjectCheckReport> {
  const file = await readCheckFile(folder);
  if (typeof file === 'string') return { state: file, checks: [] };
  return { state: (await isUntouchedAt(folder, file.revision)) ? 'current' : 'historical', ...file };
}

async function isUntouchedAt(folder: string, revision: string): Promise<boolean> {
  const status = ['status', '--porcelain=v2', '--branch', '-z', '--untracked-files=normal'];
  const { ok, stdout } = await lookWithGit(folder, status);
  const entries = stdout.split('\0').filter(Boolean);
  // Header entries begin with `# `; anything else, such as `? new`, is a change. A failed git call
  // also counts as not untouched.
  return (
    ok && entries.includes(`# branch.oid ${revision}`) && entries.every((entry) => entry.startsWith('# '))
  );
}

async function readLastCommit(folder: string): Promise<ProjectCheckReport['lastCommit']> {
  // The final `.` limits the log to commits that touch this folder. The NUL bytes separate the
  // three values, as a subject may contain any other separator.
  const log = await lookWithGit(folder, ['log', '-1', '--format=%H%x00%cI%x00%s', '--', '.']);
  const [revision, at = '', subject] = log.ok ? log.stdout.trim().split('\0') : [];
  if (!revision || !subject || Number.isNaN(Date.parse(at))) return undefined;
  return { revision, at, subject: subject.slice(0, MAX_SUBJECT) };
}
