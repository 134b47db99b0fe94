/*
 * Checks the bridge against real files in a temporary folder made anew for each test. The first
 * test follows the tool's copy through its size, time and mode; the others write project manifests
 * and compare the whole environment that a terminal would get.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { KestCliBridge } from './kestCliBridge';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'companion-'));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function write(path: string, content: unknown): string {
  const file = join(root, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  return file;
}

test('the tool is copied when the shipped one changed, and can be run in any case', () => {
  const name = 'kestcli';
  const shipped = write(`out/cli/${name}`, 'one');
  const bridge = new KestCliBridge(join(root, 'bin'));
  const staged = join(bridge.ensureBinaryOnDisk(root), name);
  // "own" is as long as "one", and the next line gives it the shipped file's times. The bridge
  // therefore takes it for current, and the surviving text proves that nothing was copied.
  writeFileSync(staged, 'own');
  utimesSync(staged, statSync(shipped).atime, statSync(shipped).mtime);
  // The mode is wrong while size and time match, so it has to be repaired without a copy.
  chmodSync(staged, 0o644);
  bridge.ensureBinaryOnDisk(root);
  expect([readFileSync(staged, 'utf8'), statSync(staged).mode & 0o777]).toEqual(['own', 0o755]);
  // `utimesSync` counts in seconds: 2000 here is the 2_000_000 ms expected below.
  utimesSync(shipped, 1000, 2000);
  bridge.ensureBinaryOnDisk(root);
  expect([readFileSync(staged, 'utf8'), statSync(staged).mtimeMs]).toEqual(['one', 2_000_000]);
});

describe('a terminal is told of its project', () => {
  // The folders under `root` need not exist, since a manifest that cannot be read counts as
  // absent.
  const environment = (cwd: string, input = {}) =>
    new KestCliBridge(join(root, 'bin')).prepareSessionEnv({
      cwd: join(root, cwd),
      repoRoot: root,
      dataDir: '/data',
      backendUrl: 'http://127.0.0.1:1//',
      agentMode: true,
      ...input,
    }).env;
  const ofApplication = () => ({
    KEST_BACKEND_URL: 'http://127.0.0.1:1',
    KEST_DOC_LIB_URL: 'http://127.0.0.1:1/api/doc-library',
    KEST_DATA_DIR: '/data',
    KEST_REPO_ROOT: root,
  });

  test('from its manifests above the folder', () => {
    const target = { project_type: 'bsp-driver-dts', target_profile: 'board.x', lang: 'rust' };
    // From `a/b` the search visits `a/b`, `a` and `root`, so the third and last folder holds this
    // manifest.
    write('ipc-deploy.json', { applications: [target, { lang: ' c ' }, { lang: 'rust' }] });
    write('.agents/doc-manifest.json', { modules: [' gpio', 'spi', 'gpio'] });
    expect(environment('a/b', { agentMode: false })).toEqual({
      ...ofApplication(),
      KEST_CLI_AGENT_MODE: '0',
      KEST_PERSONA: 'kest-arm',
      KEST_PROJECT_TYPE: 'bsp-driver-dts',
      KEST_BOARD_ID: 'board.x',
      KEST_STACKS: 'rust,c',
      KEST_MODULES: 'gpio,spi',
    });
    expect(environment('a/b', { persona: 'kest-desktop' }).KEST_BOARD_ID).toBeUndefined();
    // One level deeper, `root` would be the fourth folder, so no project variable is set.
    expect(environment('a/b/c')).toEqual({ ...ofApplication(), KEST_CLI_AGENT_MODE: '1' });
  });

  test('from its documents alone', () => {
    // No persona is expected despite the board: documents alone do not decide it.
    write('p/.agents/doc-manifest.json', { tech_stack: 'go', target_profile: 'board.y' });
    expect(environment('p')).toEqual({
      ...ofApplication(),
      KEST_CLI_AGENT_MODE: '1',
      KEST_BOARD_ID: 'board.y',
      KEST_STACKS: 'go',
    });
  });
});
