/*
 * Checks how a terminal's folder, project and persona become one group key, using real folders
 * under a temporary root. An explicit key comes first, then the repository, the project and the
 * folder. Answers are remembered per folder, so the last test depends on when each folder was
 * first asked about.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lookAgainAt, normalizePathKey, resolveProjectGroupKey } from './projectGroup';
import { runGit } from './runGit';
import { makeFolderOutside } from './testRepository';

let root: string;
beforeEach(() => {
  // Keys hold resolved paths, so a temporary folder reached through a link must be resolved too.
  root = realpathSync(mkdtempSync(join(tmpdir(), 'group-')));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

test('the worktrees of one repository are one project', async () => {
  const repo = join(root, 'repo');
  mkdirSync(join(repo, 'src'), { recursive: true });
  const own = ['-c', 'user.name=a', '-c', 'user.email=a@b'];
  await runGit(repo, ['init']);
  await runGit(repo, [...own, 'commit', '--allow-empty', '-m', 'first']);
  expect(await runGit(repo, ['worktree', 'add', '../linked'])).toMatchObject({ ok: true });
  const key = `kest-arm::git:${repo}/.git`;
  for (const cwd of [join(repo, 'src'), join(root, 'linked')]) {
    expect(resolveProjectGroupKey({ cwd, projectId: 'p', persona: 'kest-arm' })).toBe(key);
  }
});

test('outside a repository the project counts, then the folder', () => {
  const cwd = makeFolderOutside(root);
  // What an agent's sandbox can leave behind.
  mkdirSync(join(cwd, '../.git'));
  // The empty `.git` lies one level up and has no HEAD, so the search passes over it, and the
  // trimmed project id decides.
  expect(resolveProjectGroupKey({ cwd, projectId: ' p ' })).toBe('default::project:p');
  expect(resolveProjectGroupKey({ cwd: `${cwd}/` })).toBe(`default::cwd:${cwd}`);
  expect(resolveProjectGroupKey({ cwd }, 'own')).toBe('default::own');
  expect(normalizePathKey('C:\\Work\\Repo\\')).toBe('c:/work/repo');
});

test('a folder that becomes a repository is one at once for who waits, and soon for all others', async () => {
  const [first, second] = ['a', 'b'].map((name) => makeFolderOutside(join(root, name)));
  const keyOf = (cwd = '') => resolveProjectGroupKey({ cwd, projectId: 'p' });
  for (const cwd of [first, second]) {
    expect(keyOf(cwd)).toBe('default::project:p');
    mkdirSync(join(cwd ?? '', '.git'));
  }
  await lookAgainAt(first ?? '');
  expect(keyOf(first)).toBe(`default::git:${first}/.git`);

  // At an age of 10,000 ms an answer is due for another look; whoever asks then still gets the old
  // one, and the new one arrives behind it.
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 10_000);
  expect(keyOf(second)).toBe('default::project:p');
  const isSeen = () => expect(keyOf(second)).toBe(`default::git:${second}/.git`);
  await vi.waitFor(isSeen, 10_000);
  later.mockRestore();
});
