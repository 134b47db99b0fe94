import type { CodingArea } from '../../shared/contract/codingArea';
import {
  findWorktreeForPath,
  normalizeFsPath,
  resolveWorktreeSessionCwd,
} from '../../shared/git/worktreePaths';
import type {
  SharedWorktreeOverview,
  WorktreeCreateOptions,
  WorktreeOverviewEntry,
} from '../../shared/git/worktrees';
import { t } from '../../shared/language';
import { isOffered } from '../state/core';

// Where a new session of a project works: in the project's folder, in a worktree that is there, or in a new one.

export type PlacementCore = Pick<
  CodingArea,
  'getWorktreeOverview' | 'getWorktreeCreateOptions' | 'createWorktree'
>;

/** What was found in a project's folder. */
export type SessionPlacement =
  | { kind: 'error'; error: string }
  /** Without a repository, or with one that git cannot read now, the session starts in the project's folder. */
  | { kind: 'folder'; isGitSilent: boolean }
  | { kind: 'repository'; overview: SharedWorktreeOverview; options: WorktreeCreateOptions };

type Repository = Extract<SessionPlacement, { kind: 'repository' }>;

/** What the user chose for a project in a repository. */
export interface WorktreeChoice {
  useExistingWorktree: boolean;
  selectedWorktreePath: string;
  useExistingBranch: boolean;
  newBranchName: string;
  existingBranchName: string;
  /** Empty for the commit that is checked out. */
  baseRef: string;
  /** Undefined for the default folder. */
  customWorktreePath?: string;
}

export async function inspectProject(core: PlacementCore, projectPath: string): Promise<SessionPlacement> {
  try {
    // In a plain browser nobody can look into folders; terminals can be tried all the same.
    if (!isOffered(core.getWorktreeOverview)) return { kind: 'folder', isGitSilent: false };
    const overview = await core.getWorktreeOverview(projectPath, true);
    if (!overview.ok) {
      return overview.projectFolderExists ? { kind: 'folder', isGitSilent: true } : failure(overview.error);
    }
    if (!overview.isGitRepo) return { kind: 'folder', isGitSilent: false };
    const options = await core.getWorktreeCreateOptions(projectPath);
    return options.ok ? repository(overview, options) : failure(options.error);
  } catch (error) {
    return failure(error instanceof Error ? error.message : undefined);
  }
}

const failure = (error: string | undefined): SessionPlacement => ({
  kind: 'error',
  error: error || t('worktree.launch.inspectFailed'),
});

function repository(overview: SharedWorktreeOverview, options: WorktreeCreateOptions): Repository {
  const worktrees = overview.worktrees.filter((worktree) => worktree.existsOnDisk);
  return { kind: 'repository', overview: { ...overview, worktrees }, options };
}

export function firstChoice(placement: SessionPlacement | undefined, projectPath: string): WorktreeChoice {
  const { overview, options } = placement?.kind === 'repository' ? placement : {};
  const worktrees = overview?.worktrees ?? [];
  const home = findWorktreeForPath(projectPath, worktrees) ?? worktrees[0];
  return {
    useExistingWorktree: options?.hasCommits === false,
    selectedWorktreePath: home?.path ?? '',
    useExistingBranch: false,
    newBranchName: `work/terminal-${crypto.randomUUID().slice(0, 8)}`,
    existingBranchName: freeBranches(options)[0] ?? '',
    baseRef: '',
  };
}

/** The branches that no worktree has checked out. */
export function freeBranches(options: WorktreeCreateOptions | undefined): string[] {
  return (options?.branches ?? []).filter((branch) => !branch.checkedOutIn).map(({ name }) => name);
}

export const branchName = (choice: WorktreeChoice) =>
  choice.useExistingBranch ? choice.existingBranchName : choice.newBranchName.trim();

export const selectedWorktree = ({ overview }: Repository, choice: WorktreeChoice) =>
  overview.worktrees.find(({ path }) => path === choice.selectedWorktreePath);

export function makesWorktree(placement: SessionPlacement | undefined, choice: WorktreeChoice): boolean {
  return placement?.kind === 'repository' && placement.options.hasCommits && !choice.useExistingWorktree;
}

export function canSubmit(placement: SessionPlacement | undefined, choice: WorktreeChoice): boolean {
  if (!placement || placement.kind === 'error') return false;
  if (placement.kind === 'folder') return true;
  return makesWorktree(placement, choice) ? branchName(choice) !== '' : !!selectedWorktree(placement, choice);
}

/** Says why a session cannot start now, with what is true instead when something has changed. */
export class PlacementError extends Error {
  constructor(
    message: string,
    readonly now?: { placement: SessionPlacement; selectedWorktreePath: string },
  ) {
    super(message);
  }
}

/** Makes the chosen worktree or looks at it once more; answers the folder in which the session starts. */
export async function prepareFolder(
  core: PlacementCore,
  projectPath: string,
  placement: SessionPlacement,
  choice: WorktreeChoice,
): Promise<string> {
  if (placement.kind !== 'repository') return projectPath;
  if (makesWorktree(placement, choice)) return createWorktree(core, projectPath, choice);
  const shown = selectedWorktree(placement, choice);
  const overview = await core.getWorktreeOverview(projectPath, true);
  if (!overview.ok) throw new PlacementError(overview.error || t('worktree.launch.inspectFailed'));
  const now = repository(overview, placement.options);
  const { worktrees } = now.overview;
  const found = shown && worktrees.find(({ path }) => normalizeFsPath(path) === normalizeFsPath(shown.path));
  if (!found || !isSameCheckout(found, shown)) {
    const selectedWorktreePath = found?.path ?? '';
    throw new PlacementError(t('worktree.launch.selectionChanged'), { placement: now, selectedWorktreePath });
  }
  return resolveWorktreeSessionCwd(projectPath, worktrees, found);
}

async function createWorktree(
  core: PlacementCore,
  projectPath: string,
  choice: WorktreeChoice,
): Promise<string> {
  const { useExistingBranch, baseRef, customWorktreePath } = choice;
  const result = await core.createWorktree({
    projectPath,
    branchName: branchName(choice),
    useExistingBranch,
    baseRef: (!useExistingBranch && baseRef) || undefined,
    worktreePath: customWorktreePath?.trim() || undefined,
  });
  if (!result.ok) throw new PlacementError(result.error || t('worktree.create.failed'));
  return result.sessionCwd;
}

/** A branch may gain commits; a worktree without one shows another commit when its head moves. */
function isSameCheckout(a: WorktreeOverviewEntry, b: WorktreeOverviewEntry): boolean {
  return a.branch === b.branch && (!a.detached || a.shortHead === b.shortHead);
}
