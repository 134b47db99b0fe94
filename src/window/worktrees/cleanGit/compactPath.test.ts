/*
 * Checks the short forms of a folder against the root '/work/app/', whose trailing slash must not
 * matter. '/work/app-2' guards against taking a mere shared prefix for a folder inside.
 */
import { expect, test } from 'vitest';
import { formatCompactWorktreePath } from './compactPath';

test.each([
  ['/work/app', 'app (repo root)'],
  ['\\work\\app\\.worktrees\\feat-1', './.worktrees/feat-1'],
  ['/work/app-2', '/work/app-2'],
  ['/Users/ann/src/other', '~/src/other'],
  ['/srv/ci/agents/runner-04/workspaces/checkout-redesign', '…/workspaces/checkout-redesign'],
  ['C:\\src\\other', 'C:\\src\\other'],
])('%s is shown as %s', (path, shown) => {
  expect(formatCompactWorktreePath(path, '/work/app/')).toBe(shown);
});
