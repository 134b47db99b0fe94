/*
 * Runs the injection on folders built by projectTree and compares what lies on disk afterwards
 * with the returned report. Many tests inject twice, because a repeated run must change nothing,
 * and textsIn makes such runs comparable by blanking the time of renewal. Later tests switch one
 * folder between stacks to see what is archived, and two tables near the end check build commands
 * without touching a disk. The repository root is shared state, so the tests that move it put it
 * back.
 */
import { execFileSync, execSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { whichSync } from '../../../node/process/which';
import { createCatalogs } from '../../catalog/catalogs';
import { bundledLibrary } from '../../catalog/documents/bundledLibrary.fixture';
import { backendState, setRepoRoot } from '../../context';
import { addFiles, projectTree, type Tree } from '../../paths/projectTree.fixture';
import type { InspectionOptions } from '../inspection/inspectProject';
import { inspect_existing_project } from '../inspection/inspectProject';
import { STARTER_CARGO_CONFIG } from './cargoConfig';
import { _generate_cmake_toolchain_content } from './cmakeToolchain';
import { defaultTarget } from './defaultTarget';
import { inject_into_project } from './injectIntoProject';
import type { InjectOptions } from './options';

/**
 * HERE is the profile expected for programs that run on this computer, BOARD the one expected when
 * a driver was asked for with HERE.
 */
const HERE = 'desktop.host-os.native';
const BOARD = 'phytec.phyboard-am64x-alpha.linux';
const catalogs = createCatalogs(bundledLibrary);
/**
 * Without options the project is settled as Rust for the reference board, which several tests
 * below rely on.
 */
const inject = (folder: string, options: InjectOptions = {}) =>
  inject_into_project(folder, options, catalogs);

/** The texts of all files, without the time at which the harness was renewed. */
function textsIn(folder: string): Record<string, string> {
  const names = readdirSync(folder, { recursive: true }).map(String).sort();
  // A link that leads nowhere gives undefined instead of throwing, so it is left out just as
  // folders are. Links to files are followed and count as files.
  const files = names.filter((name) => statSync(join(folder, name), { throwIfNoEntry: false })?.isFile());
  const textOf = (name: string) => readFileSync(join(folder, name), 'utf8');
  return Object.fromEntries(
    files.map((name) => [name, textOf(name).replace(/"updated_at": ".*"/, '"updated_at": ""')]),
  );
}

const manifestIn = (folder: string) => JSON.parse(readFileSync(join(folder, 'ipc-deploy.json'), 'utf8'));

// Each row holds the wishes, the starter files in sorted order and the part of the target that
// matters. Two rows overrule a wish: a kernel module asked for with HERE ends up on BOARD, and a
// web program asked for with the musl ABI ends up as host-native.
test.each<[InjectOptions, files: string, target: object]>([
  [
    { lang: 'C++' },
    'Makefile src/main.cpp',
    { id: 'am64x-app', lang: 'cpp', abi: 'musl', target_bin_path: '/tmp/brenvik/am64x-app', run_cmd: '' },
  ],
  [
    { exec_mode: 'service' },
    'Cargo.toml src/main.rs',
    { lang: 'rust', target_bin_path: '/usr/local/bin/am64x-app' },
  ],
  [
    { lang: 'kernel-module', target_profile: HERE, abi: 'gnu.2.30' },
    'Kbuild scripts/verify_kmod.py src/ipc_heartbeat_drv.c',
    { target_profile: BOARD, abi: 'gnu.2.30', project_type: 'bsp-driver-dts' },
  ],
  [
    { lang: 'ts-react-web', abi: 'musl' },
    'package.json server.mjs src/App.tsx tsconfig.json',
    { target_profile: HERE, abi: 'host-native', run_cmd: 'node server.mjs', mode: 'gui' },
  ],
  [
    { lang: 'ts-node-cli' },
    'package.json sample.json summary.ts',
    { id: 'summary', run_cmd: 'node target/summary.js', host_artifact: 'target/summary.js' },
  ],
])('a new project with %j gets its first files once, and the harness', async (options, files, target) => {
  // The folder does not exist yet, so the injection has to make it, and its name holds a blank and
  // characters beyond ASCII.
  const folder = join(projectTree({}), '溫控 1');
  const result = await inject(folder, options);
  expect(result).toMatchObject({ ok: true, is_existing: false, target_dir: folder });
  const texts = textsIn(folder);
  // Takes away the harness's own files; what is left must be the starters exactly, so an extra
  // file fails the row as well.
  const sources = Object.keys(texts).filter(
    (name) => !/^(\.agents|\.cargo)\/|^(\.gitignore|AGENTS\.md|ipc-deploy\.json)$/.test(name),
  );
  expect(sources.join(' ')).toBe(files);
  // An array in toMatchObject must match in length too, so this also proves that there is just one
  // target.
  expect(manifestIn(folder).targets).toMatchObject([target]);
  expect(texts['.gitignore']).toContain('.agents/runtime/\n');

  // The second run takes the path of an existing project. Even with a .git/info folder at hand it
  // may not add an exclude file, since the texts must stay equal and .gitignore already names the
  // runtime folder.
  mkdirSync(join(folder, '.git', 'info'), { recursive: true });
  expect(await inject(folder, { ...options, is_existing: true })).toMatchObject({ is_existing: true });
  expect(textsIn(folder)).toEqual(texts);
});

test('a project whose stack nobody knows yet gets no first files', async () => {
  const folder = projectTree({});
  // The list is compared in order: document manifest, skills, deploy manifest, instructions, which
  // is the order of the steps in inject_into_project.
  expect(await inject(folder, { lang: 'unknown' })).toMatchObject({
    injected_files: [
      '.agents/doc-manifest.json',
      '.agents/skills/kest-desktop-app/SKILL.md',
      'ipc-deploy.json',
      'AGENTS.md',
    ],
  });
  expect(manifestIn(folder).targets).toMatchObject([{ build_cmd: '', host_artifact: '' }]);
});

test('an existing project keeps all that it holds', async () => {
  // CMakeLists.txt alone makes this an existing project, as no option says so. Several texts lack
  // a final line break, which whatever is appended has to cope with.
  const mine = {
    'CMakeLists.txt': 'project(demo C)\nadd_executable(demo main.c)\n',
    'main.c': 'int main(void) { return 0; }\n',
    'AGENTS.md': 'Be kind.',
    '.cargo/config.toml': '[build]\njobs = 1',
    '.git/info/exclude': 'notes',
  };
  const folder = projectTree(mine);
  const { file_actions, injected_files } = await inject(folder);
  const texts = textsIn(folder);
  // Additions may only follow the old text, so each file must still begin with it.
  for (const [path, text] of Object.entries(mine)) expect(texts[path]?.startsWith(text)).toBe(true);
  expect(texts['.cargo/config.toml']).toBe(`[build]\njobs = 1\n\n${STARTER_CARGO_CONFIG}`);
  expect(texts['.git/info/exclude']).toBe('notes\n.agents/runtime/\n');
  // In an existing project the runtime folder is ignored through the repository's own exclude
  // file, so no .gitignore appears among the user's files.
  expect(Object.keys(texts)).not.toContain('.gitignore');
  expect(Object.keys(texts)).not.toContain('src/main.rs');
  expect(file_actions).toMatchObject({
    'AGENTS.md': 'merged_append',
    '.cargo/config.toml': 'merged_append',
    '.agents/aarch64-zig-toolchain.cmake': 'written',
    'ipc-deploy.json': 'created',
  });
  expect(injected_files).toContain('ipc-deploy.json');
  // A second run must recognise its own additions; otherwise the blocks would be appended twice.
  await inject(folder);
  expect(textsIn(folder)).toEqual(texts);
});

// Keeps the plan shown by the inspection in step with what the injection does. A step that writes
// a new file has to be planned as well, or a row fails.
test.each<[Tree, InspectionOptions]>([
  [{ 'Cargo.toml': '[package]\nname = "a"', 'src/main.rs': '' }, { project_type: 'backend-service' }],
  [{ 'a.c': '', 'CMakeLists.txt': '', 'CLAUDE.md': 'mine' }, { modules: ['gpio'] }],
  [{ 'package.json': '{}', 'board/a.c': '/dev/i2c-2', 'board/CMakeLists.txt': '' }, { target_profile: HERE }],
  [{ 'app.py': '', 'AGENTS.md': 'mine' }, { skip_docs: true }],
])('the inspection of %j with %j names all that is then written', async (files, wishes) => {
  const folder = projectTree(files);
  const inspection = await inspect_existing_project(folder, wishes, catalogs);
  // Narrows the type for the lines below and lets a failed inspection show its own error.
  if (!inspection.ok) throw new Error(String(inspection.error));
  const { lang, project_type, recommended_profile: target_profile, modules, skip_docs } = inspection;
  await inject(folder, {
    lang,
    project_type,
    target_profile,
    modules,
    skip_docs,
    inspection,
    is_existing: true,
  });
  // Written means new or changed: a new path has no entry in files, so its text differs from
  // undefined. The scripts and resources inside the board's skill are left out, since the plan
  // does not name them one by one.
  const written = Object.entries(textsIn(folder)).flatMap(([path, text]) =>
    text === files[path] || /phyboard-am64x\/(scripts|resources)\//.test(path) ? [] : [path],
  );
  const planned = inspection.planned_file_actions.filter(({ action }) => action !== 'skip');
  // The planned names need sorting, while the written ones come sorted from textsIn.
  expect(planned.map(({ file }) => file).sort()).toEqual(written);
});

test('a repository whose list of ignored files cannot be written keeps nobody from working', async () => {
  // A folder stands where the exclude file belongs, so writing that file must fail, and the
  // injection has to succeed regardless.
  const folder = projectTree({ 'CMakeLists.txt': '', 'main.c': '', '.git/info/exclude/a-folder': '' });
  expect(await inject(folder)).toMatchObject({ ok: true });
});

// The wished mode reaches only the program in the root folder. The one in api stays a service,
// whether oneshot or gui was asked for.
test('each program of a repository keeps the run mode that fits it', async () => {
  const files = { 'go.mod': 'module x/tool', 'api/go.mod': 'module x/api' };
  const modes = async (exec_mode: string) => {
    const folder = projectTree(files);
    await inject(folder, { target_profile: HERE, is_existing: true, exec_mode });
    return manifestIn(folder).targets.map(({ id, mode }: { id: string; mode: string }) => `${id} ${mode}`);
  };
  expect(await modes('oneshot')).toEqual(['tool oneshot', 'api service']);
  expect(await modes('gui')).toEqual(['tool gui', 'api service']);
});

test('what is added to a file leaves its bytes alone, whatever their encoding', async () => {
  const folder = projectTree({ 'Cargo.toml': '', '.cargo/': '' });
  // In Latin-1 the accented letter is the single byte E9, which is not valid UTF-8 before a
  // carriage return. Decoding and encoding the file again would turn that byte into three, so
  // these 8 bytes would become 10 and the comparison below would fail.
  const old = Buffer.from('# caf\xe9\r\n', 'latin1');
  // Cargo.toml does not make a project existing, so this folder counts as new and its .gitignore
  // is extended too.
  const files = ['.gitignore', '.cargo/config.toml'].map((path) => join(folder, path));
  for (const file of files) writeFileSync(file, old);
  await inject(folder);
  for (const file of files) {
    const text = readFileSync(file);
    expect(text.length).toBeGreaterThan(old.length);
    expect(text.subarray(0, old.length)).toEqual(old);
  }
});

test('links are followed only inside the project, and never into its repository', async () => {
  // Everything here lies outside the project and must read the same at the end, although four
  // links lead to it.
  const outside = projectTree({ shell: 'export A=1\n', 'ignored/exclude': '' });
  const folder = projectTree({ 'docs/agents.md': 'Be kind.\n', '.git/config': '[core]\n' });
  symlinkSync(join(outside, 'shell'), join(folder, '.gitignore'));
  symlinkSync(outside, join(folder, 'src'));
  symlinkSync(outside, join(folder, '.cargo'));
  symlinkSync(outside, join(folder, '.agents'));
  symlinkSync('docs/agents.md', join(folder, 'AGENTS.md'));
  // This link stays inside the folder but leads into the repository's data, which must not be
  // written either.
  symlinkSync('.git/config', join(folder, 'CLAUDE.md'));
  // The target is missing. The link has to survive as it is, not be replaced by a file or have its
  // target created.
  symlinkSync('not/there/yet', join(folder, 'ipc-deploy.json'));
  const { file_actions } = await inject(folder);
  expect(textsIn(outside)).toEqual({ shell: 'export A=1\n', 'ignored/exclude': '' });
  // A link to another file of the project is followed: the block lands in docs/agents.md, after
  // the user's text and a blank line.
  expect(readFileSync(join(folder, 'docs/agents.md'), 'utf8')).toMatch(/^Be kind\.\n\n<!-- BEGIN/);
  expect(readFileSync(join(folder, '.git/config'), 'utf8')).toBe('[core]\n');
  expect(file_actions).toMatchObject({
    'AGENTS.md': 'merged_append',
    'src/main.rs': expect.stringContaining('link leads out'),
    '.cargo/config.toml': expect.stringContaining('link leads out'),
    'ipc-deploy.json': expect.stringContaining('or nowhere'),
  });
  expect(readlinkSync(join(folder, 'ipc-deploy.json'))).toBe('not/there/yet');
});

/**
 * Needs more than strict C: strdup and M_PI can be hidden under -std=c11, and sqrt may need -lm.
 * Run without arguments, count is 1, so it prints sqrt(2) as 1.41 and the constant as 3.14.
 */
const EVERYDAY_C = `#include <math.h>
#include <stdio.h>
#include <string.h>
int main(int count, char **words) { printf("%s %.2f %.2f", strdup("Hi"), M_PI, sqrt(count + 1)); }`;

test.skipIf(!['cc', 'make'].every((name) => whichSync(name)))(
  'a program in C is built with what its compiler takes by itself; needs one, and make',
  async () => {
    const options = { lang: 'c', target_profile: HERE, project_type: 'desktop-app' };
    const [created, imported] = [projectTree({}), projectTree({ 'hi.c': EVERYDAY_C })];
    await inject(created, options);
    // Replaces only the starter's source, so the generated Makefile and build command are what is
    // tested.
    addFiles(created, { 'src/main.c': EVERYDAY_C });
    await inject(imported, { ...options, is_existing: true });
    // Without a command of its own a row runs the manifest's build_cmd. The created project is
    // thus built twice, by that command and by make, which have to agree on where the program ends
    // up.
    for (const [folder, command] of [[created], [created, 'make'], [imported]] as const) {
      const { build_cmd, host_artifact } = manifestIn(folder).targets[0];
      execSync(command ?? build_cmd, { cwd: folder });
      expect(execFileSync(join(folder, host_artifact), { encoding: 'utf8' })).toBe('Hi 3.14 1.41');
    }
  },
);

describe('another stack', () => {
  // Regenerating with is_existing false makes settleProject treat the folder as new despite its
  // manifest, which is what lets starters be exchanged.
  const change = { regenerate_deploy_json: true, is_existing: false };

  test("takes the place of the old one's first files and loses none of the user's", async () => {
    const folder = projectTree({});
    const options = { target_profile: HERE, project_type: 'desktop-app' };
    await inject(folder, { ...options, lang: 'rust-egui' });
    // The user's edit, followed through the changes of stack below.
    addFiles(folder, { 'src/main.rs': 'fn main() { mine() }\n' });

    // Both Rust stacks use src/main.rs, so the edited file stays in place, while the untouched
    // Cargo.toml is renewed under the new name.
    await inject(folder, { ...options, ...change, lang: 'rust' });
    expect(readFileSync(join(folder, 'src/main.rs'), 'utf8')).toBe('fn main() { mine() }\n');
    expect(readFileSync(join(folder, 'Cargo.toml'), 'utf8')).toContain('name = "desktop-app"');

    // This stack has no use for the edited file at that path, so it is moved to the archive, and
    // the reported action tells where.
    const { file_actions } = await inject(folder, { ...options, ...change, lang: 'rust-tauri' });
    const place = file_actions['src/main.rs']?.replace('archived at ', '') ?? '';
    expect(place).toMatch(/^\.agents\/inactive\/\d+\/src\/main\.rs$/);
    expect(readFileSync(join(folder, place), 'utf8')).toBe('fn main() { mine() }\n');
    expect(manifestIn(folder).targets).toMatchObject([{ id: 'desktop-tauri-app', lang: 'rust-tauri' }]);

    await inject(folder, { ...options, ...change, lang: 'ts-react-web' });
    const manifest = manifestIn(folder);
    manifest.targets[0].build_cmd = 'make mine';
    // Now a source and the manifest are both edited. After going to another stack and back, the
    // source must be in its place again and the edited command must be found in the archive.
    addFiles(folder, { 'src/App.tsx': 'mine', 'ipc-deploy.json': JSON.stringify(manifest) });
    await inject(folder, { ...options, ...change, lang: 'ts-react-electron' });
    await inject(folder, { ...options, ...change, lang: 'ts-react-web' });
    expect(readFileSync(join(folder, 'src/App.tsx'), 'utf8')).toBe('mine');
    expect(JSON.stringify(textsIn(join(folder, '.agents/inactive')))).toContain('make mine');

    await inject(folder, { ...options, ...change, lang: 'ts-node-cli' });
    expect(readFileSync(join(folder, 'package.json'), 'utf8')).toContain('esbuild summary.ts');
    expect(manifestIn(folder).targets[0].run_cmd).toBe('node target/summary.js');
  });

  test("takes the place of an older version's first files, too", async () => {
    const folder = projectTree({});
    await inject(folder, { lang: 'c' });
    const { Makefile = '', 'src/main.c': source = '' } = textsIn(folder);
    // Imitates untouched starters of an earlier form: another C standard, no -lm, another feature
    // macro. They must be recognised as starters and replaced, not kept as the user's work.
    addFiles(folder, {
      Makefile: Makefile.replace('gnu11', 'c11').replace(' -lm', ''),
      'src/main.c': source.replace('_DEFAULT_SOURCE', '_POSIX_C_SOURCE 200809L'),
    });
    await inject(folder, { ...change, lang: 'c', target_profile: HERE, project_type: 'desktop-app' });
    expect(textsIn(folder)).toMatchObject({
      Makefile: expect.stringContaining('desktop-app'),
      'src/main.c': expect.stringContaining('Desktop Native C'),
    });
  });

  test('and another side put away what only the board needed', async () => {
    const folder = projectTree({});
    await inject(folder, { lang: 'c' });
    expect(existsSync(join(folder, '.agents/hardware-profile.json'))).toBe(true);
    // No profile is named, yet the stack makes this a desktop project, so the board's hardware
    // profile and skill have to give way.
    const { file_actions } = await inject(folder, {
      ...change,
      lang: 'python-desktop',
      project_type: 'desktop-app',
    });
    for (const path of ['.agents/hardware-profile.json', '.agents/skills/phyboard-am64x']) {
      expect(existsSync(join(folder, path))).toBe(false);
      expect(existsSync(join(folder, file_actions[path]?.replace('archived at ', '') ?? ''))).toBe(true);
    }
  });
});

test('who wants no documents and skills gets the build alone', async () => {
  const folder = projectTree({ 'CLAUDE.md': 'mine' });
  const result = await inject(folder, { skip_docs: true, skip_skill: true });
  expect(result).toMatchObject({
    doc_manifest: null,
    file_actions: { 'CLAUDE.md': expect.stringContaining('skipped') },
  });
  // Sorted by character code, hence CLAUDE.md before Cargo.toml. Nothing under .agents may appear,
  // not even a document manifest.
  expect(Object.keys(textsIn(folder))).toEqual([
    '.cargo/config.toml',
    '.gitignore',
    'CLAUDE.md',
    'Cargo.toml',
    'ipc-deploy.json',
    'src/main.rs',
  ]);
});

describe("the application's own folder", () => {
  // Read while the tests are being collected, before any of them moves the root, so that it can be
  // restored afterwards.
  const { ROOT } = backendState;
  let root: string;
  beforeAll(() => setRepoRoot(ROOT));
  afterAll(() => setRepoRoot(ROOT));

  test('gets the Cargo configuration and nothing else', async () => {
    const files: Tree = { '.agents/skills/phyboard-am64x/SKILL.md': 'skill', 'examples/dual-ui/a.rs': '' };
    root = projectTree(files);
    setRepoRoot(root);
    // The sample's path stands for the root, so the second round works on the same folder as the
    // first and must add nothing more.
    for (const folder of [root, join(root, 'examples/dual-ui')]) {
      expect(await inject(folder)).toMatchObject({
        target_dir: root,
        injected_files: ['.agents/skills/phyboard-am64x', '.cargo/config.toml'],
      });
    }
    expect(textsIn(root)).toEqual({ ...files, '.cargo/config.toml': STARTER_CARGO_CONFIG });
  });
});

test.each([
  ['rust', HERE, 'windows-x86_64', 'cargo build --release --target x86_64-pc-windows-gnu', 'desktop-app.exe'],
  [
    'go',
    HERE,
    'macos-arm64',
    'GOOS=darwin GOARCH=arm64 go build -ldflags="-s -w" -o target/desktop-app .',
    'desktop-app',
  ],
  [
    'c',
    HERE,
    'macos-x86_64',
    'mkdir -p target && zig cc -target x86_64-macos -std=gnu11 -g -O2 src/main.c -o target/desktop-app -lm',
    'desktop-app',
  ],
  [
    'cpp',
    BOARD,
    'gnu.2.30',
    'mkdir -p target && zig c++ -target aarch64-linux-gnu.2.30 -std=c++17 -O2 -s src/main.cpp -o target/am64x-app',
    'am64x-app',
  ],
  [
    'go-api',
    BOARD,
    'musl',
    'CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build -ldflags="-s -w" -o target/am64x-app .',
    'am64x-app',
  ],
])('%s for %s and %s is built with "%s"', (lang, profile, abi, build_cmd, program) => {
  // The folder need not exist for a new project's target. Whether it is a desktop project follows
  // from the profile of the row.
  const facts = { folder: '/x', lang, stack_config: {}, desktop: profile === HERE, isExisting: false };
  const target = defaultTarget(facts, abi, 'oneshot');
  expect(target.build_cmd).toBe(build_cmd);
  // The slash makes the whole file name count, so a missing or unexpected ending such as .exe
  // fails.
  expect(String(target.host_artifact).endsWith(`/${program}`)).toBe(true);
});

test('CMake gets the compiler and its flags apart, with blanks between the flags', () => {
  // CMake expects the compiler to be a single program, so zig's subcommand and flags travel in the
  // ARG1 variable. Only musl adds -static; for gnu.2.30 the quote closes right after the target.
  const text = _generate_cmake_toolchain_content('musl');
  expect(text.split('\n')).toHaveLength(11);
  expect(text).toContain(
    'set(CMAKE_C_COMPILER_ARG1 "cc -target aarch64-linux-musl -static" CACHE STRING "Zig C Target Flags")\n',
  );
  expect(_generate_cmake_toolchain_content('gnu.2.30')).toContain('"c++ -target aarch64-linux-gnu.2.30"');
});

test('a build leaves the repository clean, also that of which the project is a sub-folder', async () => {
  // Brackets are pattern characters in ignore files: unescaped, [a] would match a folder named a
  // and not this one, and the log would be tracked.
  const root = projectTree({ 'apps/[a]/main.c': '', 'apps/[a]/.agents/runtime/app.log': 'raw' });
  const folder = join(root, 'apps/[a]');
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: root, encoding: 'utf8', stdio: 'pipe' });
  git('init');
  await inject(folder, { is_existing: true });
  const manifest = join(folder, '.agents/doc-manifest.json');
  // Puts an old year into the time of renewal. If the second injection renewed the time although
  // nothing else changed, the diff below would show the file.
  writeFileSync(
    manifest,
    readFileSync(manifest, 'utf8').replace(/"updated_at": "\d{4}/, '"updated_at": "1999'),
  );
  git('add', '-A');
  await inject(folder, { is_existing: true });
  expect(git('diff', '--name-only')).toBe('');
  expect(git('ls-files')).not.toContain('app.log');
});
