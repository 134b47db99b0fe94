/*
 * Checks which pull requests and files are picked out of a reply, using real files in a temporary
 * folder. `shop` plays the agent's folder, and `secret.txt` lies beside it, so that names leading
 * outside point at something that exists.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dashboardArtifacts, resolveDashboardFile } from './artifacts';

/**
 * The temporary folder may itself be reached through a link. Real paths are needed here because
 * `resolveDashboardFile` returns them and the last test compares.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), 'artifacts-')));
const cwd = join(root, 'shop');

beforeAll(() => {
  mkdirSync(join(cwd, 'docs'), { recursive: true });
  for (const path of ['shop/docs/notes.md', 'shop/docs/two words.txt', 'secret.txt']) {
    writeFileSync(join(root, path), '');
  }
  // `up/secret.txt` looks like a path inside the folder, but leads out of it once the link is
  // followed.
  symlinkSync(root, join(cwd, 'up'));
});
afterAll(() => rmSync(root, { recursive: true }));

const PULL = 'https://github.com/acme/shop/pull/12';

/**
 * Each reply stands with the expected artifacts, written as label, value and whether it can be
 * opened.
 */
const REPLIES = [
  [`See ${PULL}, PR #12 and pull request # 13.`, [`PR #12 ${PULL} true`, 'PR #13 #13 false']],
  ['https://github.com.evil.example/acme/shop/pull/1 https://githubxcom/acme/shop/pull/1', []],
  ['`docs/notes.md:42:7` (docs/notes.md:3)', ['docs/notes.md docs/notes.md true']],
  ['`docs/two words.txt`, docs/notes.md.', ['docs/two words.txt docs/two words.txt true']],
  [`\`../secret.txt\` up/secret.txt \`up/secret.txt\` \`${root}/secret.txt\` \`docs\` docs/none.md`, []],
] as const;

test.each(REPLIES)('%s', async (reply, named) => {
  const artifacts = await dashboardArtifacts(reply, cwd);
  expect(artifacts.map(({ label, value, openable }) => `${label} ${value} ${openable}`)).toEqual(named);
});

test('eight are enough', async () => {
  // The twenty mentions fill the list by themselves, so it is cut to eight and the file is not
  // reached.
  const reply = Array.from({ length: 20 }, (_, number) => `PR #${number}`).join(' ');
  expect(await dashboardArtifacts(`${reply} \`docs/notes.md\``, cwd)).toHaveLength(8);
});

test('an absolute name of a file in the folder is as good as any', async () => {
  const path = join(cwd, 'docs', 'notes.md');
  expect(await resolveDashboardFile(cwd, path)).toBe(path);
});
