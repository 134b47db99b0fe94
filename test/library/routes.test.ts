/*
 * Sends real HTTP requests to one backend that serves the whole file, and lets it run the built
 * command-line tool. The project root is state shared by the module, and installTool points it at
 * a new tree, so each test calls that first and starts with an empty library. The services are
 * created apart from the server, which lets a test compare what a route answers with what the
 * catalogs hold. The last test adds a second server, from which the backend downloads.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { docLibraryManifestsDir } from '../../src/backend/catalog/library/library';
import { backendState, setRepoRoot } from '../../src/backend/context';
import { projectTree } from '../../src/backend/paths/projectTree.fixture';
import { type BackendServer, startStudioBackendServer } from '../../src/backend/server/httpServer';
import { type BackendServices, backendRoutes, createServices } from '../../src/backend/services';
import { sha256Text } from '../../src/node/digest';
import { repoRoot } from '../shell/application';

// The backend's routes over the built tool.

let backend: BackendServer;
let services: BackendServices;
beforeAll(async () => {
  services = createServices();
  backend = await startStudioBackendServer(backendRoutes(services), { port: 0 });
});
afterAll(() => backend.close());

/**
 * A given text takes the place of the tool, which is how tests make it fail. Undefined means the
 * real one, as with any default parameter.
 */
function installTool(program = readFileSync(join(repoRoot, 'out/cli/kestcli'), 'utf8')): void {
  setRepoRoot(projectTree({ 'out/cli/kestcli': program }));
}
const get = (path: string, headers = {}) => fetch(`${backend.url}/api/${path}`, { headers });
const post = async (path: string, body: object) =>
  (await fetch(`${backend.url}/api/${path}`, { method: 'POST', body: JSON.stringify(body) })).json();

test('what is imported is in the catalog at once, with tags and ranges for those who keep copies', async () => {
  installTool();
  const markdown = '# Wiring 接線';
  expect(await services.catalogs.documents()).toEqual([]);
  // The text is 15 bytes long, 9 up to the space and 3 for each Chinese character, so a threshold
  // of 10 splits it; the second import keeps it whole. Read back, both must give the same text.
  await post('doc-library/import', { markdown, metadata: { doc_id: 'pieces' }, chunk_threshold_bytes: 10 });
  await post('doc-library/import', { markdown, metadata: { doc_id: 'whole' } });
  expect(await services.catalogs.documents()).toMatchObject([{ id: 'pieces' }, { id: 'whole' }]);
  expect(await services.catalogs.library.text('pieces')).toBe(markdown);

  // The tag stands for the state after both imports: it earns a 304 until the deletion below
  // changes the index.
  const known = { 'If-None-Match': (await get('doc-library/index-map')).headers.get('etag') };
  expect((await get('doc-library/index-map', known)).status).toBe(304);
  // Both ends of a range count, so 2-7 is six bytes, just the word after "# ".
  const part = await get(`doc-library/blobs/${sha256Text(markdown)}`, { Range: 'bytes=2-7' });
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    'bytes 2-7/15',
    'Wiring',
  ]);
  await post('doc-library/delete', { id: 'whole' });
  expect((await get('doc-library/index-map', known)).status).toBe(200);

  // Decoded, these would be a path that climbs, an option for the tool, and a broken UTF-8
  // sequence that cannot be decoded at all.
  const refused = [
    'resources/..%2F..%2Fx/outline',
    'resources/--all/content',
    'resources/%E0/x',
    'blobs/--all',
  ];
  for (const path of refused) expect((await get(`doc-library/${path}`)).status).toBe(400);
});

test('the documents are listed without another run of the tool until one of them changes', async () => {
  installTool();
  await post('doc-library/import', { markdown: '# One', metadata: { doc_id: 'one' } });
  // Sets the folder's time by hand, so that the test does not hang on how finely the file system
  // tells moments apart.
  const changedAt = (time: number) => utimesSync(docLibraryManifestsDir(), time, time);
  const list = async () => (await get('doc-library/resources?q=one')).json();
  changedAt(1000);
  expect(await list()).toMatchObject({ items: [{ doc_id: 'one' }] });
  // From here on any run of the tool fails. The next list still succeeds, so it came from memory;
  // the one after the new time fails, so the tool was run again.
  writeFileSync(join(backendState.ROOT, 'out/cli/kestcli'), 'process.exit(3)');
  expect(await list()).toMatchObject({ items: [{ doc_id: 'one' }] });
  changedAt(2000);
  expect(await list()).toMatchObject({ ok: false });
});

// The last row shows that an exit code of 1 is no failure by itself: JSON on the error stream is
// still passed on as the answer, with status 200.
test.each<[string, string | undefined, number, object]>([
  ['is missing', undefined, 500, { error_code: 'kestcli_missing' }],
  ['says nothing', 'process.exit(3)', 500, { error: 'kestcli exited with code 3' }],
  ['says too much', 'console.log("x".repeat(34e6))', 500, { error_code: 'kestcli_exec_failed' }],
  ['answers as an error', 'console.error(`{"ok": true}`); process.exitCode = 1', 200, { ok: true }],
])('a tool that %s', async (_, program, status, answer) => {
  installTool(program);
  // The missing program has put the real tool in place, so its folder is taken away again.
  if (!program) rmSync(join(backendState.ROOT, 'out'), { recursive: true });
  const response = await get('doc-library/resources');
  expect([response.status, await response.json()]).toMatchObject([status, answer]);
});

test('a board installs from a server; what the server sends wrongly later changes nothing', async () => {
  installTool();
  const markdown = '# Manual';
  const file = { rel_path: 'SKILL.md', content_b64: btoa('skill') };
  // Keyed by the last part of the requested path; an unknown name gets an empty object.
  const served: Record<string, object> = {
    catalog: {
      hardware_profiles: [{ id: 'board.x' }],
      documentation_library: [{ id: 'manual', board_id: 'board.x' }],
      skills_and_tools: [{ id: 'skill.x', board_id: 'board.x' }],
    },
    'board.x': { profile_json: '{"soc": "S"}' },
    manual: { markdown, sha256: sha256Text(markdown) },
    'skill.x': { id: 'skill.x', files: [file] },
  };
  // The server calls this anew for each response, so assigning another function spoils later
  // answers without a restart.
  let spoil = (bundle: object) => JSON.stringify(bundle);
  const server = createServer(({ url = '' }, response) =>
    response.end(spoil(served[url.split('/').at(-1) ?? ''] ?? {})),
  );
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  onTestFinished(() => void server.close());
  const server_url = `http://127.0.0.1:${port}`;
  const download = (type: string, id: string) => post('downloads', { type, id, server_url });

  // The catalog comes first. After it, the one download of the profile also brings the skill and
  // the manual that name the board.
  await post('license/sync-catalog', { server_url });
  expect(await download('profile', 'board.x')).toMatchObject({
    ok: true,
    downloaded_skills: [{ id: 'skill.x' }],
  });
  expect(services.catalogs.hardwareProfiles().at(-1)).toMatchObject({ id: 'board.x', soc: 'S' });
  expect(await (await get('doc-library/resources?board=board.x')).json()).toMatchObject({
    items: [{ doc_id: 'manual', source: 'downloaded', catalog: 'armBoards' }],
  });

  const installed = filesOfData();
  // One object serves all three kinds, because each has its own place for a path: the profile its
  // id, the document its rel_path, the skill its files.
  const climbing = {
    profile_json: '{"id": "../x"}',
    rel_path: '../x.md',
    files: [{ ...file, rel_path: '../x' }],
  };
  // The bundles of the profile and the skill came without a digest and were installed, yet a wrong
  // digest is refused for them too.
  const faults: [typeof spoil, RegExp][] = [
    [() => '<html>Sign in</html>', /sign-in page/],
    [(bundle) => JSON.stringify(bundle).slice(0, 20), /broke off/],
    [(bundle) => JSON.stringify({ ...bundle, sha256: 'ff' }), /SHA-256/],
    [(bundle) => JSON.stringify({ ...bundle, ...climbing }), /Unsafe/],
  ];
  for (const [fault, cause] of faults) {
    spoil = fault;
    for (const [type, id] of Object.entries({ profile: 'board.x', doc: 'manual', skill: 'skill.x' })) {
      expect(await download(type, id)).toMatchObject({ ok: false, error: expect.stringMatching(cause) });
    }
  }
  expect(filesOfData()).toEqual(installed);
});

/**
 * Pairs names with contents, so a file that was added, lost or rewritten under the data folder
 * shows up in the comparison.
 */
function filesOfData(): string[][] {
  return readdirSync(backendState.DATA_DIR, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => [name, readFileSync(join(parentPath, name), 'utf8')]);
}
