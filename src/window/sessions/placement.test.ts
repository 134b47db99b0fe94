/*
 * Checks how a project's folder becomes a placement, and how a choice made on it becomes the
 * folder where a session starts. The core is an object of prepared answers, so no repository is
 * needed. Most cases run in the order the dialog depends on: inspect the project, build on
 * `firstChoice`, then prepare the folder.
 */
import { expect, test, vi } from 'vitest';
import type {
  SharedWorktreeOverview,
  WorktreeCreateOptions,
  WorktreeOverviewEntry,
} from '../../shared/git/worktrees';
import { completeCore } from '../state/core';
import {
  canSubmit,
  firstChoice,
  inspectProject,
  makesWorktree,
  type PlacementCore,
  PlacementError,
  prepareFolder,
} from './placement';

/**
 * The cast lets an entry leave out the facts these tests do not use; `facts` comes last and so
 * wins over the defaults.
 */
const worktree = (path: string, facts: Partial<WorktreeOverviewEntry> = {}) =>
  ({
    path,
    branch: 'main',
    existsOnDisk: true,
    hasProjectSubfolder: true,
    ...facts,
  }) as WorktreeOverviewEntry;

/**
 * "/gone" is not on disk, so it never gets into a placement. The project sits in "web" below
 * "/app", which is why a session in "/wt" is expected in "/wt/web".
 */
const OVERVIEW = {
  ...{ ok: true, isGitRepo: true, projectFolderExists: true, projectPath: '/app/web', scannedAtMs: 0 },
  companionSessions: [],
  worktrees: [worktree('/app'), worktree('/wt', { branch: 'b' }), worktree('/gone', { existsOnDisk: false })],
} satisfies SharedWorktreeOverview;

const OPTIONS = {
  ...{ ok: true, isGitRepo: true, hasCommits: true, repoRoot: '/app', currentBranch: 'main', shortHead: '1' },
  branches: [
    { name: 'main', checkedOutIn: '/app' },
    { name: 'free', checkedOutIn: null },
  ],
} satisfies WorktreeCreateOptions;

/**
 * `answers` is spread last, so a test replaces just the calls it is about. Each core gets its own
 * mock, and recorded calls do not leak between tests.
 */
const coreWith = (answers: Partial<PlacementCore>): PlacementCore => ({
  getWorktreeOverview: async () => OVERVIEW,
  getWorktreeCreateOptions: async () => OPTIONS,
  createWorktree: vi.fn<PlacementCore['createWorktree']>(async () => ({
    ok: true,
    worktreePath: '/n',
    sessionCwd: '/n/web',
    branch: 'x',
  })),
  ...answers,
});

// The second row keeps `projectFolderExists: true` from `OVERVIEW`, so a failed look still gives a
// folder. The third sets it to undefined, and the same failure becomes an error.
test.each([
  ['a plain folder', { isGitRepo: false }, { kind: 'folder', isGitSilent: false }],
  ['a folder that git cannot read', { ok: false, error: 'locked' }, { kind: 'folder', isGitSilent: true }],
  [
    'a missing folder',
    { ok: false, projectFolderExists: undefined, error: 'No folder' },
    { kind: 'error', error: 'No folder' },
  ],
])('%s', async (_what, answer, placement) => {
  const core = coreWith({ getWorktreeOverview: async () => ({ ...OVERVIEW, ...answer }) });
  expect(await inspectProject(core, '/app/web')).toEqual(placement);
  expect(canSubmit(await inspectProject(core, '/app/web'), firstChoice(undefined, ''))).toBe(
    placement.kind === 'folder',
  );
});

// `isGitSilent` stays false: having no means to look is not the same as a repository that git
// fails to read.
test('where nobody can look into folders a session starts in that of the project', async () => {
  expect(await inspectProject(completeCore({}), '/app/web')).toEqual({ kind: 'folder', isGitSilent: false });
});

test('a new worktree takes what was typed, and leaves the rest to the core', async () => {
  const core = coreWith({});
  const placement = await inspectProject(core, '/app/web');
  const choice = {
    ...firstChoice(placement, '/app/web'),
    newBranchName: ' feat/x ',
    customWorktreePath: ' ',
  };
  // If this were false, `prepareFolder` would look up the preselected "/app" and never reach
  // `createWorktree`.
  expect(makesWorktree(placement, choice)).toBe(true);
  // The answer is the core's `sessionCwd`, not its `worktreePath` "/n".
  expect(await prepareFolder(core, '/app/web', placement, choice)).toBe('/n/web');
  expect(core.createWorktree).toHaveBeenCalledWith({
    ...{ projectPath: '/app/web', branchName: 'feat/x', useExistingBranch: false },
    ...{ baseRef: undefined, worktreePath: undefined },
  });
  expect(canSubmit(placement, { ...choice, newBranchName: ' ' })).toBe(false);
  // Prefilled with the first free branch: "main" is skipped because "/app" has it checked out.
  expect(choice.existingBranchName).toBe('free');
});

test('a repository without commits offers the worktree that holds the project', async () => {
  const options = { ...OPTIONS, hasCommits: false };
  const core = coreWith({ getWorktreeCreateOptions: async () => options });
  const placement = await inspectProject(core, '/app/web');
  const choice = firstChoice(placement, '/app/web');
  expect(choice).toMatchObject({ useExistingWorktree: true, selectedWorktreePath: '/app' });
  // The second look finds "/app" unchanged, and the project's place within it leads back to
  // "/app/web".
  expect(await prepareFolder(core, '/app/web', placement, choice)).toBe('/app/web');
});

// The last value is the path the refusal should carry: empty when the worktree is no longer found,
// "/wt" when it is found but shows "c" instead of "b".
test.each([
  ['is gone', [worktree('/app')], ''],
  ['shows another branch', [worktree('/app'), worktree('/wt', { branch: 'c' })], '/wt'],
])('a worktree that %s meanwhile is shown anew before a session starts there', async (_what, now, path) => {
  // Read anew on each call, so reassigning it changes what the second look sees while `placement`
  // keeps the old list.
  let worktrees = OVERVIEW.worktrees;
  const core = coreWith({ getWorktreeOverview: async () => ({ ...OVERVIEW, worktrees }) });
  const placement = await inspectProject(core, '/app/web');
  const choice = {
    ...firstChoice(placement, '/app/web'),
    useExistingWorktree: true,
    selectedWorktreePath: '/wt',
  };
  expect(await prepareFolder(core, '/app/web', placement, choice)).toBe('/wt/web');
  worktrees = now;
  // Turns the rejection into a value; had the call succeeded, this would be a string and the next
  // check would fail.
  const refused = await prepareFolder(core, '/app/web', placement, choice).catch((error: unknown) => error);
  expect(refused).toBeInstanceOf(PlacementError);
  expect(refused).toMatchObject({
    now: { selectedWorktreePath: path, placement: { overview: { worktrees: now } } },
  });
});
