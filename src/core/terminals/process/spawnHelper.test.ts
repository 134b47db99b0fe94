/*
 * Checks the repair of a helper's missing right to run, on an empty file in a temporary folder.
 */
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ensureSpawnHelperExecutable } from './spawnHelper';

test('a helper that nobody may run is made executable', () => {
  const folder = mkdtempSync(join(tmpdir(), 'helper-'));
  const helper = join(folder, 'spawn-helper');
  writeFileSync(helper, '', { mode: 0o644 });
  ensureSpawnHelperExecutable(helper);
  // The mask drops the file type, which mode holds too.
  expect(statSync(helper).mode & 0o777).toBe(0o755);
  rmSync(folder, { recursive: true });
});
