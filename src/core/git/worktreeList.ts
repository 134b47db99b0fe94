import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { isDirectory, safeRealpath } from './paths';
import { type GitRunResult, gitOutput, runGit, saysNoRepository } from './runGit';

/** One worktree of a repository, as git lists it; the main worktree comes first. */
export interface WorktreePorcelainEntry {
  path: string;
  /** The full commit id; empty when git names none. */
  head: string;
  /** Null when no branch is checked out. */
  branch: string | null;
  detached: boolean;
  bare: boolean;
  locked: boolean;
  lockReason: string | null;
  prunable: boolean;
  prunableReason: string | null;
}

/** What git says of a project's folder; without a repository there are no worktrees, which is no failure. */
export interface ProjectWorktrees {
  ok: boolean;
  isGitRepo: boolean;
  projectFolderExists?: true;
  error?: string;
  worktrees: WorktreePorcelainEntry[];
}

export async function worktreesOfProject(projectPath: string): Promise<ProjectWorktrees> {
  const nothing = { ok: false, isGitRepo: false, worktrees: [] };
  if (!projectPath || !(await isDirectory(projectPath))) {
    return { ...nothing, error: 'Project folder does not exist' };
  }
  const { ok, stderr, worktrees } = await listWorktrees(projectPath);
  if (ok) return { ok, isGitRepo: true, projectFolderExists: true, worktrees };
  return {
    ...nothing,
    projectFolderExists: true,
    ...(saysNoRepository(stderr) ? { ok: true } : { error: stderr.trim() }),
  };
}

const USAGE_ERROR = 129;

export async function listWorktrees(
  folder: string,
): Promise<Pick<GitRunResult, 'ok' | 'stderr'> & { worktrees: WorktreePorcelainEntry[] }> {
  const list = ['worktree', 'list', '--porcelain'];
  const exact = await runGit(folder, [...list, '-z']);
  // Git has known `-z` here since 2.36.
  const { ok, stdout, stderr } = exact.code === USAGE_ERROR ? await runGit(folder, list) : exact;
  const worktrees = ok ? parseWorktreePorcelain(stdout) : [];
  const [main] = worktrees;
  if (main && !main.bare && !existsSync(join(main.path, '.git'))) {
    main.path = (await findMainCheckout(folder, main.path)) ?? main.path;
  }
  return { ok, stderr, worktrees };
}

/** Where the git folder lies apart from the main checkout, as that of a submodule does, git lists the former. */
async function findMainCheckout(folder: string, gitFolder: string): Promise<string | undefined> {
  const [own = '', checkout] =
    (await gitOutput(folder, ['rev-parse', '--absolute-git-dir', '--show-toplevel']))?.split('\n') ?? [];
  if (safeRealpath(own) === safeRealpath(gitFolder)) return checkout;
  const named = await gitOutput(folder, ['config', 'core.worktree']);
  return named && resolve(gitFolder, named).replaceAll('\\', '/');
}

/** Reads the porcelain list, with or without `-z`; only the former keeps blanks at the end of a path. */
export function parseWorktreePorcelain(text: string): WorktreePorcelainEntry[] {
  const isExact = text.includes('\0');
  const records = isExact
    ? text.split('\0\0')
    : text
        .replaceAll('\r\n', '\n')
        .trim()
        .split(/\n{2,}/);
  return records
    .map((record) => readRecord(record.split(isExact ? '\0' : '\n'), isExact))
    .filter((worktree) => worktree.path);
}

function readRecord(fields: string[], isExact: boolean): WorktreePorcelainEntry {
  const value = (name: string) =>
    fields.find((field) => field.startsWith(`${name} `))?.slice(name.length + 1);
  const has = (name: string) => fields.some((field) => field === name || field.startsWith(`${name} `));
  const path = value('worktree') ?? '';
  return {
    path: isExact ? path : path.trim(),
    head: value('HEAD')?.trim() ?? '',
    branch:
      value('branch')
        ?.trim()
        .replace(/^refs\/heads\//, '') ?? null,
    detached: fields.includes('detached'),
    bare: fields.includes('bare'),
    locked: has('locked'),
    lockReason: value('locked')?.trim() || null,
    prunable: has('prunable'),
    prunableReason: value('prunable')?.trim() || null,
  };
}
