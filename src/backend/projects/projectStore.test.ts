/*
 * Checks that the project store loses nothing: when it is missing, unreadable, changed many times
 * at once or filled with incomplete records. Each test gets a fresh world, whose root decides
 * where the store lies. Tests write the file directly with `store`, go through the loading and
 * changing functions or the operations, and compare the raw text or its JSON afterwards. A last
 * table covers how project ids are made from names.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { backendState } from '../context';
import { _slugify } from '../projectModel/projectIds';
import { createProjectsWorld, type ProjectsWorld } from './projectServices.fixture';
import { changeStudioState, load_studio_state } from './projectStore';

let world: ProjectsWorld;
beforeEach(() => {
  world = createProjectsWorld();
});
afterEach(() => world.remove());

const stored = () => readFileSync(backendState.STUDIO_STATE_FILE, 'utf8');
/**
 * Text is written as it is, so that broken JSON can be stored; other values are serialized first.
 * The folder is made here because a new world has no store yet.
 */
const store = (content: unknown) => {
  mkdirSync(dirname(backendState.STUDIO_STATE_FILE), { recursive: true });
  const text = typeof content === 'string' ? content : JSON.stringify(content);
  writeFileSync(backendState.STUDIO_STATE_FILE, text);
};

// A missing file gives the default state marked as to be saved, so the load itself writes it.
test('the first load creates the store', async () => {
  const state = await load_studio_state();
  expect(JSON.parse(stored())).toEqual(state);
  expect(state.settings.default_projects_dir).toBe(join(world.folder, 'root/artifacts/projects'));
});

// The cut-off text fails in `JSON.parse`, `[1]` parses but is no plain object, and the last one
// has an object where the list of projects belongs.
describe.each(['{"projects": [{"id": "a"', '', '[1]', '{"projects": {"id": "a"}}'])(
  'a store that reads %j',
  (content) => {
    test('is never replaced, and no answer takes its projects for deleted', async () => {
      store(content);
      expect(await world.services.payload.get_enriched_projects_payload()).toMatchObject({
        ok: true,
        projects: [],
        store_unreadable: true,
        store_path: backendState.STUDIO_STATE_FILE,
      });
      // Changing the settings reads the store first, so it rejects with the store's path before
      // anything is written.
      await expect(world.operations.run('update_studio_settings', { ssh_user: 'me' })).rejects.toThrow(
        backendState.STUDIO_STATE_FILE,
      );
      await expect(world.operations.run('add_studio_project', { name: 'New' })).rejects.toThrow(
        'cannot be read',
      );
      expect(stored()).toBe(content);
      // Adding a project must fail before the model touches a folder, or files would be left that
      // no record knows.
      expect(world.injections).toEqual([]);
    });
  },
);

test('changes that come at once are all kept, in one whole file', async () => {
  // Each change reads the file anew within its turn and so sees the pushes before it. Without
  // turns, several would start from the same text and the last write would win.
  await Promise.all(
    Array.from({ length: 30 }, (_, n) =>
      changeStudioState(({ installed_profiles: profiles }) => profiles.push(`p${n}`)),
    ),
  );
  // The 30 pushed profiles come on top of the two in the default state.
  expect(JSON.parse(stored()).installed_profiles).toHaveLength(32);
  // A temporary file left over from replacing the store would show up here.
  expect(readdirSync(dirname(backendState.STUDIO_STATE_FILE))).toEqual(['studio-state.json']);
});

test('records of earlier versions are completed, and what is not known is carried along', async () => {
  const sample = {
    id: 'am64x-dual-ui-service',
    builtin: true,
    path: join(backendState.ROOT, 'examples/dual-ui'),
  };
  // Five entries go in and three come out: the two with the same id become one, and `null` is
  // dropped.
  store({
    settings: { download_server_url: '', ide_command: 'x', default_lang: 7 },
    later: { version: 9 },
    projects: [
      sample,
      { ...sample, builtin: false },
      { id: 'a', modules: ['gpio', 'gui'], peripherals: [] },
      { id: 'mistyped', name: 7, path: null, modules: 'gui', stack_config: [] },
      null,
    ],
  });
  const { projects, settings } = await load_studio_state();
  expect(settings).toMatchObject({ ide_command: 'x', default_lang: 'rust', ssh_user: 'root' });
  expect(settings.download_server_url).toMatch(/^https:/);
  // Missing peripherals are filled in, but an empty list stays empty. The module `gui` is taken
  // out, and a name or path of the wrong type becomes an empty text.
  expect(projects).toMatchObject([
    { id: sample.id, builtin: false, peripherals: ['leds', 'i2c', 'remoteproc'] },
    { id: 'a', modules: ['gpio'], peripherals: [], skill_version: '1.2.0', requires_display: false },
    { id: 'mistyped', name: '', path: '' },
  ]);
  // The load has also saved the repaired state, with the unknown field `later` still in it.
  expect(JSON.parse(stored())).toMatchObject({
    later: { version: 9 },
    projects: [{ builtin: false }, { id: 'a' }, { id: 'mistyped' }],
  });
});

// Spaces become hyphens one by one, so `a - b` gets three in a row. Hyphens at the ends go while
// underscores stay, and a name that leaves nothing usable gets `project-` and ten digits.
test.each([
  ['My App', 'my-app'],
  ['a - b', 'a---b'],
  [' x__ ', 'x__'],
  ['--a--', 'a'],
  ['專案', expect.stringMatching(/^project-\d{10}$/)],
])('the id of %j is %j', (name, id) => {
  expect(_slugify(name)).toEqual(id);
});
