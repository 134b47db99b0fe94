/*
 * Runs the issue functions against a fake `gh`, a shell script in a temporary folder that comes
 * first in PATH. Each script plays one behaviour of the client through its output, exit code or
 * delay. The same folder is passed as the project, so what a script writes to its working
 * directory can be read back.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createFeatureIssue, getFeatureIssue } from './featureIssues';

const ADDRESS = 'https://github.example/team/app/issues/42';
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'issues-'));
  // The rest of PATH stays, because the scripts themselves need programs such as `cat` and
  // `sleep`.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const client = (script: string) =>
  writeFileSync(join(folder, 'gh'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

test('only numbers and addresses of issues reach the client', async () => {
  // `$3` is the argument after `issue view`, so the title shows what reached the client: ' #42 '
  // arrives as 42.
  client(`echo '{"number": 42, "title": "'$3'", "body": null, "url": "u"}'`);
  expect(await getFeatureIssue(folder, ' #42 ')).toEqual({
    ok: true,
    issue: { number: 42, title: '42', body: '', url: 'u' },
  });
  expect(await getFeatureIssue(folder, `${ADDRESS}/`)).toMatchObject({ ok: true });
  for (const reference of ['042', '##42', '-1', '--web', `${ADDRESS}?x`, ADDRESS.replace('issues', 'pull')]) {
    expect(await getFeatureIssue(folder, reference)).toEqual({
      ok: false,
      error: 'Enter an issue number or a full issue URL.',
    });
  }
});

test.each([
  ['echo "not signed in" >&2; exit 4', /^not signed in$/],
  ['exit 1', /gh issue view 1/],
  ['echo null', /Invalid issue response/],
  ['echo soon', /JSON/],
])('a client that does `%s` gives an error', async (script, error) => {
  client(script);
  expect(await getFeatureIssue(folder, '1')).toEqual({ ok: false, error: expect.stringMatching(error) });
});

test('an issue is made in the repository of the project, with its body as it was typed', async () => {
  // The script prints GIT_DIR between two bars; nothing between them proves that the variable was
  // taken out of its environment.
  vi.stubEnv('GIT_DIR', '/elsewhere');
  client(`{ echo "$4|$GIT_DIR|"; cat; } > seen; echo ${ADDRESS}`);
  expect(await createFeatureIssue(folder, ' Log in ', ' a\n')).toEqual({
    ok: true,
    issue: { number: 42, title: 'Log in', body: ' a\n', url: ADDRESS },
  });
  expect(readFileSync(join(folder, 'seen'), 'utf8')).toBe('Log in||\n a\n');
});

test('the user is warned where the issue may have been made', async () => {
  const warning = { ok: false, error: expect.stringContaining('Check GitHub before retrying') };
  client('echo done');
  expect(await createFeatureIssue(folder, 'Log in', '')).toEqual(warning);

  // The file `started` tells the test that the script runs. With `exec`, sleep takes over the
  // shell's process, so ending that process leaves no sleeping child behind.
  client('touch started; exec sleep 600');
  // This has to precede the call, so that the time limit is set on the fake clock and 60 seconds
  // can pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const hanging = createFeatureIssue(folder, 'Log in', '');
  await vi.waitUntil(() => existsSync(join(folder, 'started')), 20_000);
  vi.advanceTimersByTime(60_000);
  expect(await hanging).toEqual(warning);
});
