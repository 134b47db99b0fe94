/*
 * Runs makeFolder on the real file system, for a nested path and for a refusal.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isDir } from './fileTests';
import { makeFolder } from './makeFolder';

test('folders are made as deep as needed, by two at once', async () => {
  const root = mkdtempSync(join(tmpdir(), 'folder-'));
  const folder = join(root, 'a', 'b', 'c');
  // Both calls may find a level missing; the later mkdir then fails and must accept the folder
  // that is there.
  await Promise.all([makeFolder(folder), makeFolder(folder)]);
  expect(isDir(folder)).toBe(true);
  rmSync(root, { recursive: true });
});

test.runIf(process.platform === 'linux')('a place that takes no folders refuses at once', async () => {
  await expect(makeFolder('/proc/none/app')).rejects.toThrow('ENOENT');
});
