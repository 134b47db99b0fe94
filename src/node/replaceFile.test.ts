import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { replaceFile, replaceFileSync } from './replaceFile';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'replace-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test.each([
  ['at once', async (...args: Parameters<typeof replaceFileSync>) => replaceFileSync(...args)],
  ['behind', replaceFile],
])(
  'replaces the file behind a link with a private one, past the leftovers of a crash (%s)',
  async (_, replace) => {
    const file = join(folder, 'real.json');
    const link = join(folder, 'link.json');
    writeFileSync(file, 'old');
    chmodSync(file, 0o644);
    const endedProcess = spawnSync('true').pid;
    writeFileSync(join(folder, `.pelm-${endedProcess}-1.tmp`), 'half a te');
    symlinkSync(file, link);

    await replace(link, 'new', { mode: 0o600 });

    expect(readFileSync(file, 'utf8')).toBe('new');
    expect(statSync(file).mode & 0o777).toBe(0o600);
    expect(readdirSync(folder).sort()).toEqual(['link.json', 'real.json']);
  },
);

test.each([
  ['at once', async (...args: Parameters<typeof replaceFileSync>) => replaceFileSync(...args)],
  ['behind', replaceFile],
])('a file that a group may write stays so (%s)', async (_, replace) => {
  const file = join(folder, 'shared.md');
  writeFileSync(file, 'old');
  chmodSync(file, 0o664);
  await replace(file, 'new');
  expect(statSync(file).mode & 0o777).toBe(0o664);
});

test('writes to one path end in the order of the calls, past a failed one', async () => {
  const path = join(folder, 'state.json');
  const texts = Array.from({ length: 20 }, (_, n) => String(n).repeat(100_000 >> n));
  await Promise.all(texts.map((text) => replaceFile(path, text)));
  expect(readFileSync(path, 'utf8')).toBe(texts.at(-1));

  const belowFile = join(path, 'state.json');
  await expect(replaceFile(belowFile, 'x')).rejects.toThrow('EEXIST');
});
