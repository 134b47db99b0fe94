import { expect, test } from 'vitest';
import { type CleanGitWorktree, failedInspection } from '../../../shared/git/cleanGit';
import { NOTHING, retainSelection } from './selection';

test('a detached worktree that has gained commits since the scan is not ticked for the next press', () => {
  const texts = { branch: null, lockReason: null, prunableReason: null, statusLabel: '', detail: '' };
  const marks = {
    bare: false,
    isMain: false,
    isCurrentProject: false,
    locked: false,
    lockProcessDead: false,
  };
  const state = { existsOnDisk: true, prunable: false, clean: true, dirtyCount: 0, hasActiveTerminal: false };
  const row = (path: string, head: string): CleanGitWorktree => ({
    ...{ path, head, shortHead: head, ...texts, ...marks, ...state },
    ...{ detached: true, syncState: 'unpushed', removable: true, recommended: false },
  });
  const scan = (head: string) => ({
    ...failedInspection('/app', ''),
    worktrees: [row('/kept', '1'), row('/moved', head)],
  });
  const selection = { ...NOTHING, worktrees: ['/kept', '/moved'] };
  expect(retainSelection(scan('2'), selection, scan('1')).worktrees).toEqual(['/kept']);
});
