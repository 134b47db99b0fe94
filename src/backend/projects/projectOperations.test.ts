/*
 * Runs the project operations by name against a world of its own for each test, and checks both
 * the answer and what is left in the store and on disk. `register` puts records straight into the
 * store and `folderWith` makes real folders, so a test can set up states that no operation would
 * produce. Injections are recorded in `world.injections`; tests that need real files replace
 * `model.inject` with the real function. Refusals come back as answers with `ok: false`, while
 * other errors reject the call.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { StudioProject } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';
import { backendState } from '../context';
import { inject_into_project } from '../projectModel/injection/injectIntoProject';
import { declaredTargets } from '../projectModel/manifest/readManifest';
import { starterFiles } from '../projectModel/starters/stackStarters';
import { createProjectsWorld, type ProjectsWorld } from './projectServices.fixture';
import { changeStudioState, load_studio_state } from './projectStore';

let world: ProjectsWorld;
beforeEach(() => {
  world = createProjectsWorld();
});
afterEach(() => world.remove());

const run = (...request: Parameters<ProjectsWorld['operations']['run']>) => world.operations.run(...request);
const ids = async () => (await load_studio_state()).projects.map(({ id }) => id);
/**
 * Replaces the whole list of projects. Without a path of its own a record gets an empty one, which
 * means no folder.
 */
const register = (...projects: (Partial<StudioProject> & { id: string })[]) =>
  changeStudioState((state) => {
    state.projects = projects.map((project) => ({ name: project.id, path: '', ...project }));
  });
/**
 * The file matters as much as the folder: it shows later whether the contents survived, and its
 * name can decide how the folder is judged.
 */
const folderWith = (path: string, file = 'keep.txt') => {
  const folder = join(world.folder, path);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, file), '');
  return folder;
};

describe('adding', () => {
  test('projects of one name, even at once, get folders and ids of their own', async () => {
    // A folder without a record, which must not be taken over either.
    mkdirSync(join(backendState.DEFAULT_PROJECTS_DIR, 'my-app-2'), { recursive: true });
    const answers = await Promise.all([
      run('add_studio_project', { name: 'My App!' }),
      run('add_studio_project', { name: 'my-app' }),
    ]);
    expect(answers).toMatchObject([
      { ok: true, created: {} },
      { ok: true, created: {} },
    ]);
    const { projects } = await load_studio_state();
    // Folders and ids are counted apart. Both names give the slug `my-app`; the second project
    // finds the folder `my-app-2` in use and takes `my-app-3`, but the id `my-app-2` is still
    // free. Sorted, because either request may come first.
    expect(projects.map(({ id }) => id).sort()).toEqual(['my-app', 'my-app-2']);
    expect(projects.map(({ path }) => path).sort()).toEqual(
      ['my-app', 'my-app-3'].map((name) => join(backendState.DEFAULT_PROJECTS_DIR, name)),
    );
  });

  test('a project that cannot be written leaves its name free', async () => {
    await expect(run('add_studio_project', { name: 'Unwritable' })).rejects.toThrow('EACCES');
    // The folder was made before the writing failed, so it must have been removed again.
    expect(readdirSync(backendState.DEFAULT_PROJECTS_DIR)).toEqual([]);
  });

  test.each([
    ['README.md LICENSE SECURITY.md CONTRIBUTING.md', false],
    ['README.md requirements.txt', true],
    ['AGENTS.md', true],
  ])('a fresh clone with %s is a new project, unless it holds sources: %j', async (files, isImport) => {
    // Each file is empty, so the names alone decide whether this is an import.
    for (const file of files.split(' ')) folderWith('clone', file);
    const answer = await run('add_studio_project', { name: 'Clone', path: join(world.folder, 'clone') });
    expect(answer).toMatchObject({ created: { imported_existing: isImport } });
  });

  test.each([
    ['rust', {}],
    ['go-api', { project_type: 'backend-service' }],
    ['ts-react-web', { target_profile: 'desktop.host-os.native' }],
  ])('a creation in %s that was cut short is finished by the next try', async (lang, more) => {
    const { catalogs, model } = world.services;
    // The real injection, because the test looks at the files it writes.
    model.inject = (folder, options) => inject_into_project(folder, options, catalogs);
    const path = folderWith('again', 'README.md');
    const create = () => run('add_studio_project', { name: 'Again', path, lang, ...more });
    await create();
    const files = Object.keys(starterFiles(lang, lang === 'ts-react-web', ''));
    // Leaves the first starter file, as if the creation had stopped right after it.
    for (const file of files.slice(1)) rmSync(join(path, file));
    // What remains is recognised as the start of a creation, not as someone's sources, and the
    // missing files are added.
    expect(await create()).toMatchObject({ created: { imported_existing: false } });
    expect(files.filter((file) => !existsSync(join(path, file)))).toEqual([]);

    rmSync(join(path, files[1] ?? ''));
    const manifest = join(path, 'ipc-deploy.json');
    // A starter file is missing again, but now the manifest holds a change made by hand. That
    // makes the folder an import, and the change must survive.
    writeFileSync(manifest, readFileSync(manifest, 'utf8').replace('"args": []', '"args": ["mine"]'));
    expect(await create()).toMatchObject({ created: { imported_existing: true } });
    expect(readFileSync(manifest, 'utf8')).toContain('mine');
  });

  test('a second program for the board is named after its folder, and each keeps its name', async () => {
    const { catalogs, model } = world.services;
    model.inject = (folder, options) => inject_into_project(folder, options, catalogs);
    const paths = ['first', 'second'].map((name) => join(world.folder, name));
    // A creation that is repeated writes the target anew.
    for (const path of [...paths, ...paths]) {
      const service = { name: 'Service', path, lang: 'c', exec_mode: 'service' };
      // The second round meets targets written by the first. A folder's own id must not count as
      // taken, or each repetition would rename the program.
      expect(await run('add_studio_project', service)).toMatchObject({
        created: { imported_existing: false },
      });
    }
    // Only the id and the place on the board have to differ, as both programs land on the same
    // one. The artifact lies within each project's own folder and may keep its name.
    expect(paths.map((path) => declaredTargets(path)[0])).toMatchObject([
      { id: 'am64x-app', target_bin_path: '/usr/local/bin/am64x-app', host_artifact: 'target/am64x-app' },
      { id: 'second', target_bin_path: '/usr/local/bin/second', host_artifact: 'target/am64x-app' },
    ]);
  });

  test('a folder that has a record keeps its id and history and comes first', async () => {
    const path = folderWith('mine');
    await register(
      { id: 'other' },
      { id: 'old-id', path, created_at: '2020-01-02', latest_run_record: 'r.md' },
    );
    await run('add_studio_project', { name: 'New Name', mode: 'import', path });
    // The record was second and is now first. The request names no stack, so `go` comes from the
    // inspection of the folder, whereas the id and the dates come from the old record.
    expect((await load_studio_state()).projects).toMatchObject([
      {
        id: 'old-id',
        name: 'New Name',
        lang: 'go',
        exec_mode: 'service',
        template: 'imported-existing',
        imported_existing: true,
        peripherals: ['can'],
        created_at: '2020-01-02',
        latest_run_record: 'r.md',
      },
      { id: 'other' },
    ]);
    expect(world.injections).toMatchObject([{ folder: path, options: { is_existing: true, lang: 'go' } }]);
  });

  test('other settings for a project leave its sources and its choices alone', async () => {
    const path = folderWith('mine');
    await register({ id: 'a', path, skip_docs: true, imported_existing: true, build_system: 'cmake' });
    // The path in the request has to be ignored: a project that is being configured stays in its
    // folder.
    await run('add_studio_project', {
      mode: 'configure',
      id: 'a',
      name: 'A',
      lang: 'C++',
      path: '/elsewhere',
    });
    // The request says nothing about documents, so `skip_docs` must come from the record.
    expect(world.injections).toMatchObject([
      { folder: path, options: { preserve_sources: true, is_existing: true, skip_docs: true, lang: 'cpp' } },
    ]);
    expect((await load_studio_state()).projects).toMatchObject([{ id: 'a', path, build_system: 'cmake' }]);
  });

  test.each<[JsonObject, string]>([
    [{}, 'Project name is required.'],
    [{ name: 'A', target_profile: 'no.such' }, "Unknown target board profile 'no.such'."],
    [{ name: 'A', mode: 'configure', id: 'gone' }, 'No editable project found.'],
    [{ name: 'A', lang: 'cobol', stack_config: { surface: 'cli' } }, 'Unknown tech stack.'],
    [{ name: 'A', targets: [{ cwd: '../x' }] }, "Invalid target subdirectory '../x'"],
  ])('%j is refused and writes nothing', async (body, error) => {
    const answer = await run('add_studio_project', body);
    // Compared as the JSON that a client would receive.
    expect(JSON.parse(JSON.stringify(answer))).toEqual({ ok: false, error: expect.stringContaining(error) });
    // Not even the parent folder exists. It would remain after a late refusal, so this shows that
    // nothing was made beforehand.
    expect(existsSync(backendState.DEFAULT_PROJECTS_DIR)).toBe(false);
    expect(await ids()).toEqual([]);
  });
});

describe('deleting', () => {
  test('removes the folder only when asked in so many words, and nothing beside it', async () => {
    const [a, b] = [folderWith('a'), folderWith('b')];
    await register(
      { id: 'a', path: a },
      { id: 'b', path: b },
      { id: 'gone', path: join(world.folder, 'gone') },
    );
    // The text 'true' is not the value true: the record goes, the files stay.
    expect(await run('delete_studio_project', { id: 'a', delete_files: 'true' })).toMatchObject({
      files_deleted: false,
    });
    expect(await run('delete_studio_project', { id: 'b', delete_files: true })).toMatchObject({
      files_deleted: true,
    });
    // A folder that is already away does not keep its record from being removed.
    expect(await run('delete_studio_project', { id: 'gone', delete_files: true })).toMatchObject({
      files_deleted: false,
    });
    // The folder around them still exists, so the deletion did not reach upwards.
    expect([existsSync(a), existsSync(b), existsSync(world.folder)]).toEqual([true, false, true]);
    expect(await ids()).toEqual([]);
  });

  // A home of its own: what this protects must not hang on a test that passes.
  const { HOME } = process.env;
  // `homedir()` follows HOME on POSIX systems. The outer hook has run by now, so the world's
  // folder is there to hold this home.
  beforeEach(() => {
    process.env.HOME = folderWith('people/me');
  });
  afterEach(() => {
    process.env.HOME = HOME;
  });

  const REMOVE_ONLY = 'Remove this entry';
  const BUILT_IN = 'Cannot delete built-in';
  // The places are functions because the table is built before any hook runs, when neither the
  // world nor the changed HOME exists.
  test.each<[string, () => string, string]>([
    ['the home folder', () => homedir(), BUILT_IN],
    ['the parent of the home folder', () => dirname(homedir()), REMOVE_ONLY],
    ['the resources root', () => backendState.ROOT, BUILT_IN],
    ['a source folder', () => join(backendState.ROOT, 'docs'), BUILT_IN],
    ['the data folder', () => backendState.DATA_DIR, REMOVE_ONLY],
    ['the projects folder', () => backendState.DEFAULT_PROJECTS_DIR, REMOVE_ONLY],
    ['a folder that holds another project', () => join(world.folder, 'outer'), REMOVE_ONLY],
    ['a link', () => join(world.folder, 'link'), REMOVE_ONLY],
    ['a relative path', () => 'outer', REMOVE_ONLY],
    ['no path', () => '', REMOVE_ONLY],
  ])('never removes %s', async (_, place, error) => {
    const inner = folderWith('outer/inner');
    symlinkSync(inner, join(world.folder, 'link'));
    mkdirSync(backendState.DEFAULT_PROJECTS_DIR, { recursive: true });
    // Each row gets the same surroundings: a project within `outer` and a link to that project.
    // Only the place of `a` differs.
    await register({ id: 'a', path: place() }, { id: 'inner', path: inner });
    const answer = await run('delete_studio_project', { id: 'a', delete_files: true });
    expect(JSON.stringify(answer)).toContain(error);
    expect(existsSync(join(inner, 'keep.txt')) && existsSync(backendState.DEFAULT_PROJECTS_DIR)).toBe(true);
    // A refused deletion leaves the records alone as well, not only the files.
    expect(await ids()).toEqual(['a', 'inner']);
  });

  test('nor the folder for new projects, where one lies that was typed without its beginning', async () => {
    // `code` has no beginning, so it lies at home, and `shop` then lies in `~/code`.
    await run('update_studio_settings', { default_projects_dir: 'code' });
    await run('add_studio_project', { name: 'Shop', path: 'shop' });
    const [shop] = (await load_studio_state()).projects;
    expect(shop?.path).toBe(join(homedir(), 'code/shop'));
    // This drops the record of `shop`. The refusal can then no longer rest on another project
    // lying inside, only on this being the folder for new projects.
    await register({ id: 'all', path: '~/code' });
    expect(await run('delete_studio_project', { id: 'all', delete_files: true })).toMatchObject({
      ok: false,
    });
  });
});

test('one project that cannot be written does not keep the others from their harness', async () => {
  const [bad, good] = [folderWith('unwritable'), folderWith('good')];
  // `x` has no folder and is passed over without being reported as a failure.
  await register(
    { id: 'bad', path: bad, skill_version: '1' },
    { id: 'good', path: good, skill_version: '1' },
    { id: 'x' },
  );
  expect(await run('sync_studio_project_skill', { id: 'all' })).toMatchObject({
    ok: true,
    failed_projects: [{ id: 'bad', error: 'EACCES: permission denied' }],
  });
  expect(world.injections).toMatchObject([{ folder: good }]);
  // The project that failed keeps its old version, so that it still shows as out of date.
  expect((await load_studio_state()).projects).toMatchObject([
    { skill_version: '1' },
    { skill_version: '1.2.0' },
    {},
  ]);
});

test('a project whose folder is away is not made anew', async () => {
  // Two ways to have no folder: a path where nothing lies, and no path at all.
  await register({ id: 'away', path: join(world.folder, 'usb/project') }, { id: 'nowhere', path: '' });
  for (const id of ['away', 'nowhere']) {
    expect(await run('sync_studio_project_skill', { id })).toEqual({
      ok: false,
      error: `Project directory not found for '${id}'.`,
    });
  }
  // An injection would have created the folder, for instance where a drive is not mounted.
  expect(world.injections).toEqual([]);
});

test.each<Parameters<typeof run>>([
  ['sync_studio_project_skill', { id: 'a' }],
  ['add_studio_project', { mode: 'configure', id: 'a', name: 'A' }],
])('nor is one that is deleted while other work on it waits: %s', async (operation, body) => {
  const path = folderWith('a');
  await register({ id: 'a', path });
  // Both start before either is awaited, the deletion first. The other operation may already have
  // found the folder, so it has to look again when its turn comes.
  const [, answer] = await Promise.all([
    run('delete_studio_project', { id: 'a', delete_files: true }),
    run(operation, body),
  ]);
  expect(answer).toMatchObject({ ok: false });
  // Neither the folder nor the record may come back through the work that waited.
  expect(existsSync(path)).toBe(false);
  expect(await ids()).toEqual([]);
});

test('settings take texts that are not blank, and any value as a switch', async () => {
  await run('update_studio_settings', {
    ssh_user: '  ',
    target_host: ' box ',
    default_lang: 5,
    auto_sync_skill: 0,
  });
  // The blank user and the number 5 leave the old values, the host is trimmed, and 0 becomes
  // false.
  expect((await load_studio_state()).settings).toMatchObject({
    ssh_user: 'root',
    target_host: 'box',
    default_lang: 'rust',
    auto_sync_skill: false,
  });
});

test('a new name needs a project; an empty description clears the old one', async () => {
  // The record has no folder, which is no hindrance, since renaming touches only the store.
  await register({ id: 'a', description: 'old' });
  expect(await run('rename_studio_project', { id: 'a', name: ' B ', description: '' })).toEqual({ ok: true });
  expect((await load_studio_state()).projects).toMatchObject([{ id: 'a', name: 'B', description: '' }]);
  expect(JSON.stringify(await run('rename_studio_project', { id: 'b', name: 'B' }))).toContain(
    'Project no longer exists.',
  );
});
