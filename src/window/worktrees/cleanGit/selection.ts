/*
 * Turns a scan of a repository and the user's ticks into the request for a clean-up. A scan first
 * passes through withProjects, then recommendedSelection sets the first ticks, withWorktrees and
 * withBranches change them, and requestFor builds the request from them. retainSelection carries
 * the ticks over to the scan that follows a clean-up. The functions return new objects and leave
 * the scan and the selection they are given as they were.
 */
import type {
  CleanGitBranch,
  CleanGitInspection,
  CleanGitRequest,
  CleanGitWorktree,
} from '../../../shared/git/cleanGit';
import { isInsideOrEqual, normalizeFsPath } from '../../../shared/git/worktreePaths';
import { say } from '../../../shared/language';
import type { StudioProject } from '../../../shared/projects/records';

/** What is ticked, in the order in which it was. */
export interface Selection {
  worktrees: readonly string[];
  branches: readonly string[];
  cleanRuntime: boolean;
}

export const NOTHING: Selection = { worktrees: [], branches: [], cleanRuntime: false };

/** The folder of another project goes only when the user ticks it. */
export function withProjects(
  scan: CleanGitInspection,
  projects: readonly Pick<StudioProject, 'path'>[],
): CleanGitInspection {
  const places = projects.map(({ path }) => normalizeFsPath(path));
  const worktrees = scan.worktrees.map((row) => {
    // A row that cannot be removed, or whose folder is gone, keeps its recommendation and detail
    // even if a project points to it.
    const mayGo = row.removable && row.existsOnDisk;
    if (!mayGo || !places.some((place) => isInsideOrEqual(place, normalizeFsPath(row.path)))) return row;
    return { ...row, recommended: false, detail: `${row.detail} · ${say('Also a project in Pelm')}` };
  });
  return { ...scan, worktrees };
}

/** Those that can go without a loss come first. */
export function removableWorktrees({ worktrees }: CleanGitInspection): CleanGitWorktree[] {
  // filter makes a new array, so the sort does not reorder the scan itself. The sort is stable:
  // within the recommended rows and within the others the order of the scan remains.
  return worktrees
    .filter((row) => row.removable)
    .sort((a, b) => Number(b.recommended) - Number(a.recommended));
}

export function hasAnyRemovableCandidates(scan: CleanGitInspection): boolean {
  const count = removableWorktrees(scan).length + scan.mergedBranches.length + scan.runtimeDebugFiles.length;
  return scan.isGitRepo && count > 0;
}

/** A branch can go only together with the worktree that has it checked out. */
export function isBranchSelectable(
  { removable, checkedOutInWorktree }: CleanGitBranch,
  worktrees: readonly string[],
): boolean {
  // The paths given here are the ticked worktrees, so unticking one makes the branch checked out
  // in it unselectable.
  return removable && (!checkedOutInWorktree || worktrees.includes(checkedOutInWorktree));
}

export function selectableBranches(scan: CleanGitInspection, selection: Selection): string[] {
  return scan.mergedBranches
    .filter((row) => isBranchSelectable(row, selection.worktrees))
    .map(({ name }) => name);
}

export function recommendedSelection(scan: CleanGitInspection): Selection {
  const worktrees = removableWorktrees(scan)
    .filter((row) => row.recommended)
    .map(({ path }) => path);
  // The worktrees must be chosen first: a recommended branch that is checked out counts only if
  // its worktree is among them.
  const branches = scan.mergedBranches.filter((row) => row.recommended && isBranchSelectable(row, worktrees));
  return {
    worktrees,
    branches: branches.map(({ name }) => name),
    cleanRuntime: scan.runtimeDebugFiles.length > 0,
  };
}

/**
 * After a clean-up, what was skipped stays ticked. Not so a detached worktree that has gained commits since the scan
 * `before`: one more press would discard them.
 */
export function retainSelection(
  scan: CleanGitInspection,
  selection: Selection,
  before: CleanGitInspection,
): Selection {
  // A detached head has no branch to hold new commits, hence the check of detached rows alone. A
  // path that the earlier scan did not hold does not count as moved.
  const hasMoved = ({ path, detached, head }: CleanGitWorktree) =>
    detached && before.worktrees.some((row) => row.path === path && row.head !== head);
  const stillThere = removableWorktrees(scan).filter((row) => !hasMoved(row));
  // A branch may stay ticked here although its worktree has lost its tick; requestFor leaves such
  // a branch out.
  return {
    worktrees: selection.worktrees.filter((path) => stillThere.some((row) => row.path === path)),
    branches: selection.branches.filter((name) =>
      scan.mergedBranches.some((row) => row.removable && row.name === name),
    ),
    cleanRuntime: selection.cleanRuntime && scan.runtimeDebugFiles.length > 0,
  };
}

/** Ticks worktrees together with their recommended branches, or unticks them together with all of theirs. */
export function withWorktrees(
  scan: CleanGitInspection,
  selection: Selection,
  rows: CleanGitWorktree[],
  ticked: boolean,
): Selection {
  // Ticking takes only recommended branches, but unticking takes all of them, because a branch
  // cannot go while its worktree stays.
  const theirs = scan.mergedBranches.filter(
    ({ name, recommended }) => (recommended || !ticked) && rows.some((row) => row.branch === name),
  );
  // withBranches copies the whole selection, old worktrees included, so the new list of worktrees
  // has to come after it.
  return {
    ...withBranches(
      selection,
      theirs.map(({ name }) => name),
      ticked,
    ),
    worktrees: changed(
      selection.worktrees,
      rows.map(({ path }) => path),
      ticked,
    ),
  };
}

export function withBranches(selection: Selection, names: string[], ticked: boolean): Selection {
  return { ...selection, branches: changed(selection.branches, names, ticked) };
}

/**
 * The Set drops duplicates and keeps the first position: ['a', 'b'] with ['b', 'c'] ticked becomes
 * ['a', 'b', 'c'].
 */
const changed = (list: readonly string[], members: string[], ticked: boolean) =>
  ticked ? [...new Set([...list, ...members])] : list.filter((member) => !members.includes(member));

export function requestFor(scan: CleanGitInspection, selection: Selection): CleanGitRequest {
  const isTicked = ({ path }: CleanGitWorktree) => selection.worktrees.includes(path);
  // Pruning is asked for only when every stale row is ticked; with two stale rows and one ticked
  // it stays false. The check of the length is needed because every() is true for an empty list.
  const stale = removableWorktrees(scan).filter((row) => row.prunable);
  // Ticked branches are checked once more against the ticked worktrees, since a selection may hold
  // some that are no longer selectable.
  const selectable = selectableBranches(scan, selection);
  return {
    projectPath: scan.projectPath,
    worktreePaths: [...selection.worktrees],
    worktreeHeads: Object.fromEntries(scan.worktrees.filter(isTicked).map(({ path, head }) => [path, head])),
    pruneStaleWorktrees: stale.length > 0 && stale.every(isTicked),
    branchNames: selection.branches.filter((name) => selectable.includes(name)),
    cleanRuntimeFiles: selection.cleanRuntime && scan.runtimeDebugFiles.length > 0,
  };
}

/**
 * The runtime files count as one action however many there are, and pruning adds none: two
 * worktrees, one branch and the runtime files make 4.
 */
export function totalActionCount({ worktreePaths, branchNames, cleanRuntimeFiles }: CleanGitRequest): number {
  return worktreePaths.length + branchNames.length + Number(cleanRuntimeFiles);
}
