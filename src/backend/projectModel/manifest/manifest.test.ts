/*
 * Checks the manifest code from its smallest rules up to the file on disk. Tables first try
 * working folders, ids, completed targets and start commands by direct calls. The group on the
 * manifest file then runs writeDeployManifest on folders made with projectTree and looks at its
 * answer, an action with a list of targets, and at the JSON left on disk, as the two can differ.
 * Each test makes its own folders, so their order does not matter.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import type { JsonObject } from '../../../shared/settings/records';
import { projectTree } from '../../paths/projectTree.fixture';
import { inferDefaultRunCmd } from './defaultRunCommand';
import { normalizeProjectTargetSpec } from './normalizeTarget';
import { _read_existing_deploy_targets } from './readManifest';
import { isValidTargetCwd, normalizeTargetCwd } from './targetCwd';
import type { WriteContext } from './targetEntry';
import { isValidTargetId, targetSlug } from './targetIds';
import type { TargetRecord } from './targetRecord';
import { type ManifestRequest, writeDeployManifest } from './writeManifest';

// undefined in the second column marks a folder that is refused. Only a whole segment ".." counts
// as a step up, so "..a/b" passes, while "a/../b" is refused although it would end inside the
// project.
test.each([
  ['./src//app/.', 'src/app'],
  ['src\\app', 'src/app'],
  [' . ', '.'],
  [null, '.'],
  ['..a/b', '..a/b'],
  ['../x', undefined],
  ['a/../b', undefined],
  ['/abs', undefined],
  ['C:', undefined],
  ['a\0b', undefined],
  [7, undefined],
])('the working folder %j is %j', (cwd, normal) => {
  expect(isValidTargetCwd(cwd)).toBe(normal !== undefined);
  // A refused folder still gives ".", so the normal form alone cannot tell a bad value from the
  // project's own folder.
  expect(normalizeTargetCwd(cwd)).toBe(normal ?? '.');
});

test('ids begin with a letter or digit; a name without any gives the same id each time', () => {
  expect(['app.main', '9lives', ' app '].every(isValidTargetId)).toBe(true);
  expect(['-x', '_tool', '.hidden', 'my app', '', 7].some(isValidTargetId)).toBe(false);
  // Leading "_" and "-" are cut, so "_demo" gives "demo"; "__" has nothing left after that and
  // falls back to a number drawn from its hash.
  expect(['My App', '_demo', '__'].map(targetSlug)).toEqual([
    'my-app',
    'demo',
    expect.stringMatching(/^project-\d{10}$/),
  ]);
  expect(targetSlug('溫控系統')).toMatch(/^project-\d{10}$/);
  expect(targetSlug('溫控系統')).toBe(targetSlug(' 溫控系統 '));
  expect(targetSlug('溫控系統')).not.toBe(targetSlug('溫控'));
});

const BOARD = 'phytec.phyboard-am64x-alpha.linux';
const HOST = 'desktop.host-os.native';

test.each<[TargetRecord, TargetRecord]>([
  [{ id: 'my app' }, { id: 'my-app', name: 'my-app' }],
  [{ name: 'Tool' }, { id: 'tool', name: 'Tool' }],
  [{ cwd: 'apps/web' }, { id: 'web' }],
  [{ id: 7 }, { id: '7' }],
  [
    { target_profile: 'desktop.lab' },
    { target_profile: HOST, abi: 'host-native', project_type: 'desktop-app' },
  ],
  [
    { target_profile: 'desktop.lab', project_type: 'arm-embedded-app' },
    { target_profile: 'desktop.lab', abi: 'musl', target_bin_path: '/tmp/brenvik/app' },
  ],
  [
    { lang: 'kernel-module' },
    {
      id: 'app',
      target_profile: BOARD,
      abi: 'gnu.2.30',
      project_type: 'bsp-driver-dts',
      mode: 'oneshot',
      target_bin_path: '/tmp/brenvik/app',
      run_cmd: '',
    },
  ],
  [
    { lang: 'C++', abi: 'macos-arm64' },
    { lang: 'cpp', target_profile: HOST },
  ],
  [{ target_bin_path: 'local-desktop' }, { target_profile: HOST }],
  [{ lang: 'ts-react-web', project_type: 'arm-embedded-app' }, { mode: 'oneshot' }],
  [
    { lang: 'python-api', target_profile: BOARD },
    { mode: 'service', project_type: 'backend-service' },
  ],
  [
    { health_check: { type: 'http' }, args: ['-v'] },
    { health_check: { type: 'http' }, args: ['-v'] },
  ],
])('the target %j is completed to %j', (raw, expected) => {
  expect(normalizeProjectTargetSpec(raw)).toMatchObject(expected);
});

// The second column maps file names in the folder to their content. The rows also fix what wins: a
// written run_cmd over the artifact, preview over dev, and an app.py in the folder over the
// artifact a.py. A package.json that cannot be parsed leads to the general command, not to an
// error.
test.each<[TargetRecord, Record<string, string>, string]>([
  [{ lang: 'rust', host_artifact: 'target/release/my app' }, {}, "'./target/release/my app'"],
  [{ lang: 'rust', host_artifact: 'target/lib.rlib' }, {}, ''],
  [{ lang: 'rust', host_artifact: 'x', run_cmd: ' make run ' }, {}, 'make run'],
  [{ lang: 'rust', host_artifact: 'x', project_type: 'arm-embedded-app' }, {}, ''],
  [{ lang: 'ts-react-electron' }, { 'electron-main.mjs': '' }, 'npx electron electron-main.mjs'],
  [{ lang: 'ts-react-electron' }, { 'package.json': '{"scripts": {"start": ""}}' }, 'npm run start'],
  [{ lang: 'ts-react-electron' }, { 'package.json': '{' }, 'npx electron .'],
  [
    { lang: 'ts-react-web' },
    { 'package.json': '{"scripts": {"dev": "", "preview": ""}}' },
    'npm run preview',
  ],
  [{ lang: 'ts-node-api', host_artifact: 'dist/A.MJS' }, {}, 'node dist/A.MJS'],
  [{ lang: 'python-api', host_artifact: 'a.py' }, { 'app.py': '' }, 'python3 app.py'],
])('the target %j in a folder with %j is started with %j', (target, files, command) => {
  expect(inferDefaultRunCmd({ target_profile: HOST, ...target }, projectTree(files))).toBe(command);
});

describe('the manifest file', () => {
  const context: WriteContext = {
    project_type: 'arm-embedded-app',
    target_profile: BOARD,
    lang: 'c',
    abi: 'musl',
    mode: 'oneshot',
    project_dir: '',
  };
  // The request is spread last, so a test can replace computed. project_dir must be the test's own
  // folder, where start commands are looked for.
  const write = (folder: string, request: Partial<ManifestRequest>) =>
    writeDeployManifest(folder, {
      computed: [{ id: 'found', host_artifact: 'a.out' }],
      context: { ...context, project_dir: folder },
      ...request,
    });
  const textIn = (folder: string) => readFileSync(join(folder, 'ipc-deploy.json'), 'utf8');
  const manifestIn = (folder: string): JsonObject => JSON.parse(textIn(folder));
  const withManifest = (content: string | JsonObject) =>
    projectTree({ 'ipc-deploy.json': typeof content === 'string' ? content : JSON.stringify(content) });

  test('is created from what was found, and then left alone', async () => {
    const folder = projectTree({}, '控制器');
    expect(await write(folder, {})).toMatchObject(['created', [{ id: 'found' }]]);
    expect(textIn(folder)).toBe(`{
  "schema_version": "2.0.0",
  "project_id": "${targetSlug('控制器')}",
  "targets": [
    {
      "id": "found",
      "name": "found",
      "cwd": ".",
      "project_type": "arm-embedded-app",
      "target_profile": "phytec.phyboard-am64x-alpha.linux",
      "lang": "c",
      "abi": "musl",
      "mode": "oneshot",
      "build_cmd": "",
      "run_cmd": "",
      "host_artifact": "a.out",
      "target_bin_path": "/tmp/brenvik/found",
      "args": [],
      "configs": [],
      "safe_state_cmd": "/usr/local/bin/ipc-board-agent actuate --safe-state"
    }
  ]
}
`);
    // The file is written again without indentation, so that a needless rewrite would show in the
    // text even where the values are equal.
    writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify(manifestIn(folder)));
    const before = textIn(folder);
    expect(await write(folder, { custom_build_cmd: ' ' })).toMatchObject(['preserved', [{ id: 'found' }]]);
    expect(textIn(folder)).toBe(before);
  });

  test('a complete list of targets keeps what people wrote into their entries', async () => {
    const health_check = { type: 'http', url: 'http://127.0.0.1:80/' };
    const folder = withManifest({
      note: 'stays',
      project_type: 'desktop-app',
      targets: [
        { id: 'a', health_check, args: ['-v'], dev_cmd: 'old', lang: 'rust' },
        { id: 'former', cwd: './tools', host_artifact: 'out/t', test_cmd: 'make test' },
        { id: 'gone', cwd: 'old', test_cmd: 'x' },
      ],
    });
    // The entry "a" is matched by its id. "renamed" takes over the entry "former", since both have
    // the same artifact and, once "./tools" is normalized, the same working folder. "gone" matches
    // nothing and is dropped.
    const [action] = await write(folder, {
      targets: [
        { id: 'a', lang: 'go', dev_cmd: '', health_check: { ...health_check, type: 'exit_zero' } },
        { id: 'renamed', cwd: 'tools', host_artifact: 'out/t' },
        { id: 'new', health_check },
      ],
    });
    expect(action).toBe('updated');
    const { targets, ...top } = manifestIn(folder);
    expect(top).toEqual({ schema_version: '2.0.0', project_id: 'project', note: 'stays' });
    expect(targets).toMatchObject([
      { id: 'a', lang: 'go', args: ['-v'], health_check: { type: 'exit_zero' } },
      { id: 'renamed', test_cmd: 'make test' },
      { id: 'new' },
    ]);
    // The empty dev_cmd removes the old one, "x" belonged to the dropped entry, and a target new
    // to the file gets no health_check. "new" stands last, so the pattern cannot run on into
    // another entry.
    expect(JSON.stringify(targets)).not.toMatch(/dev_cmd|"x"|"new".*health_check/);
  });

  test('targets of one id get ids and install paths of their own', async () => {
    const folder = projectTree({});
    const [, targets] = await write(folder, {
      targets: [
        { id: 'app', mode: 'service', target_bin_path: '/usr/local/bin/app' },
        { id: 'app', target_bin_path: '/usr/local/bin/app' },
        { id: 'app', target_bin_path: '/opt/mine' },
        { id: 'App', lang: 'kernel-module' },
      ],
    });
    // The second "app" becomes "app-2" and its path follows, since the file name was just the id.
    // "/opt/mine" lies in none of the known install folders, so it stays and only the id changes.
    expect(targets.map(({ id, target_bin_path: path }) => `${id} ${path}`)).toEqual([
      'app /usr/local/bin/app',
      'app-2 /usr/local/bin/app-2',
      'app-3 /opt/mine',
      'App /tmp/brenvik/App',
    ]);
  });

  test.each(['{"targets": [', '[]', '{"name": "x"}', '{"targets": ["x"]}'])(
    'a file that is no manifest (%s) stays as it is, and is kept aside when a list replaces it',
    async (text) => {
      const folder = withManifest(text);
      // Even a request to regenerate touches none of these texts, because none holds a list whose
      // first entry is a record that could be changed.
      expect(await write(folder, { regenerate_deploy_json: true })).toMatchObject([
        'preserved (existing file is not a valid manifest; not modified)',
        [{ id: 'found' }],
      ]);
      expect(textIn(folder)).toBe(text);
      expect(await write(folder, { targets: [{ id: 'a' }] })).toMatchObject(['updated', [{ id: 'a' }]]);
      const archive = join(folder, '.agents', 'inactive');
      const kept = existsSync(archive) ? readdirSync(archive, { recursive: true }).map(String) : [];
      // Only the two texts that give no record, the cut-off one and the array, are copied. A
      // readable record is not, as its own members, such as name, are carried into the new file.
      expect(kept.some((name) => name.endsWith('ipc-deploy.json'))).toBe(
        !text.startsWith('{"') || text.endsWith('['),
      );
    },
  );

  test('an empty list is filled', async () => {
    const folder = withManifest({ applications: [], mine: 1 });
    expect(await write(folder, {})).toMatchObject(['merged (filled empty targets)', [{ id: 'found' }]]);
    expect(manifestIn(folder)).toMatchObject({
      mine: 1,
      schema_version: '2.0.0',
      targets: [{ id: 'found' }],
    });
    expect(manifestIn(folder)).not.toHaveProperty('applications');
  });

  // The flags choose how much is replaced. preserve_sources takes the stack's settings from the
  // context but keeps id and commands, though an empty custom command does clear build_cmd.
  // is_existing changes lang alone, so mode stays "service". With neither, all of TARGET_MEMBERS
  // is replaced and only other members, such as note, stay.
  test.each<[string, Partial<ManifestRequest>, TargetRecord]>([
    [
      'of a configured project',
      { preserve_sources: true },
      { id: 'my app', lang: 'c', build_cmd: 'make', mode: 'oneshot' },
    ],
    [
      'with an emptied command',
      { preserve_sources: true, custom_build_cmd: '' },
      { lang: 'c', build_cmd: '' },
    ],
    ['of an existing project', { is_existing: true }, { lang: 'c', build_cmd: 'make', mode: 'service' }],
    [
      'of a new project',
      {},
      { id: 'found', lang: 'c', build_cmd: '', host_artifact: 'a.out', note: 'stays' },
    ],
  ])('the first target %s is brought to the present settings', async (_, request, expected) => {
    const folder = withManifest({
      project_type: 'desktop-app',
      targets: [
        { id: 'my app', lang: 'go', build_cmd: 'make', mode: 'service', note: 'stays' },
        'x',
        { id: 'b' },
      ],
    });
    const [action, targets] = await write(folder, { regenerate_deploy_json: true, ...request });
    // The file has three entries but the answer counts two: "x" is no record, so it is left out
    // here and yet keeps its place in the file.
    expect([action, targets.length]).toEqual(['merged', 2]);
    const manifest = manifestIn(folder);
    expect(manifest).toMatchObject({
      project_type: 'arm-embedded-app',
      targets: [expected, 'x', { id: 'b' }],
    });
    expect(manifest).not.toHaveProperty('target_profile');
  });

  test('a link is followed only inside the project', async () => {
    const outside = projectTree({ 'other.json': '{"targets": []}' });
    const folder = projectTree({ 'deploy/real.json': '{"targets": []}' });
    symlinkSync(join(outside, 'other.json'), join(folder, 'ipc-deploy.json'));
    expect(await write(folder, { targets: [{ id: 'a' }] })).toMatchObject([/skipped/, [{ id: 'a' }]]);
    expect(await write(folder, { targets: [] })).toMatchObject([/skipped/, [{ id: 'found' }]]);
    expect(readFileSync(join(outside, 'other.json'), 'utf8')).toBe('{"targets": []}');

    const linked = projectTree({ 'deploy/real.json': '{"targets": []}' });
    symlinkSync('deploy/real.json', join(linked, 'ipc-deploy.json'));
    await write(linked, {});
    // Reading by the real path shows that the write went through the link, and did not put a new
    // file in the link's place.
    expect(readFileSync(join(linked, 'deploy/real.json'), 'utf8')).toContain('"found"');
  });

  test('is read in its older form too; ids stay as they are written', () => {
    const folder = withManifest({
      target_profile: HOST,
      applications: [{ id: 'my app', host_artifact: 'a' }, 3, { lang: 'go' }],
    });
    // "my app" breaks the rule for ids but stays, because reading sets preserve_id. The 3 is no
    // record and is dropped. The last entry has no id, name or folder to be called after, so it
    // becomes "app".
    expect(_read_existing_deploy_targets(folder)[0]).toMatchObject([
      { id: 'my app', target_profile: HOST, run_cmd: './a', target_bin_path: 'local-desktop' },
      { id: 'app', lang: 'go' },
    ]);
    expect(_read_existing_deploy_targets(withManifest('{'))).toEqual([[], null]);
  });
});
