/*
 * Runs the download and sync operations against a temporary project world whose resource server
 * and stores are replaced by stubs. Tests fill the served bundles and the catalog, run an
 * operation by name and look at its answer, the stub stores and the files below the downloads
 * folder. The stubs read shared variables when they are called, so a test may assign those after
 * the setup. Refusals show up as answers with ok false, not as thrown errors.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { sha256Text } from '../../../node/digest';
import type { JsonObject } from '../../../shared/settings/records';
import type { ServerFetchResult } from '../../catalog/source/records';
import { backendState } from '../../context';
import { addFiles } from '../../paths/projectTree.fixture';
import { createProjectsWorld, type ProjectsWorld } from '../projectServices.fixture';
import { changeStudioState, load_studio_state } from '../projectStore';

let world: ProjectsWorld;
/** What the server answers, by category and id. */
let served: Record<string, JsonObject>;
/**
 * Not reset between tests, so each test that runs a sync with a server assigns it first.
 */
let catalog: ServerFetchResult;
let savedCatalog: JsonObject | undefined;
/**
 * The saveDocument stub closes over this one array, so the setup empties it in place.
 */
const savedDocuments: JsonObject[] = [];

// Builds a fresh world for each test, which also discards stubs that a test has replaced on its
// own.
beforeEach(() => {
  world = createProjectsWorld();
  served = {};
  savedCatalog = undefined;
  savedDocuments.length = 0;
  Object.assign(world.services.resources, {
    // An address that contains 'example' counts as no server, as an empty one does.
    serverOf: (address: string) => (address.includes('example') ? '' : address),
    fetchCatalog: async () => catalog,
    fetchBundle: async (_: string, category: string, id: string): Promise<ServerFetchResult> => {
      // An empty bundle is still an answer, because {} is truthy; only a key that was not served
      // gives the 404.
      const data = served[`${category}/${id}`];
      return data ? { ok: true, status: 200, data } : { ok: false, status: 404, error_code: 'not_found' };
    },
    saveCatalog: async (data: JsonObject) => {
      savedCatalog = data;
    },
    savedCatalog: () => savedCatalog,
    // The member 'broken' is a switch of this stub: it makes the store refuse the bundle.
    saveSkill: async (bundle: JsonObject) =>
      bundle.broken
        ? { ok: false, error: 'mismatch' }
        : { ok: true, saved_to: '/s', skill_name: 's', file_count: 1 },
    saveDocument: async (document: JsonObject) => {
      savedDocuments.push(document);
      return { ok: true, stored_at: '/library' };
    },
  });
});
afterEach(() => world.remove());

/**
 * Passes the server address in the request, so these downloads do not depend on the settings.
 */
const download = (type: string, id: string) =>
  world.operations.run('download_catalog_item_async', { type, id, server_url: 'http://server' });

// The three steps share one world and build on each other: no address, then an address with an
// answer that is no catalog, then a real one.
test('a sync needs a server and a real catalog; a failed one leaves all as it was', async () => {
  const sync = () => world.operations.run('sync_studio_remote_catalog', {});
  expect(await sync()).toMatchObject({ ok: false, status: 400, error_code: 'missing_server_url' });

  await changeStudioState(({ settings }) => Object.assign(settings, { download_server_url: 'http://a' }));
  // A web page that arrives with status 200 must still count as a failure, so success of the fetch
  // alone is not enough.
  catalog = { ok: true, status: 200, data: { raw: '<html>Welcome</html>' } };
  expect(await sync()).toMatchObject({ ok: false, status: 502 });
  expect(savedCatalog).toBeUndefined();

  // An empty list is enough to make the answer a catalog.
  catalog = { ok: true, status: 200, data: { skills_and_tools: [] } };
  expect(await sync()).toMatchObject({ ok: true, synced_catalog: true, remote_server_url: 'http://a' });
  expect(savedCatalog).toBeDefined();
});

test('a server address that the user changes during a sync stays', async () => {
  catalog = { ok: true, status: 200, data: { skills_and_tools: [] } };
  await changeStudioState(({ settings }) => Object.assign(settings, { download_server_url: 'http://old' }));
  world.services.resources.saveCatalog = () =>
    changeStudioState(({ settings }) => {
      settings.download_server_url = 'http://new';
    });
  await world.operations.run('sync_studio_remote_catalog', {});
  expect((await load_studio_state()).settings.download_server_url).toBe('http://new');
});

/**
 * Kept as text because the digest is taken over these exact characters, spaces included.
 */
const JSON_TEXT = '{"id": "board.x", "soc": "S"}';
// Each row holds a title, the type word of the request, the bundle that is served and the part of
// the answer that must match. The digest in capitals shows that case does not matter in the
// comparison, and the profile '<' shows the fallback to the object.
test.each<[string, string, JsonObject, object]>([
  ['an unchecked document', 'doc', { markdown: 'text' }, { downloaded_doc: { sha256_verified: false } }],
  [
    'a checked document',
    'doc',
    { markdown: 'text', sha256: sha256Text('text').toUpperCase() },
    { downloaded_doc: { sha256_verified: true } },
  ],
  [
    'a changed document',
    'doc',
    { markdown: 'text', sha256: 'ff' },
    { ok: false, status: 502, error_code: 'sha256_mismatch' },
  ],
  ['an empty answer for a document', 'doc', {}, { ok: false, status: 502 }],
  [
    'a document for another place',
    'doc',
    { markdown: 'x', rel_path: '.agents/x.md' },
    { ok: false, error_code: 'unsafe_path' },
  ],
  [
    'an unchecked profile',
    'profile',
    { profile_json: JSON_TEXT },
    { downloaded_profile: 'board.x', sha256_verified: false },
  ],
  [
    'a checked profile',
    'profile',
    { profile_json: JSON_TEXT, sha256: sha256Text(JSON_TEXT) },
    { sha256_verified: true },
  ],
  [
    'a profile that is no JSON',
    'profile',
    { profile_json: '<', profile: { id: 'y' } },
    { downloaded_profile: 'y' },
  ],
  ['an empty answer for a profile', 'profile', {}, { ok: false, status: 502 }],
  [
    'a profile that no catalog can show',
    'profile',
    { profile: { id: 'y', peripherals: 'gpio' } },
    { ok: false, error_code: 'damaged_profile' },
  ],
  [
    'a profile for another folder',
    'profile',
    { profile: { id: '../x' } },
    { ok: false, error_code: 'unsafe_path' },
  ],
  [
    'a skill',
    'skill',
    { version: '2' },
    { downloaded_skill: { id: 'item', version: '2', sha256_verified: false } },
  ],
])('%s', async (_, type, bundle, answer) => {
  // Serves the same bundle in all three categories, so the type word alone decides how it is read.
  served = { 'docs/item': bundle, 'boards/item': bundle, 'skills/item': bundle };
  expect(await download(type, 'item')).toMatchObject(answer);
});

// Covers each outcome for what belongs to a board: 'good' is installed, 'broken' is refused by the
// store, and 'withheld' is not served, so its 404 makes it skipped and not failed.
test('a board profile brings its documents and skills; a skill that is broken is told', async () => {
  savedCatalog = {
    documentation_library: [
      { id: 'manual', board_id: 'board.x' },
      { id: 'bad', board_id: 'board.x' },
      { id: 'other' },
    ],
    skills_and_tools: ['good', 'broken', 'withheld'].map((id) => ({ id, board_id: 'board.x' })),
  };
  served = {
    'boards/board.x': { profile_json: JSON_TEXT },
    'docs/manual': { markdown: 'm', doc_id: 'guide.cli-usage', doc: { doc_id: 'guide.cli-usage' } },
    'docs/bad': { markdown: 'm', sha256: 'ff' },
    'skills/good': {},
    'skills/broken': { broken: true },
  };
  // With no type word the category has to come from the id, and an id that no catalog knows is
  // taken for a board.
  expect(await download('', 'board.x')).toMatchObject({
    ok: false,
    status: 502,
    error: expect.stringContaining('broken (mismatch)'),
    downloaded_skills: [{ id: 'good' }],
    skipped_skills: [{ id: 'withheld', error: 'not_found' }],
  });
  // Just one document remains: 'bad' has a wrong digest and 'other' has no board_id. 'manual'
  // keeps the id of its row although the bundle calls itself 'guide.cli-usage'.
  expect(savedDocuments).toMatchObject([{ doc_id: 'manual', rel_path: '.agents/docs/board/manual.md' }]);
  // The profile counts as installed even though the answer was an error about a skill.
  expect((await load_studio_state()).installed_profiles).toContain('board.x');
  const folder = join(backendState.DOWNLOADS_DIR, 'profiles', 'board.x');
  expect(readFileSync(join(folder, 'README.md'), 'utf8')).toContain('- SoC: `S`\n');
  expect(existsSync(join(folder, 'catalog-entry.json'))).toBe(true);
});

test('without a server items come from what the application holds', async () => {
  // Gives no server address, which sends the request down the local route.
  const own = (id: string, type = '') => world.operations.run('download_catalog_item_async', { id, type });
  addFiles(backendState.ROOT, {
    'docs/library/board/manual.md': '---\ndoc_id: manual\nboards: ["board.y"]\nversion: 1.2\n---\nRead me.',
  });
  // Has no docs_included, which matters for the README check further down.
  world.services.catalogs.hardwareProfiles = () => [{ id: 'board.y', package_id: 'pkg.y', soc: 'S' }];
  // Asks by package id and gets the profile's own id back.
  expect(await own('pkg.y')).toMatchObject({ ok: true, downloaded_profile: 'board.y' });
  const profile = join(backendState.DOWNLOADS_DIR, 'profiles', 'board.y');
  expect(readFileSync(join(profile, 'manual.md'), 'utf8')).toContain('Read me.');
  // The list of bundled documents ends empty because it is printed from docs_included, while the
  // copying goes by the board of each document and so still found manual.md.
  expect(readFileSync(join(profile, 'README.md'), 'utf8')).toMatch(/- SoC: `S`\n[\s\S]*- Bundled Docs: \n$/);
  expect((await load_studio_state()).installed_profiles).toContain('board.y');

  expect(await own('manual')).toMatchObject({ downloaded_doc: { doc_id: 'manual', version: '1.2' } });
  expect(await own('no such', 'doc')).toMatchObject({ ok: false });
  // Joins the members of the answer into one string, so the check does not depend on which of them
  // holds the message.
  expect(String(Object.values(await own('x', 'film')))).toContain("Unsupported download type 'film'");
});
