/*
 * Runs real git in two temporary repositories to check that a foreign environment cannot redirect
 * a run, that failures come back as answers and not as exceptions, and that bytes arrive
 * undecoded. The repositories differ in their branch names, so the name that git prints tells
 * which one it worked in.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { runGit, runGitBytes } from './runGit';

let repo: string;
let other: string;

beforeAll(async () => {
  repo = mkdtempSync(join(tmpdir(), 'git-run-'));
  other = mkdtempSync(join(tmpdir(), 'git-other-'));
  await runGit(repo, ['init', '-b', 'ours']);
  await runGit(other, ['init', '-b', 'theirs']);
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => {
  for (const folder of [repo, other]) rmSync(folder, { recursive: true, force: true });
});

test('a repository named in the environment of the application is not the one that git works in', async () => {
  // The runner reads `process.env` anew at each call, so this would reach git if it were not
  // removed on the way.
  vi.stubEnv('GIT_DIR', join(other, '.git'));
  expect(await runGit(repo, ['symbolic-ref', '--short', 'HEAD'])).toMatchObject({
    ok: true,
    stdout: 'ours\n',
  });
});

test.each([
  ['git refuses', () => runGit(repo, ['rev-parse', '--verify', 'nothing']), 128],
  ['git says nothing', () => runGit(repo, ['config', 'no.such']), 1],
  ['the folder is missing', () => runGit(join(repo, 'gone'), ['status']), 1],
  ['the folder cannot be named', () => runGit('a\0b', ['status']), 1],
  [
    'git takes too long',
    () => runGit(repo, ['-c', 'alias.wait=!exec sleep 5', 'wait'], { timeoutMs: 200 }),
    1,
  ],
  ['git says too much', () => runGit(repo, ['version'], { maxBytes: 4 }), 1],
])('an answer that says why when %s', async (_case, run, code) => {
  const result = await run();
  expect(result).toMatchObject({ ok: false, code });
  // `git config` ends with 1 and prints nothing for an unset key; the runner's own `Command
  // failed` text fills the gap.
  expect(result.stderr).not.toBe('');
});

test('output can be had as bytes, from a git with an environment of its own', async () => {
  const args = ['-c', 'alias.say=!printf "$WORD\\377"', 'say'];
  const { stdout } = await runGitBytes(repo, args, { env: { WORD: 'a' } });
  // 0xff cannot occur in UTF-8, so decoding would have lost it.
  expect([...stdout]).toEqual([0x61, 0xff]);
});
