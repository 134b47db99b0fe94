/*
 * Runs the runtime folder, log tail and source time code against real folders and a real git, with
 * nothing mocked. Each test builds a small tree, calls the code and then checks the files on disk
 * or the returned value.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree, type Tree } from '../../paths/projectTree.fixture';
import { _read_bounded_file_tail } from './logTail';
import { _compute_project_source_mtime } from './projectFacts';
import { _ensure_debug_runtime_dir } from './runtimeFolder';

const ENTRY = '.agents/runtime/';
const git = (folder: string, ...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], { cwd: folder, stdio: 'pipe' });

test('the runtime folder is kept out of the repository without touching the user’s files', async () => {
  const folder = projectTree({ '.gitignore': 'dist' });
  git(folder, 'init');
  git(folder, 'commit', '--allow-empty', '-m', 'first');
  // A new working tree needs a commit to check out, hence the empty one above.
  git(folder, 'worktree', 'add', '../tree');
  await _ensure_debug_runtime_dir(join(folder, '../tree'), 'app');
  await _ensure_debug_runtime_dir(folder);
  const list = readFileSync(join(folder, '.git/info/exclude'), 'utf8');
  // Both calls write to the one list that the two working trees share. Two parts after the split
  // mean that the entry stands there once.
  expect(list.split(ENTRY)).toHaveLength(2);
  expect(readFileSync(join(folder, '.gitignore'), 'utf8')).toBe('dist');
  expect(statSync(join(folder, '../tree', ENTRY, 'targets/app')).isDirectory()).toBe(true);
});

test.each<Tree>([{ '.git/HEAD': '', '.git/info': 'no folder' }, { '.git/': '' }])(
  'where no repository takes the entry, only an ignore file that is there gets it: %j',
  async (git) => {
    const root = projectTree({ ...git, 'app/.gitignore': 'dist' });
    await _ensure_debug_runtime_dir(join(root, 'app'));
    // The file had no line break at its end, so one is put in before the entry.
    expect(readFileSync(join(root, 'app/.gitignore'), 'utf8')).toBe(`dist\n${ENTRY}\n`);
  },
);

test('of a large log only the end is read; a folder without sources has no time', async () => {
  // 200,000 characters of three bytes make 600,000 bytes, more than even the longer read of
  // 262,144 takes in.
  const folder = projectTree({ log: `${'漢'.repeat(200_000)}\nlast line\n`, '.agents/x.c': '' });
  expect(await _read_bounded_file_tail(join(folder, 'log'), 9)).toMatch(/\nlast line$/);
  expect(await _read_bounded_file_tail(folder)).toBe('');
  expect(await _compute_project_source_mtime(join(folder, '.agents/none'))).toBe(0);
});
