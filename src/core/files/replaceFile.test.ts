/*
 * Checks both ways of replacing a file on a real file system: what becomes of a link, of the
 * file's mode and of an old temporary file, and in which order writes to one path end. The
 * synchronous variant is wrapped in an async function so that one test body can await either.
 */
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
  ['at once', async (path: string, text: string) => replaceFileSync(path, text)],
  ['behind', replaceFile],
])(
  'replaces the file behind a link with a private one, past the leftovers of a crash (%s)',
  async (_, replace) => {
    const file = join(folder, 'real.json');
    const link = join(folder, 'link.json');
    writeFileSync(file, 'old');
    chmodSync(file, 0o644);
    // This is the name that the next write uses. It is opened with `wx`, which fails on an
    // existing file, so the leftover has to be removed first.
    writeFileSync(`${file}.tmp`, 'half a te');
    chmodSync(`${file}.tmp`, 0o644);
    symlinkSync(file, link);

    await replace(link, 'new');

    expect(readFileSync(file, 'utf8')).toBe('new');
    expect(statSync(file).mode & 0o777).toBe(0o600);
    expect(readdirSync(folder).sort()).toEqual(['link.json', 'real.json']);
  },
);

test('writes to one path end in the order of the calls, past a failed one', async () => {
  const path = join(folder, 'state.json');
  // The first text has 100,000 characters and each later one about half as many, so unqueued
  // writes could overtake each other.
  const texts = Array.from({ length: 20 }, (_, n) => String(n).repeat(100_000 >> n));
  await Promise.all(texts.map((text) => replaceFile(path, text)));
  expect(readFileSync(path, 'utf8')).toBe(texts.at(-1));

  const missing = join(folder, 'missing', 'state.json');
  await expect(replaceFile(missing, 'x')).rejects.toThrow('ENOENT');
});
