/*
 * Checks two cases in which a worktree must lose its tick: its head has moved, or another project
 * lies in it. Both scans start from failedInspection to fill the fields that do not matter here,
 * and replace the worktrees.
 */
import { expect, test } from 'vitest';
import { type CleanGitWorktree, failedInspection } from '../../../shared/git/cleanGit';
import { NOTHING, recommendedSelection, retainSelection, withProjects } from './selection';

/**
 * Every row is detached, removable and on disk, so the tests vary the path, the head and the
 * recommendation alone.
 */
function row(path: string, head: string, recommended = false): CleanGitWorktree {
  const texts = { branch: null, lockReason: null, prunableReason: null, statusLabel: '', detail: '' };
  const marks = {
    bare: false,
    isMain: false,
    isCurrentProject: false,
    locked: false,
    lockProcessDead: false,
  };
  const state = { existsOnDisk: true, prunable: false, clean: true, dirtyCount: 0, hasActiveTerminal: false };
  return {
    ...{ path, head, shortHead: head, ...texts, ...marks, ...state },
    ...{ detached: true, syncState: 'unpushed', removable: true, recommended },
  };
}

test('a detached worktree that has gained commits since the scan is not ticked for the next press', () => {
  const scan = (head: string) => ({
    ...failedInspection('/app', ''),
    worktrees: [row('/kept', '1'), row('/moved', head)],
  });
  const selection = { ...NOTHING, worktrees: ['/kept', '/moved'] };
  expect(retainSelection(scan('2'), selection, scan('1')).worktrees).toEqual(['/kept']);
});

test('a worktree in which another project lies is not ticked', () => {
  // '/hotfix2' merely starts like the project '/hotfix/' and keeps its tick, while '/mono' loses
  // it to a project two folders deeper.
  const worktrees = ['/hotfix', '/hotfix2', '/mono'].map((path) => row(path, '1', true));
  const scan = withProjects({ ...failedInspection('/app', ''), worktrees }, [
    { path: '/app' },
    { path: '/hotfix/' },
    { path: '/mono/apps/web' },
  ]);
  expect(recommendedSelection(scan).worktrees).toEqual(['/hotfix2']);
});
