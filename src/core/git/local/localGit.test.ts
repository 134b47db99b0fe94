/*
 * Checks the local git reads against one real repository with a linked worktree and one untracked
 * file. All tests share it, so the setting made in the first stays for the others. The linked path
 * has a space, which the quoted command in the last table has to survive.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { resolveWorktreeRootSync } from '../projectGroup';
import { makeFolderOutside, TestRepository } from '../testRepository';
import { detectDuplicateWorktreeCommand } from './duplicateWorktree';
import { readLocalProjectGitStatus } from './localGit';

const repository = await TestRepository.create();
const { root, folder } = repository;
const linked = join(folder, 'my tree');
const outside = makeFolderOutside(folder);
await repository.git('worktree', 'add', '-b', 'cart', linked);
repository.write('src/new', '');
afterAll(() => repository.remove());

test('the status is read without running a program that the repository names', async () => {
  // Git would run this command during a status, leaving a file `ran` in the work tree.
  await repository.git('config', 'core.fsmonitor', 'touch ran');
  expect(await readLocalProjectGitStatus(root)).toMatchObject({
    branch: 'main',
    worktrees: [{ path: root }, { path: linked, branch: 'cart' }],
    changes: ['?? src/'],
    recentCommits: [expect.stringMatching(/ first$/)],
  });
  expect(existsSync(join(root, 'ran'))).toBe(false);
  expect((await readLocalProjectGitStatus(outside)).note).toMatch(/^Not a local git/);
});

test('each worktree is a root, and so is a folder outside of all', () => {
  expect([join(root, 'src'), linked, outside].map(resolveWorktreeRootSync)).toEqual([root, linked, outside]);
});

// The last case starts from `main`, which is checked out already, but the branch it would make is
// `new`, so nothing is in the way.
test.each([
  ['git worktree add "../my tree" main', 'Duplicate git worktree path already exists (../my tree).'],
  ['git worktree add -f ../x cart', 'Git branch "cart" is already checked out in an existing worktree.'],
  ['git worktree add -b new ../x main', undefined],
])('%s', async (request, reason) => expect(await detectDuplicateWorktreeCommand(request, root)).toBe(reason));
