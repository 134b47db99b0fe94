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
import type { WorktreeCheck, WorktreeCreateRequest, WorktreeCreateResult } from '../../shared/git/worktrees';
import { say, t } from '../../shared/language';
import { Turns } from '../../shared/turns';
import { resolveMainRepoRoot } from './createOptions';
import { excludeDefaultWorktree } from './excludeDefaultWorktree';
import { asProjectNamesIt, isDirectory, safeRealpath } from './paths';
import { gitOutput, runGit } from './runGit';
import { listWorktrees, type WorktreePorcelainEntry, worktreesOfProject } from './worktreeList';

/** Large files may have to be fetched, and the repository's own hook may install packages. */
const ADD_WORKTREE_LIMITS = { timeoutMs: 30 * 60_000, maxBytes: 256 * 1024 * 1024 };
const REMOVE_TIMEOUT_MS = 300_000;
/** The exit status with which git, asked quietly, says no more than this. */
const UNKNOWN_NAME = 1;
const NOT_ON_SERVER = 2;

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

/** Says what stands against a new worktree, without making anything. */
export async function checkNewWorktree(request: WorktreeCreateRequest): Promise<WorktreeCheck> {
  try {
    await planWorktree(request.projectPath.trim(), request);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}

async function create(projectPath: string, request: WorktreeCreateRequest): Promise<WorktreeCreateResult> {
  const plan = await planWorktree(projectPath, request);
  const { worktrees, repoRoot, branch, target, isDefaultTarget, start } = plan;
  if (isDefaultTarget && !(await excludeDefaultWorktree(repoRoot, target))) {
    refuse('excludeFailed', { path: target });
  }
  await addWorktree(repoRoot, target, branch, start);
  const listed = await findListed(repoRoot, target);
  const worktreePath = listed?.path ?? safeRealpath(target).replaceAll('\\', '/');
  const sessionCwd = await folderOfProject(projectPath, worktrees, worktreePath);
  const shown = asProjectNamesIt(projectPath);
  return { ok: true, worktreePath: shown(worktreePath), sessionCwd: shown(sessionCwd), branch };
}

async function planWorktree(projectPath: string, request: WorktreeCreateRequest) {
  const worktrees = await worktreesOf(projectPath);
  const repoRoot = await resolveMainRepoRoot(projectPath, worktrees);
  const branch = await checkedBranchName(repoRoot, request.branchName);
  const defaultTarget = resolve(defaultWorktreePathForBranch(repoRoot, branch));
  const target = freeTarget(request.worktreePath?.trim(), defaultTarget, repoRoot, worktrees);
  await checkBranchUse(repoRoot, branch, request.useExistingBranch === true, worktrees);
  const start = request.useExistingBranch ? undefined : await startCommit(projectPath, request.baseRef);
  if (start) await checkRemoteBranches(repoRoot, branch, start);
  return { worktrees, repoRoot, branch, target, isDefaultTarget: isSamePath(target, defaultTarget), start };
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
    const inTheWay = exists ? branch : await findBranchInTheWay(repoRoot, branch);
    if (inTheWay) refuse('branchExists', { branch: inTheWay });
    return;
  }
  if (!exists) refuse('branchNotFound', { branch });
  const user = worktrees.find((worktree) => worktree.branch === branch);
  if (user) refuse('branchCheckedOut', { branch, path: user.path });
}

/** To git, branches are files and folders: beside `feat` there is no `feat/login`. */
async function findBranchInTheWay(repoRoot: string, branch: string): Promise<string | undefined> {
  const list = await gitOutput(repoRoot, ['for-each-ref', '--format=%(refname:lstrip=2)', 'refs/heads']);
  return list?.split('\n').find((name) => branch.startsWith(`${name}/`) || name.startsWith(`${branch}/`));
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
  if (found.ok) return found.stdout.trim();
  throw new Error(
    say('Git does not know the base ref “{ref}”. A branch of the server is written “origin/…”.', {
      ref: base,
    }),
  );
}

/** Other work under the same name on a server would get in the way of the first push. */
async function checkRemoteBranches(repoRoot: string, branch: string, start: string): Promise<void> {
  const list = ['for-each-ref', '--format=%(refname:lstrip=2)', '--no-merged', start];
  const refs = (await gitOutput(repoRoot, [...list, `refs/remotes/*/${branch}`]))?.split('\n') ?? [];
  const isThere = await Promise.all(refs.map((ref) => isOnServer(repoRoot, ref, branch)));
  const ref = refs.find((_, index) => isThere[index]);
  if (!ref) return;
  throw new Error(
    say(
      'The server has a branch “{branch}” with other commits. To go on with it, use New feature with the base ref “{ref}”; for new work, choose another name.',
      { branch, ref },
    ),
  );
}

/** Many servers delete a branch once it is merged, of which the clone knows nothing. Without an answer it is there. */
async function isOnServer(repoRoot: string, ref: string, branch: string): Promise<boolean> {
  const remote = ref.slice(0, -branch.length - 1);
  const ask = ['ls-remote', '--exit-code', '--heads', remote, `refs/heads/${branch}`];
  return (await runGit(repoRoot, ask)).code !== NOT_ON_SERVER;
}

/** The branch is new when it has a `start`. What fails leaves nothing behind, so that it can be tried again. */
async function addWorktree(repoRoot: string, target: string, branch: string, start?: string): Promise<void> {
  const parent = dirname(target);
  const isNewParent = !existsSync(parent);
  if (isNewParent) await mkdir(parent, { recursive: true });
  const source = start ? ['-b', branch, target, start] : [target, branch];
  const added = await runGit(repoRoot, ['worktree', 'add', ...source], ADD_WORKTREE_LIMITS);
  if (added.ok) return;
  const left = await findListed(repoRoot, target);
  // Git takes a failed worktree away itself, and runs the repository's own hook when all is there: one that is still
  // listed is whole, unless git or the hook was cut off.
  const isCutOff = added.wasCutOff || left?.lockReason === 'initializing';
  if (left && !isCutOff) return;
  if (left) {
    const remove = ['worktree', 'remove', '--force', '--force', '--', target];
    await runGit(repoRoot, remove, { timeoutMs: REMOVE_TIMEOUT_MS });
  }
  if (start && !(await findListed(repoRoot, target))) {
    await runGit(repoRoot, ['update-ref', '-d', `refs/heads/${branch}`, start]);
  }
  if (isNewParent) await rmdir(parent).catch(() => {});
  throw new Error(added.stderr.trim());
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
