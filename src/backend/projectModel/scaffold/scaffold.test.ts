/*
 * Runs the scaffolding of build targets against real temporary project trees with the bundled
 * catalogs. The cases cover the files that are created, the target that comes back, the numbering
 * of ids that are taken, and the refusals. Several tests scaffold more than once in the same
 * folder, since the manifest written by one call is what the next one reads.
 */
import { readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../shared/settings/records';
import { createCatalogs } from '../../catalog/catalogs';
import { bundledLibrary } from '../../catalog/documents/bundledLibrary.fixture';
import { projectTree } from '../../paths/projectTree.fixture';
import { scaffold_project_target } from './scaffoldTarget';

/**
 * Does not begin with 'desktop.', so with stacks such as go, rust or c the target counts as one
 * for a board.
 */
const BOARD = 'phytec.phyboard-am64x-alpha.linux';
const catalogs = createCatalogs(bundledLibrary);

/**
 * Throws on a refusal, so that the tests can read the members of a successful result without
 * checking each time.
 */
async function scaffold(folder: string, request: JsonObject) {
  const result = await scaffold_project_target(folder, request, {}, catalogs);
  if (!result.ok) throw new Error(String(result.error));
  return result;
}

const textIn = (folder: string, path: string) => readFileSync(join(folder, path), 'utf8');

test('a service in Go gets a folder of its own, once', async () => {
  // The folder's name matters: it comes back as 'my-project' in the module line of go.mod.
  const folder = projectTree({}, 'My Project');
  // Everything but the folder is left to the defaults: the id 'api' comes from the last segment,
  // the stack is go-api, and it runs on this computer.
  const request = { cwd: 'services/api' };
  const first = await scaffold(folder, request);
  expect(first.created_files).toEqual(['services/api/go.mod', 'services/api/main.go']);
  expect(first.target).toMatchObject({
    id: 'api',
    lang: 'go-api',
    mode: 'service',
    project_type: 'backend-service',
    build_cmd: 'go build -ldflags="-s -w" -o target/api .',
    run_cmd: './target/api',
    target_bin_path: 'local-desktop',
  });
  expect(textIn(folder, 'services/api/go.mod')).toBe('module my-project/api\n\ngo 1.22\n');
  expect(textIn(folder, 'services/api/main.go')).toContain('const service = "api"\n');
  expect(JSON.parse(textIn(folder, 'ipc-deploy.json')).targets).toMatchObject([
    { id: 'api', cwd: 'services/api' },
  ]);

  // The same id in the same folder replaces its own entry, and files that exist are left alone, so
  // nothing is created and one target remains.
  const again = await scaffold(folder, request);
  expect([again.created_files, again.targets.length]).toEqual([[], 1]);
});

// The first row shows that the project's root gets a target but no files. In the second the id
// 'api.v2' is kept, while Cargo's output bears the package name 'api-v2'. In the third 'My App' is
// no valid id and becomes 'my-app'. The last shows that a given build command is trimmed and wins,
// while the missing run command is still filled in.
test.each<[JsonObject, JsonObject, files: string]>([
  [{}, { id: 'go-api-app', cwd: '.' }, ''],
  [
    { cwd: 'a', lang: 'rust', id: 'api.v2', target_profile: BOARD, abi: 'gnu.2.30' },
    {
      id: 'api.v2',
      build_cmd: 'cargo build --release --target aarch64-unknown-linux-gnu',
      host_artifact: 'target/aarch64-unknown-linux-gnu/release/api-v2',
      target_bin_path: '/tmp/brenvik/api.v2',
      run_cmd: '',
    },
    'a/Cargo.toml a/src/main.rs',
  ],
  [
    { cwd: 'a', lang: 'C', id: 'My App', target_profile: BOARD },
    {
      id: 'my-app',
      build_cmd:
        'mkdir -p target && zig cc -target aarch64-linux-musl -std=gnu11 -O2 -static src/main.c -o target/my-app -lm',
    },
    'a/src/main.c',
  ],
  [
    { cwd: 'a', lang: 'ts-node-cli' },
    { build_cmd: 'npm install --no-audit --no-fund && npm run build', run_cmd: 'node target/summary.js' },
    'a/package.json a/sample.json a/summary.ts',
  ],
  [
    { cwd: 'a', lang: 'python-api', build_cmd: ' make ', scaffold_files: false },
    { build_cmd: 'make', run_cmd: 'python3 api_server.py' },
    '',
  ],
])('the request %j gives the target %j', async (request, expected, files) => {
  const folder = projectTree({});
  const { target, created_files } = await scaffold(folder, request);
  expect(target).toMatchObject(expected);
  // Sorted, so that the order in which the files are written does not matter.
  expect(created_files.toSorted().join(' ')).toBe(files);
});

test('a taken id gets a number, and its own place on the board', async () => {
  // A Go source that is already there keeps main.go from being added to b, so only go.mod is new.
  const folder = projectTree({ 'b/mine.go': 'package main\n' });
  const board = { lang: 'go', target_profile: BOARD };
  await scaffold(folder, { ...board, cwd: 'a', id: 'io' });
  const { target, targets, created_files } = await scaffold(folder, { ...board, cwd: 'b', id: 'io' });
  expect(target).toMatchObject({ id: 'io-2', name: 'io', target_bin_path: '/tmp/brenvik/io-2' });
  // Only the end of the list is compared, because the first call may also take over targets found
  // in the project's files.
  expect(targets.map(({ id }) => id).slice(-2)).toEqual(['io', 'io-2']);
  expect(created_files).toEqual(['b/go.mod']);
  // A path given in the request stays as it is, even though the id becomes 'io-3'.
  const given = await scaffold(folder, { ...board, cwd: 'c', id: 'io', target_bin_path: '/tmp/brenvik/io' });
  expect(given.target).toMatchObject({ id: 'io-3', target_bin_path: '/tmp/brenvik/io' });
  // Ids that differ only in case count as taken: io, io-2 and io-3 are there, so 'IO' ends up as
  // 'IO-4'.
  expect((await scaffold(folder, { ...board, cwd: '_IO', id: 'IO' })).target.id).toBe('IO-4');
  expect((await scaffold(folder, { ...board, cwd: '_tools' })).target.id).toBe('tools');
});

test('a folder outside the project, or behind a link, is refused', async () => {
  const folder = projectTree({ 'real/': '' });
  symlinkSync('real', join(folder, 'link'));
  // Calls the function directly, since the helper above would throw on the refusals wanted here.
  const errorOf = (place: string, cwd: string) => scaffold_project_target(place, { cwd }, {}, catalogs);
  expect(await errorOf(folder, '../x')).toMatchObject({
    error: expect.stringMatching(/^Invalid target cwd '\.\.\/x'/),
  });
  expect(await errorOf(folder, 'link/a')).toEqual({
    ok: false,
    error: 'Refusing to scaffold into symlinked directory segment: link',
  });
  expect(await errorOf('/nowhere', 'a')).toMatchObject({ error: 'Project directory not found: /nowhere' });
});
