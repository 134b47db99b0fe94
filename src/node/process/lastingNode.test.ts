/*
 * Builds a Homebrew-like tree of empty files in a temporary folder and checks which paths
 * lastingNode swaps for the link under `opt`.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { lastingNode } from './lastingNode';

test('only the Node.js that an update by Homebrew removes goes by the link that stays', () => {
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'lasting-node-')));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const installed = (...names: string[]) => {
    const program = join(root, ...names, 'bin/node');
    mkdirSync(dirname(program), { recursive: true });
    writeFileSync(program, '');
    return program;
  };
  const current = installed('Cellar/node@22/22.24.0');
  const older = installed('Cellar/node@22/22.20.0');
  const unlinked = installed('Cellar/node/25.1.0');
  const others = installed('.nvm/versions/node/v22.24.0');
  mkdirSync(join(root, 'opt'));
  // The target is relative to `opt`, where the link lies.
  symlinkSync('../Cellar/node@22/22.24.0', join(root, 'opt/node@22'));

  expect(lastingNode(current)).toBe(join(root, 'opt/node@22/bin/node'));
  // For `older` the link resolves to 22.24.0, not 22.20.0; for `unlinked` there is no `opt/node`,
  // so realpathSync throws; `others` has no Cellar part to replace.
  for (const program of [older, unlinked, others]) expect(lastingNode(program)).toBe(program);
});
