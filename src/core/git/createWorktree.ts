import { existsSync } from 'node:fs';
import { mkdir, rmdir } from 'node:fs/promises';
import { dirname, isAbsolute, join, normalize, resolve } from 'node:path';
import { errorText } from '../../shared/errorText';
import {
  defaultWorktreePathForBranch,
  findWorktreeForPath,
  normalizeFsPath,
  relativeSubfolderInWorktree,
} from '../../shared/git/worktreePaths';
import type { WorktreeCreateRequest, WorktreeCreateResult } from '../../shared/git/worktrees';
import { t } from '../../shared/language';
import { Turns } from '../../shared/turns';
import { resolveMainRepoRoot } from './createOptions';
import { excludeDefaultWorktree } from './excludeDefaultWorktree';
import { asProjectNamesIt, isDirectory, safeRealpath } from './paths';
import { gitOutput, runGit } from './runGit';
import { listWorktrees, type WorktreePorcelainEntry, worktreesOfProject } from './worktreeList';

const ADD_WORKTREE_TIMEOUT_MS = 60_000;
/** The exit status with which git, asked quietly, says no more than this. */
const UNKNOWN_NAME = 1;

/** By repository: what one window is making would look to another like the remains of a failure. */
const creations = new Turns();

/** Makes a worktree for a new or an existing branch; the checks come before anything is written. */
export async function createWorktree(request: WorktreeCreateRequest): Promise<WorktreeCreateResult> {
  const projectPath = request.projectPath.trim();
  const gitFolder = await gitOutput(projectPath, ['rev-parse', '--git-common-dir']);
  const repository = safeRealpath(resolve(projectPath, gitFolder ?? ''));
  try {
    return await creations.take(repository, () => create(projectPath, request));
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}

async function create(projectPath: string, request: WorktreeCreateRequest): Promise<WorktreeCreateResult> {
  const worktrees = await worktreesOf(projectPath);
  const repoRoot = await resolveMainRepoRoot(projectPath, worktrees);
  const branch = await checkedBranchName(repoRoot, request.branchName);
  const defaultTarget = resolve(defaultWorktreePathForBranch(repoRoot, branch));
  const target = freeTarget(request.worktreePath?.trim(), defaultTarget, repoRoot, worktrees);
  await checkBranchUse(repoRoot, branch, request.useExistingBranch === true, worktrees);
  const start = request.useExistingBranch ? undefined : await startCommit(projectPath, request.baseRef);
  if (isSamePath(target, defaultTarget) && !(await excludeDefaultWorktree(repoRoot, target))) {
    refuse('excludeFailed', { path: target });
  }
  await addWorktree(repoRoot, target, branch, start);
  const listed = await findListed(repoRoot, target);
  const worktreePath = listed?.path ?? safeRealpath(target).replaceAll('\\', '/');
  const sessionCwd = await folderOfProject(projectPath, worktrees, worktreePath);
  const shown = asProjectNamesIt(projectPath);
  return { ok: true, worktreePath: shown(worktreePath), sessionCwd: shown(sessionCwd), branch };
}

async function worktreesOf(projectPath: string): Promise<WorktreePorcelainEntry[]> {
  const found = await worktreesOfProject(projectPath);
  if (!found.isGitRepo) {
    if (found.ok || !found.projectFolderExists) refuse('notGitRepo');
    throw new Error(found.error);
  }
  const head = await runGit(projectPath, ['rev-parse', '--verify', 'HEAD']);
  if (!head.ok) refuse('noCommitsErr');
  return found.worktrees;
}

async function checkedBranchName(repoRoot: string, asked: string): Promise<string> {
  const branch = asked.trim();
  if (!branch) refuse('branchRequired');
  const check = await runGit(repoRoot, ['check-ref-format', '--branch', branch]);
  if (!check.ok || branch === 'HEAD') refuse('invalidBranch');
  return branch;
}

function freeTarget(
  asked: string | undefined,
  defaultTarget: string,
  repoRoot: string,
  worktrees: WorktreePorcelainEntry[],
): string {
  const target = asked ? (isAbsolute(asked) ? normalize(asked) : resolve(repoRoot, asked)) : defaultTarget;
  const isTaken = worktrees.some(({ path }) => isSamePath(path, target)) || existsSync(target);
  return isTaken ? refuse('pathExists', { path: target }) : target;
}

async function checkBranchUse(
  repoRoot: string,
  branch: string,
  useExisting: boolean,
  worktrees: WorktreePorcelainEntry[],
): Promise<void> {
  const { ok: exists } = await runGit(repoRoot, ['show-ref', '--verify', '--quiet', `refs/heads/${branch}`]);
  if (!useExisting) {
    if (exists) refuse('branchExists', { branch });
    return;
  }
  if (!exists) refuse('branchNotFound', { branch });
  const user = worktrees.find((worktree) => worktree.branch === branch);
  if (user) refuse('branchCheckedOut', { branch, path: user.path });
}

/** The commit behind a name: what git is given cannot be taken for an option or change meanwhile. */
async function startCommit(projectPath: string, baseRef: string | undefined): Promise<string> {
  const base = baseRef?.trim() || 'HEAD';
  if (base.startsWith('-')) refuse('failed');
  const commitOf = (name: string) =>
    runGit(projectPath, ['rev-parse', '--verify', '--quiet', `${name}^{commit}`]);
  // Git itself would prefer a tag of the same name.
  const branch = await commitOf(`refs/heads/${base}`);
  const found = branch.ok ? branch : await commitOf(base);
  if (!found.ok && found.code !== UNKNOWN_NAME) throw new Error(found.stderr.trim());
  return found.stdout.trim() || refuse('failed');
}

/** The branch is new when it has a `start`. What fails leaves nothing behind, so that it can be tried again. */
async function addWorktree(repoRoot: string, target: string, branch: string, start?: string): Promise<void> {
  const parent = dirname(target);
  const isNewParent = !existsSync(parent);
  if (isNewParent) await mkdir(parent, { recursive: true });
  const source = start ? ['-b', branch, target, start] : [target, branch];
  const added = await runGit(repoRoot, ['worktree', 'add', ...source], {
    timeoutMs: ADD_WORKTREE_TIMEOUT_MS,
  });
  if (added.ok || (await isComplete(repoRoot, target))) return;
  if (start && !(await findListed(repoRoot, target))) {
    await runGit(repoRoot, ['update-ref', '-d', `refs/heads/${branch}`, start]);
  }
  if (isNewParent) await rmdir(parent).catch(() => {});
  throw new Error(added.stderr.trim());
}

/**
 * Git takes a failed worktree away itself, and runs the repository's own hook when all is there: one that is still
 * listed is whole, unless git was killed at it.
 */
async function isComplete(repoRoot: string, target: string): Promise<boolean> {
  const listed = await findListed(repoRoot, target);
  if (listed?.lockReason !== 'initializing') return listed !== undefined;
  await runGit(repoRoot, ['worktree', 'remove', '--force', '--force', '--', target]);
  return false;
}

async function findListed(repoRoot: string, target: string): Promise<WorktreePorcelainEntry | undefined> {
  const { worktrees } = await listWorktrees(repoRoot);
  return worktrees.find(({ path }) => isSamePath(path, target));
}

/** The project's place inside the new worktree; a branch from an older commit may lack it. */
async function folderOfProject(
  projectPath: string,
  worktrees: WorktreePorcelainEntry[],
  worktreePath: string,
): Promise<string> {
  const project = safeRealpath(projectPath);
  const home = findWorktreeForPath(
    project,
    worktrees.filter(({ bare }) => !bare),
  );
  const subfolder = home && relativeSubfolderInWorktree(project, home.path);
  const folder = subfolder ? join(worktreePath, subfolder) : worktreePath;
  return (await isDirectory(folder)) ? folder : worktreePath;
}

function isSamePath(a: string, b: string): boolean {
  return (
    normalizeFsPath(a) === normalizeFsPath(b) ||
    normalizeFsPath(safeRealpath(a)) === normalizeFsPath(safeRealpath(b))
  );
}

function refuse(reason: string, values?: Record<string, string>): never {
  throw new Error(t(`worktree.create.${reason}`, values));
}
