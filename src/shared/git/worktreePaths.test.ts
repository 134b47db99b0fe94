/*
 * Checks the path rules with plain objects and strings, without touching a disk. The first three
 * groups share one list of worktrees, in which one checkout lies inside another.
 */
import { expect, test } from 'vitest';
import {
  defaultWorktreePathForBranch,
  findWorktreeForPath,
  relativeSubfolderInWorktree,
  resolveWorktreeSessionCwd,
} from './worktreePaths';

/**
 * `nested` lies below `main`, so a folder in it matches both and the longer path has to win.
 */
const main = { path: '/src/app', existsOnDisk: true, hasProjectSubfolder: true };
const nested = { path: '/src/app/.worktrees/feat-x', existsOnDisk: true, hasProjectSubfolder: true };
const windows = { path: 'C:\\Work\\App', existsOnDisk: true, hasProjectSubfolder: true };
const worktrees = [main, nested, windows];

// `feat-xy` belongs to `main`, because a match must end at a slash: `feat-x` is no parent of it.
// `/SRC/app` finds nothing, since only drive paths ignore case.
test.each([
  ['/src/app/web', main],
  ['/src/app/.worktrees/feat-x/src', nested],
  ['/src/app/.worktrees/feat-xy', main],
  ['/SRC/app', undefined],
  ['c:/work/app/', windows],
  ['', undefined],
])('the worktree that holds %s', (folder, worktree) => {
  expect(findWorktreeForPath(folder, worktrees)).toBe(worktree);
});

test('a project below its worktree keeps its own letter case', () => {
  expect(relativeSubfolderInWorktree('c:/work/app/Web/', 'C:\\Work\\App')).toBe('Web');
  expect(relativeSubfolderInWorktree('/src/application', '/src/app')).toBe('');
});

test.each([
  ['the same sub-folder of another worktree', nested, '/src/app/.worktrees/feat-x/web'],
  ['its root when it lacks the sub-folder', { ...nested, hasProjectSubfolder: false }, nested.path],
  ['the project itself in its own worktree', main, '/src/app/web'],
  ['the project itself when the worktree is gone', { ...nested, existsOnDisk: false }, '/src/app/web'],
])('a session starts in %s', (_where, chosen, folder) => {
  expect(resolveWorktreeSessionCwd('/src/app/web', worktrees, chosen)).toBe(folder);
});

// Runs of forbidden characters become one dash, then dashes and dots at the ends go: `///` turns
// into `-`, then into nothing, and so gets the fallback name.
test.each([
  ['feat/12-login', 'feat-12-login'],
  ['fix: a*b', 'fix-a-b'],
  ['.hidden/', 'hidden'],
  ['///', 'worktree'],
])('the folder for branch %s', (branch, folder) => {
  expect(defaultWorktreePathForBranch('/src/app/', branch)).toBe(`/src/app/.worktrees/${folder}`);
});
