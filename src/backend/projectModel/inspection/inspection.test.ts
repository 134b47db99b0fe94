/*
 * Runs the whole inspection on small project trees and compares the outcome with exact values.
 * Most cases go through two helpers: `inspect` fails the test when a folder is refused, and
 * `programs` flattens each target to one line of text. Cases about refusals call the inspection
 * directly, because there the failure is the result to look at. The last test covers the folder
 * dialog with a fake command runner.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { uiText } from '../../../shared/language/authoredText';
import type { Catalogs } from '../../catalog/catalogs';
import { createCatalogs } from '../../catalog/catalogs';
import { bundledLibrary } from '../../catalog/documents/bundledLibrary.fixture';
import { projectTree, type Tree } from '../../paths/projectTree.fixture';
import { targetSlug } from '../manifest/targetIds';
import type { InspectionOptions } from './inspectProject';
import { inspect_existing_project } from './inspectProject';
import { pick_directory_native } from './pickDirectory';

const HOST = 'desktop.host-os.native';

/**
 * The module list and the peripherals of the profiles are fixed here, so that the module checks do
 * not depend on the bundled documents. `gpio` fits a board, but not the desktop profile, which
 * offers only a display.
 */
const catalogs: Catalogs = {
  ...createCatalogs(bundledLibrary),
  modules: {
    gpio: {
      title: 'GPIO',
      summary: uiText('Board line mapping, polarity, ownership and safe-state verification.'),
      peripheral: 'gpio',
    },
  },
  profilePeripherals: (id) => (id === HOST ? ['display'] : ['gpio', 'leds']),
};

/**
 * The empty project store keeps the stored one out of the tests. `options` is spread last, so a
 * case can still pass a state of its own.
 */
async function inspect(folder: string, options: InspectionOptions = {}) {
  const result = await inspect_existing_project(folder, { state: { projects: [] }, ...options }, catalogs);
  // Throwing here narrows the type for the callers and shows the refusal's message in the test
  // output.
  if (!result.ok) throw new Error(String(result.error));
  return result;
}

/** Where each program of a folder is built, by what, and to which file. */
async function programs(files: Tree, options: InspectionOptions = {}, name?: string): Promise<string[]> {
  const { discovered_targets: targets } = await inspect(projectTree(files, name), options);
  // `join` writes `undefined` and `null` as empty text, so a target without a command leaves a gap
  // between two bars, as the row for notes only expects.
  return targets.map(({ id, cwd, lang, build_cmd, host_artifact }) =>
    [id, cwd, lang, build_cmd, host_artifact].join(' | '),
  );
}

const PACKAGE = (name: string, more = '') => `[package]\nname = "${name}"\n${more}`;
const onHost = { target_profile: HOST };
/**
 * With `--if-present` npm succeeds when the package has no build script, so the syntax check
 * before it can stand alone.
 */
const IF_PAGE = ' && npm run --if-present build';

describe('repositories of many shapes', () => {
  test('a Cargo workspace: the programs of its members, built from the top', async () => {
    // `fuzz` is excluded from the workspace, so it is expected as a project with a `cwd` of its
    // own. `core` has only a library and yields no target. The program of `daemon` takes its name
    // from the `[[bin]]` entry, `toold`, and not from its package. The comment inside `members`
    // and the path outside the folder must not disturb the reading.
    const files = {
      'Cargo.toml': '[workspace]\nmembers = [\n  "crates/*", # all\n  "../outside",\n]\nexclude = ["fuzz"]\n',
      'cli/Cargo.toml': PACKAGE('tool-cli'),
      'cli/src/main.rs': '',
      'fuzz/Cargo.toml': PACKAGE('fuzzing'),
      'fuzz/src/main.rs': '',
      'crates/core/Cargo.toml': PACKAGE('core'),
      'crates/core/src/lib.rs': '',
      'crates/daemon/Cargo.toml': PACKAGE('daemon', '[[bin]]\nname = "toold"\npath = "d.rs"\n'),
    };
    // No profile is passed, so the build is for the board and its output lies below the name of
    // the Rust target.
    const build = 'cargo build --release --target aarch64-unknown-linux-musl --bin';
    const output = 'target/aarch64-unknown-linux-musl/release';
    expect(await programs(files)).toEqual([
      `tool-cli | . | rust | ${build} tool-cli | ${output}/tool-cli`,
      `toold | . | rust | ${build} toold | ${output}/toold`,
      `fuzzing | fuzz | rust | cargo build --release --target aarch64-unknown-linux-musl | ${output}/fuzzing`,
    ]);
    expect(await inspect(projectTree(files))).toMatchObject({
      branch: '2A_RUST_MULTI_BIN',
      build_system: 'cargo-workspace',
      project_kind: 'multi-binary',
    });
  });

  // Each row gives the expected build and artifact, then the files and the package description.
  // Starting from a lone `index.js`, the rows change a sign or two: a page, a Vite or TypeScript
  // configuration, a `serve` script or a dependency on Vue turns the plain script into a Vite
  // build. A `main` that names a file which does not exist has the same effect, while a build
  // script of the package's own replaces the Vite command.
  test.each<[build: string, files: Tree, description?: object]>([
    [
      `node --check index.js${IF_PAGE} | index.js`,
      { 'index.js': '' },
      { main: 'index.js', scripts: { dev: 'x' } },
    ],
    [`node --check src/index.js${IF_PAGE} | src/index.js`, { 'src/index.js': '' }],
    [
      `node --check cli.mjs${IF_PAGE} | cli.mjs`,
      { 'cli.mjs': '' },
      { main: 'cli.mjs', scripts: { dev: 'x' } },
    ],
    ['node --check index.js | index.js', { 'index.js': '' }, { devEngines: {} }],
    ['npx vite build | dist/index.html', {}, { main: 'index.js', scripts: { dev: 'x' } }],
    ['npx vite build | dist/index.html', { 'index.js': '', 'index.html': '' }],
    ['npx vite build | dist/index.html', { 'index.js': '', 'vite.config.ts': '' }],
    ['npx vite build | dist/index.html', { 'index.js': '', 'tsconfig.json': '' }],
    ['npx vite build | dist/index.html', { 'index.js': '' }, { scripts: { serve: 'x' } }],
    ['npx vite build | dist/index.html', { 'index.js': '' }, { dependencies: { vue: '3' } }],
    ['npm run build | dist/index.html', { 'index.js': '' }, { scripts: { build: 'x' } }],
    ['npx vite build | target/desktop-web-bundle.html', { 'index.js': '', 'server.mjs': '' }],
  ])('a Node package is built with %s where there is %j and %j', async (build, files, description = {}) => {
    const tree = { ...files, 'package.json': JSON.stringify(description) };
    // The same files are put at the root and again below `b`. Both must get the same build, so the
    // rules for the root and those for subprojects cannot drift apart.
    const below = Object.fromEntries(Object.entries(tree).map(([name, text]) => [`b/${name}`, text]));
    expect(await programs({ ...tree, ...below }, onHost)).toEqual([
      `project | . | ts-react-web | ${build}`,
      `b | b | ts-react-web | ${build}`,
    ]);
  });

  test('a Go module with "cmd": each program, but not the packages of sub-commands', async () => {
    // `cmd/flags` is not a `main` package, so it yields no program, and its own `go.mod` must not
    // make it one either. In `cmd/a` a comment stands before the package clause, which must still
    // be recognized. The `import "C"` in `internal` is what makes the project use cgo.
    const files = {
      'go.mod': 'module example.org/tools/widget/v3\n',
      'cmd/b/main.go': 'package main\n',
      'cmd/a/main.go': '// Says hello.\npackage main\n',
      'cmd/flags/flags.go': 'package flags\n',
      'cmd/flags/go.mod': 'module x',
      'internal/x.go': 'package internal\n\nimport "C"\n',
    };
    // `a` comes before `b` although the tree names `b` first.
    expect(await programs(files, onHost)).toEqual([
      'a | . | go | go build -ldflags="-s -w" -o target/a ./cmd/a | target/a',
      'b | . | go | go build -ldflags="-s -w" -o target/b ./cmd/b | target/b',
    ]);
    const onBoard = await inspect(projectTree(files));
    // The suggested name is the last part of the module path that is not a version:
    // `example.org/tools/widget/v3` gives `widget`.
    expect(onBoard).toMatchObject({ branch: '2B_GO_CGO', suggested_name: 'widget', uses_cgo: true });
    // Since cgo compiles C code as well, a build for the board needs a cross compiler for C and
    // C++ beside the Go settings.
    expect(onBoard.discovered_targets[0]?.build_cmd).toBe(
      'CGO_ENABLED=1 GOOS=linux GOARCH=arm64 CC="zig cc -target aarch64-linux-musl" ' +
        'CXX="zig c++ -target aarch64-linux-musl" go build -ldflags="-s -w -extldflags=-static" -o target/a ./cmd/a',
    );
  });

  test('a CMake tree: the programs that its sub-directories add', async () => {
    // The commented `old`, the imported `ext::gen` and the program below `tests` must not become
    // targets. The loop over `ctl log` gives `pump-ctl` and `pump-log`. `firmware` is not added by
    // the top file, so it counts as a project of its own. The backslash before `${` keeps
    // JavaScript from filling in the CMake variables.
    const files = {
      'CMakeLists.txt': `project(Pump LANGUAGES C CXX)
        # add_executable(old old.c)
        add_subdirectory(src)
        add_subdirectory(tests)`,
      'src/CMakeLists.txt': `set(TOOLS ctl log)
        foreach(tool \${TOOLS})
          add_executable(pump-\${tool} \${tool}.c)
        endforeach()
        add_executable(\${PROJECT_NAME} main.cpp)
        set_target_properties(\${PROJECT_NAME} PROPERTIES VERSION 1 OUTPUT_NAME "pumpd")
        add_executable(ext::gen IMPORTED)`,
      'src/main.cpp': '',
      'tests/CMakeLists.txt': 'add_executable(all_tests t.c)',
      'firmware/CMakeLists.txt': 'add_executable(fw main.c)',
      'firmware/main.c': 'open("/dev/gpiochip0");',
    };
    const targets = await programs(files, onHost);
    // The greedy pattern cuts from the first bar to the last `&&`, which leaves the id and the
    // final build command without the configure step. `Pump` shows that the artifact follows
    // `OUTPUT_NAME`, `pumpd`, while the build still uses the target's name.
    expect(targets.map((target) => target.replace(/ \|.*&&/, ':'))).toEqual([
      'pump-ctl: cmake --build build-desktop --target pump-ctl | build-desktop/src/pump-ctl',
      'pump-log: cmake --build build-desktop --target pump-log | build-desktop/src/pump-log',
      'Pump: cmake --build build-desktop --target Pump | build-desktop/src/pumpd',
      'fw: cmake --build build-arm64 | build-arm64/fw',
    ]);
    // The firmware opens a device of the board, so it is built for arm64 although the desktop
    // profile was asked for. The toolchain path climbs one level because the build starts in
    // `firmware`, while `.agents` lies at the top.
    expect(targets.at(-1)).toContain('-DCMAKE_TOOLCHAIN_FILE=../.agents/aarch64-zig-toolchain.cmake');
  });

  test('a CMake file that doubles a text again and again keeps nobody waiting', async () => {
    // Each of the 60 lines doubles the value: two characters would grow to 2^61 if they were
    // written out in full, so expansion has to stop at some size. The program itself must still be
    // found.
    const text = `project(P)\nset(a bb)\n${`set(a \${a}\${a})\n`.repeat(60)}add_executable(x x.c)`;
    expect(await programs({ 'CMakeLists.txt': text, 'x.c': '' }, onHost)).toHaveLength(1);
  });

  // The first pattern has 21 asterisks and needs a final `b`, while the folder is named by 99
  // times `a`, so a backtracking matcher would try a huge number of splits before it gives up. In
  // the second tree each file adds its subfolder 200 times; following each call would reach the
  // fifth file 200^4 times, which is 1.6 billion. The third opens 6000 calls without closing one,
  // which makes a search to the end of the text from each of them quadratic.
  test.each<[string, Tree]>([
    [
      'a pattern of many asterisks',
      {
        'Cargo.toml': `[workspace]\nmembers = ["in/${'*a'.repeat(20)}*b"]`,
        [`in/${'a'.repeat(99)}/x.rs`]: '',
      },
    ],
    [
      'folders that are added again and again',
      Object.fromEntries(
        ['', 'a/', 'a/a/', 'a/a/a/', 'a/a/a/a/'].map((folder) => [
          `${folder}CMakeLists.txt`,
          'add_subdirectory(a)\n'.repeat(200),
        ]),
      ),
    ],
    [
      'calls that nothing closes',
      { 'CMakeLists.txt': `project(P)\n${'set_target_properties( PROPERTIES '.repeat(6000)}` },
    ],
  ])('%s: keeps nobody waiting', async (_, files) => {
    // `x.c` gives each tree a source, so one target is due in all three cases. Nothing is timed
    // here; a slow run shows only through the time limit of the test runner.
    expect(await programs({ ...files, 'x.c': '' }, onHost)).toHaveLength(1);
  });

  test('a Node monorepo: its packages that are programs, and not the root that holds them', async () => {
    // `tokens` has a `main` but nothing that makes it a program, so it must be missing from the
    // targets, as must the root in spite of its build script. The source below `node_modules` must
    // not count either.
    const files = {
      'package.json': '{"private": true, "workspaces": ["packages/*"], "scripts": {"build": "turbo build"}}',
      'packages/api/package.json':
        '{"name": "@acme/api", "main": "./dist/main.js", "dependencies": {"koa": "2"}}',
      'packages/cli/package.json': '{"name": "cli", "bin": {"acme": "./bin/acme.js"}}',
      'packages/tokens/package.json': '{"name": "tokens", "main": "index.js"}',
      'packages/web/package.json':
        '{"name": "web", "dependencies": {"react": "19"}, "scripts": {"build": ""}}',
      'node_modules/x/index.js': '',
    };
    expect(await programs(files)).toEqual([
      'web | packages/web | ts-react-web | npm run build | dist/index.html',
      'acme-api | packages/api | ts-node-api | node --check index.js | dist/main.js',
      'acme | packages/cli | ts-node-cli | npm run --if-present build | bin/acme.js',
    ]);
    // No profile is passed, yet the project counts as a desktop one: the first target speaks for
    // the whole, and that is the page.
    expect(await inspect(projectTree(files))).toMatchObject({ lang: 'ts-react-web', is_desktop: true });
  });

  test('a Python project: its libraries in ".venv" decide nothing', async () => {
    // If these 300 files counted, they would outnumber the project's own and suggest a Flask
    // service that uses the I²C bus.
    const libraries = Array.from({ length: 300 }, (_, n) => [
      `.venv/lib/m${n}.py`,
      'import flask; "/dev/i2c-1"',
    ]);
    // A `pyvenv.cfg` marks a virtual environment whatever its folder is called, so the
    // `package.json` in `env` must not suggest a Node project. That leaves `requirements.txt` and
    // `tool/main.py`, the two files counted below.
    const files = {
      ...Object.fromEntries(libraries),
      '.venv/pyvenv.cfg': '',
      'env/pyvenv.cfg': '',
      'env/package.json': '',
      'requirements.txt': 'numpy',
      'tool/main.py': '',
    };
    const folder = projectTree(files, 'Pump Tools');
    // The sorted peripherals show that they were detected: the fallback for desktops lists
    // `network` before `filesystem`. The folder's name is suggested unchanged, while the id is its
    // slug.
    expect(await inspect(folder)).toMatchObject({
      branch: '2F_PYTHON_DESKTOP',
      suggested_name: 'Pump Tools',
      source_files_count: 2,
      detected_peripherals: ['display', 'filesystem', 'network'],
      discovered_targets: [
        {
          id: 'pump-tools',
          build_cmd:
            'mkdir -p target && python3 -m py_compile tool/main.py && cp tool/main.py target/pump-tools.py',
          run_cmd: 'python3 tool/main.py',
        },
      ],
    });
  });

  test('a folder with a Chinese name is found again as it was', async () => {
    const folder = projectTree({ '主程式.c': 'int main() {}', '感測器/go.mod': '' }, '溫控系統');
    const { discovered_targets: targets, suggested_name: name } = await inspect(folder, onHost);
    expect(name).toBe('溫控系統');
    // The ids are compared with the result of `targetSlug`, because the names themselves do not
    // serve as ids.
    expect(targets.map(({ id }) => id)).toEqual(['溫控系統', '感測器'].map(targetSlug));
    // The file name has to be quoted for the shell, while the artifact gets a name that begins
    // with plain `project-`.
    expect(targets[0]?.build_cmd).toContain(" -I. '主程式.c' -o target/project-");

    // With the found targets saved as the manifest, a rescan must recognize each of them. An id or
    // artifact that changed between two runs would show up here as an additional target.
    writeFileSync(join(folder, 'ipc-deploy.json'), JSON.stringify({ targets }));
    const again = await inspect(folder, { ...onHost, rescan_targets: true });
    expect(again.discovered_targets).toEqual(targets);
  });

  // Each row holds a title, the files, the options, a summary and the targets. The summary joins
  // branch, stack, ABI and run mode; the targets have the form that `programs` gives. Rows with
  // `{}` start from the board profile, which is why `zig` and aarch64 builds appear there, yet the
  // Tauri and React rows still end in `host-native gui`. The device tree overlay shows the
  // reverse: it ends in `musl` although the desktop profile was asked for.
  test.each<[string, Tree, InspectionOptions, string, string[]]>([
    [
      'a device tree overlay',
      { 'dts/my led.dts': '', Makefile: '' },
      onHost,
      '2G_BSP_DTS_OVERLAY dts-overlay musl oneshot',
      [
        "my-led | . | dts-overlay | mkdir -p target && dtc -@ -I dts -O dtb -o target/'my led.dtbo' 'dts/my led.dts' | target/my led.dtbo",
      ],
    ],
    [
      'a kernel module beside device trees',
      { 'drv.c': 'MODULE_LICENSE("GPL");', 'a.dtsi': '' },
      {},
      '2G_BSP_KERNEL_MODULE kernel-module musl oneshot',
      [
        'drv | . | kernel-module | mkdir -p target && zig cc -target aarch64-linux-gnu.2.30 -std=gnu11 -Wall ' +
          '-fsyntax-only drv.c | target/drv.ko',
      ],
    ],
    [
      'a program with its driver in a folder of its own',
      {
        'Cargo.toml': PACKAGE('app'),
        'src/main.rs': '',
        'drivers/led/Kbuild': '',
        'drivers/led/led.c': 'MODULE_LICENSE("GPL");',
      },
      {},
      '2G_BSP_KERNEL_MODULE rust musl oneshot',
      [
        'app | . | rust | cargo build --release --target aarch64-unknown-linux-musl | ' +
          'target/aarch64-unknown-linux-musl/release/app',
        'led | drivers/led | kernel-module | mkdir -p target && zig cc -target aarch64-linux-gnu.2.30 -std=gnu11 ' +
          '-Wall -fsyntax-only led.c | target/led.ko',
      ],
    ],
    [
      'a Tauri application',
      { 'src-tauri/tauri.conf.json': '', 'src-tauri/Cargo.toml': PACKAGE('desk'), 'package.json': '{}' },
      {},
      '2A_RUST_TAURI rust-tauri host-native gui',
      [
        'desk | . | rust-tauri | cargo build --release --manifest-path src-tauri/Cargo.toml | src-tauri/target/release/desk',
      ],
    ],
    [
      'an Electron application, also when a service was expected',
      { 'package.json': '{"name": "Desk", "devDependencies": {"electron": "1"}}' },
      { project_type: 'backend-service', target_profile: HOST },
      '2E_TS_REACT_ELECTRON ts-react-electron host-native gui',
      ['desk | . | ts-react-electron | npx electron-vite build | out/main/index.js'],
    ],
    [
      'a Node package with a page and a program',
      { 'package.json': '{"bin": "a.js", "dependencies": {"react": "1"}}' },
      {},
      '2E_TS_REACT_WEB ts-react-web host-native gui',
      ['project | . | ts-react-web | npx vite build | dist/index.html'],
    ],
    [
      'a Python service that works with the board',
      { 'requirements.txt': 'flask', 'app.py': 'open("/dev/i2c-2")' },
      {},
      '2F_BACKEND_PYTHON_API python-api musl service',
      [
        'project | . | python-api | mkdir -p target && python3 -m py_compile app.py && cp app.py target/project.py | ' +
          'target/project.py',
      ],
    ],
    [
      'a Rust library',
      { 'Cargo.toml': PACKAGE('my-lib'), 'src/lib.rs': '' },
      onHost,
      '2A_RUST_LIBRARY rust host-native oneshot',
      ['my-lib | . | rust | cargo build --release --lib | target/release/libmy_lib.rlib'],
    ],
    [
      'a Rust program with a window and a second program',
      { 'Cargo.toml': PACKAGE('a', '[dependencies]\negui = "1"'), 'src/main.rs': '', 'src/bin/b.rs': '' },
      { target_profile: HOST, abi: 'windows-x86_64' },
      '2A_RUST_GUI_DESKTOP rust-egui windows-x86_64 gui',
      ['a', 'b'].map(
        (name) =>
          `${name} | . | rust-egui | cargo build --release --target x86_64-pc-windows-gnu --bin ${name} | ` +
          `target/x86_64-pc-windows-gnu/release/${name}.exe`,
      ),
    ],
    [
      'a makefile that names its program by a variable',
      {
        Makefile: 'CC = gcc\nNAME = pump\nAPP = out/$(NAME)\n$(APP): a.o\n\t$(CC) -o $@ a.o\n',
        'a.c': 'while (1) {}',
      },
      {},
      '2C_C_MAKEFILE c musl service',
      [
        'pump | . | c | make CC="zig cc -target aarch64-linux-musl -static" ' +
          'CXX="zig c++ -target aarch64-linux-musl -static" | out/pump',
      ],
    ],
    [
      'makefiles that leave the linking to make',
      {
        Makefile: 'pump: a.o pump.o\n\nall: pump\n',
        'a.c': '',
        'b/Makefile': 'b1: b1.c',
        'b/b1.c': '',
        'c/Makefile': 'all: c1\nclean:\n\trm c1',
        'c/c1.c': '',
      },
      onHost,
      '2C_C_MAKEFILE c host-native oneshot',
      ['pump | . | c | make | pump', 'b | b | c | make | b1', 'c | c | c | make | c1'],
    ],
    [
      'a service for Node without a build of its own',
      { 'package.json': '{"name": "io", "dependencies": {"koa": "2"}}', 'server.js': '' },
      onHost,
      '2E_BACKEND_NODE_API ts-node-api host-native service',
      ['io | . | ts-node-api | node --check server.js | server.js'],
    ],
    [
      'a server whose main file is named as Node finds it',
      {
        'package.json': '{"main": "./lib", "scripts": {"start": "node ."}}',
        'lib/index.js': '',
        'index.js': '',
      },
      { ...onHost, project_type: 'backend-service' },
      '2E_BACKEND_NODE_API ts-node-api host-native service',
      ['project | . | ts-node-api | node --check lib/index.js | lib/index.js'],
    ],
    [
      'a script that Node is started with',
      { 'package.json': '{"scripts": {"start": "node --inspect ./bot.mjs"}}', 'bot.mjs': '' },
      onHost,
      '2E_BACKEND_NODE_API ts-node-api host-native service',
      ['project | . | ts-node-api | node --check bot.mjs | bot.mjs'],
    ],
    [
      'a service whose tests need Vite',
      {
        'package.json':
          '{"scripts": {"build": "nest build", "test": "vitest"}, "devDependencies": {"@nestjs/core": "12", "vite": "8", "vitest": "4"}}',
      },
      onHost,
      '2E_BACKEND_NODE_API ts-node-api host-native service',
      ['project | . | ts-node-api | npm run build | dist/index.js'],
    ],
    [
      'a makefile in lower case',
      { makefile: 'pump: a.c\n\t$(CC) -o pump a.c', 'a.c': '' },
      onHost,
      '2C_C_MAKEFILE c host-native oneshot',
      ['pump | . | c | make | pump'],
    ],
    [
      'Go sources that are no module',
      { 'src/a.go': '' },
      onHost,
      '2B_GO_DESKTOP go host-native oneshot',
      [
        'project | . | go | GO111MODULE=off go build -ldflags="-s -w" -o target/project ./src | target/project',
      ],
    ],
    [
      'a page and its server in folders of their own',
      {
        'api/requirements.txt': 'flask',
        'api/main.py': '',
        'web/package.json': '{"dependencies": {"vue": "3"}}',
      },
      onHost,
      '2F_PYTHON_DESKTOP python-api host-native service',
      [
        'api | api | python-api | mkdir -p target && python3 -m py_compile main.py && cp main.py target/api.py | ' +
          'target/api.py',
        'web | web | ts-react-web | npx vite build | dist/index.html',
      ],
    ],
    [
      'a program in C with bindings for Go',
      { Makefile: 'pump: pump.c', 'pump.c': '', 'bindings/go/pump.go': '' },
      onHost,
      '2C_C_MAKEFILE c host-native oneshot',
      ['pump | . | c | make | pump'],
    ],
    [
      'sources in C and C++',
      { 'a.cpp': '', 'b.c': '' },
      onHost,
      '2C_C_RAW cpp host-native oneshot',
      [
        'project | . | cpp | mkdir -p target && c++ -O2 -I. a.cpp -x c b.c -o target/project | target/project',
      ],
    ],
    [
      'plain C++ sources',
      { 'src/a.cc': 'dlopen("x")', 'include/a.h': '' },
      {},
      '2C_C_RAW cpp gnu.2.30 oneshot',
      [
        'project | . | cpp | mkdir -p target && zig c++ -target aarch64-linux-gnu.2.30 -std=c++17 -O2 -I. -Iinclude ' +
          '-Isrc src/a.cc -o target/project | target/project',
      ],
    ],
    [
      'a folder whose only program lies below',
      { 'README.md': '', 'firmware/Cargo.toml': PACKAGE('fw'), 'firmware/src/main.rs': '/dev/spidev' },
      {},
      '2D_CUSTOM rust musl oneshot',
      [
        'fw | firmware | rust | cargo build --release --target aarch64-unknown-linux-musl | ' +
          'target/aarch64-unknown-linux-musl/release/fw',
      ],
    ],
    ['notes only', { 'notes.md': '' }, {}, '2D_CUSTOM unknown musl oneshot', ['project | . | unknown |  | ']],
  ])('%s', async (_, files, options, summary, targets) => {
    const result = await inspect(projectTree(files), options);
    // The mode is the recommended one for the whole project. In the row with `while (1) {}` it is
    // `service`, because an endless loop off the desktop is taken as a hint at a service.
    const { branch, lang, recommended_abi: abi, recommended_exec_mode: mode } = result;
    // Branch and stack can speak of different things: the branch stays that of the folder itself,
    // while the rest can come from a program found below. With the only program in `firmware`, the
    // summary therefore reads `2D_CUSTOM` beside `rust`.
    expect([branch, lang, abi, mode].join(' ')).toBe(summary);
    // The exact comparison also fixes the number and order of targets. The C program with Go
    // bindings must yield `pump` alone, and a folder with only notes still gets one target, with
    // stack `unknown` and no commands.
    expect(await programs(files, options)).toEqual(targets);
  });
});

describe('what an inspection tells besides', () => {
  // One empty C file is enough for a folder not to be refused as empty.
  const C_PROGRAM = { 'a.c': '' };

  test('a registered project keeps its name and modules, and its targets keep their ids', async () => {
    const folder = projectTree({ ...C_PROGRAM, Makefile: '' }, 'tool');
    const project = { id: 'p1', name: 'My Tool', path: folder, modules: ['gpio'] };
    // The store also holds an entry that is no object and one with an empty path; both have to be
    // passed over before the real project is found.
    const result = await inspect(folder, { state: { projects: ['x', { path: '' }, project] } });
    // The record's name is suggested in place of the folder's, but the target id still comes from
    // the folder: `tool`, not a slug of `My Tool`.
    expect(result).toMatchObject({
      already_registered: true,
      existing_project_id: 'p1',
      suggested_name: 'My Tool',
      modules: ['gpio'],
      discovered_targets: [{ id: 'tool' }],
    });
  });

  test('targets of one id are told apart by their stack or folder, and installed apart', async () => {
    const program = PACKAGE('app');
    // All four programs are called `app`: a Rust and a Go one at the top, and the same pair in
    // `tools/cli`.
    const { discovered_targets: targets } = await inspect(
      projectTree({
        'Cargo.toml': program,
        'go.mod': 'module x/app',
        'tools/cli/go.mod': 'module x/app',
        'tools/cli/Cargo.toml': program,
      }),
    );
    // The first keeps its id, the second gets its stack in front, the third its folder, and the
    // last a number because the folder's form is taken already. The install path follows the id,
    // so no program overwrites another on the device.
    expect(targets.map(({ id, target_bin_path: path }) => `${id} ${path}`)).toEqual([
      'app /tmp/brenvik/app',
      'go-app /tmp/brenvik/go-app',
      'tools-cli-app /tmp/brenvik/tools-cli-app',
      'tools-cli-app-2 /tmp/brenvik/tools-cli-app-2',
    ]);
  });

  test('ids are such that their targets can be started: "_" begins none, and case alone tells none apart', async () => {
    const service = JSON.stringify({ name: 'api', scripts: { start: 'node server.js' } });
    const files = { 'Cargo.toml': PACKAGE('Api'), 'api/package.json': service, 'api/server.js': '' };
    const { discovered_targets: targets } = await inspect(projectTree(files), onHost);
    // `Api` and `api` differ only in case, which is not enough, so the second gets its folder in
    // front and becomes `api-api`.
    expect(targets.map(({ id }) => id)).toEqual(['Api', 'api-api']);
    // The leading underscore of the folder's name must not reach the id.
    const folder = projectTree({ 'main.go': 'package main' }, '_demo');
    expect((await inspect(folder, onHost)).discovered_targets).toMatchObject([{ id: 'demo' }]);
  });

  test('the manifest wins; a rescan adds what it does not name yet', async () => {
    // `my app` shares no id with the program found from `a.c`, but it names the same artifact,
    // `target/project`. `lib` matches by its id. Neither may therefore appear twice after a
    // rescan.
    const manifest = {
      targets: [
        { id: 'my app', host_artifact: 'target/project' },
        { id: 'lib', test_cmd: 'x' },
      ],
    };
    const files = {
      ...C_PROGRAM,
      'ipc-deploy.json': JSON.stringify(manifest),
      'lib/go.mod': '',
      'b/go.mod': '',
    };
    const ids = async (options: InspectionOptions) =>
      (await inspect(projectTree(files), options)).discovered_targets.map(({ id }) => id);
    // Without a rescan the manifest alone decides, so the new folder `b` stays out.
    expect(await ids({})).toEqual(['my app', 'lib']);
    expect(await ids({ rescan_targets: true })).toEqual(['my app', 'lib', 'b']);
  });

  test('warnings for the board: its missing display first, then rules, libraries and device paths', async () => {
    const source = ['lvgl.h', 'dlopen(', '/dev/i2c-10', '/dev/i2c-1', '/dev/ttyUSB0 eth0', '/dev/spidev1.0'];
    const files = { 'a.c': source.join('\r\n'), Makefile: 'CC = clang\n' };
    const board = await inspect(projectTree(files));
    // Comparing the whole list checks the order and also that no further warning appears.
    expect(board.portability_warnings.map(String)).toEqual([
      expect.stringContaining('phytec.phyboard-am64x-alpha.linux is headless'),
      expect.stringContaining('Hardcoded gcc/g++/clang'),
      expect.stringContaining('System shared libraries'),
      'Possible device paths from another platform (x86/RPi): a.c:4 (AM64x SOM/Carrier I²C uses /dev/i2c-2 and ' +
        '/dev/i2c-3); a.c:5 (AM64x onboard UART uses /dev/ttyS2 (check USB adapter numbering if applicable)); a.c:5 ' +
        '(phyBOARD-AM64x ALPHA default network interface is eth2 (ICSSG0)).',
      expect.stringContaining('Interface a.c:6 is not enabled'),
    ]);
    // The four peripherals come from the source text, not from the fallback, which for a board
    // would be `leds` alone.
    expect(board).toMatchObject({
      makefile_hardcodes_compiler: true,
      detected_peripherals: ['display', 'i2c', 'spi', 'uart'],
    });
    // The same files on the desktop give a single notice, since device paths and a missing display
    // matter only for the board.
    const desktop = await inspect(projectTree(files), onHost);
    expect(desktop.portability_warnings.map(String)).toEqual([expect.stringContaining('Desktop OS notice')]);
  });

  test('what making the folder ready would do to each file', async () => {
    // Two of the files exist beforehand, so that the plan has something to merge or update and not
    // only files to create.
    const files = { 'Cargo.toml': PACKAGE('a'), 'AGENTS.md': '', '.agents/skills/kest-gpio/SKILL.md': '' };
    const actions = async (options: InspectionOptions) =>
      (await inspect(projectTree(files), options)).planned_file_actions.map(
        ({ file, action }) => `${action} ${file}`,
      );
    // `skip_docs` turns the first two entries into skips, but they stay in the list. The skill for
    // `gpio` exists already and is therefore updated.
    expect(await actions({ modules: ['gpio'], skip_docs: true })).toEqual([
      'skip .agents/doc-manifest.json',
      'skip AGENTS.md',
      'create .agents/skills/kest-arm-embedded-app/SKILL.md',
      'update .agents/skills/kest-gpio/SKILL.md',
      'create .agents/hardware-profile.json',
      'create .agents/skills/phyboard-am64x/SKILL.md',
      'create ipc-deploy.json',
      'create .cargo/config.toml',
    ]);
    // On the desktop the hardware profile, the board's skill and the Cargo configuration are not
    // planned at all. No module is chosen, so the existing `gpio` skill is not touched, and
    // without `skip_docs` the existing `AGENTS.md` is merged.
    expect(await actions({ ...onHost, skip_skill: true })).toEqual([
      'create .agents/doc-manifest.json',
      'merge AGENTS.md',
      'skip .agents/skills/kest-desktop-app/SKILL.md',
      'create ipc-deploy.json',
    ]);
  });
});

// Each row gives the path, the expected branch and a part of the message. `{}` is replaced by the
// folder of the test, as its place is not known in advance.
test.each<[string, string, string]>([
  ['  ', '1A_INVALID_PATH', 'Select or enter'],
  ['/no/such', '1A_INVALID_PATH', 'Directory not found: /no/such.'],
  ['{}/file.c', '1A_INVALID_PATH', 'The selected path is a file'],
  ['~', '1A_PROTECTED_ROOT', `(${homedir()})`],
  ['{}/home', '1A_PROTECTED_ROOT', `(${homedir()})`],
  ['/', '1A_PROTECTED_ROOT', '(/)'],
  ['{}/empty', '1D_EMPTY_DIR', 'The selected folder is empty.'],
])('the path %j is refused: %s', async (path, branch, error) => {
  // `empty` does hold files, but neither `.env` nor anything below `node_modules` counts as a
  // source, so the folder must be reported as empty.
  const folder = projectTree({ 'file.c': '', 'empty/.env': '', 'empty/node_modules/a.js': '' });
  // The link lies at a harmless path; only its resolved target shows that it is the home
  // directory.
  symlinkSync(homedir(), join(folder, 'home'));
  const result = await inspect_existing_project(path.replace('{}', folder), {}, catalogs);
  expect(result).toMatchObject({ ok: false, branch });
  // Searching the serialized result lets a row name just a part of the message.
  expect(JSON.stringify(result)).toContain(error);
});

// The rows fail at three different checks: a value that is no list, a name that is not in the
// catalog, and a known module that the profile cannot serve. `constructor` is chosen because plain
// objects inherit a property of that name, so a careless lookup would find it.
test.each([
  ['gpio', 'Expected a list of feature modules.'],
  [['constructor'], 'Unknown feature module.'],
  [['gpio'], `${HOST} does not provide gpio.`],
])('the feature modules %j are refused', async (modules, error) => {
  const folder = projectTree({ 'a.c': '' });
  // These failures carry no branch, unlike those about the path.
  expect(await inspect_existing_project(folder, { ...onHost, modules }, catalogs)).toEqual({
    ok: false,
    error,
  });
});

test('a folder is chosen in the dialog of the system that has one', async () => {
  const calls: (readonly string[])[] = [];
  // Answers with the given exit code and output, and records the command, so no real dialog opens.
  const choose = (rc: number, stdout: string, platform: NodeJS.Platform = 'darwin') =>
    pick_directory_native(
      'Say "\\"',
      async (argv) => {
        calls.push(argv);
        return { rc, stdout, stderr: '' };
      },
      platform,
    );
  // A trailing slash is dropped, except where it is the whole path, as in the next case.
  expect(await choose(0, '/Users/me/app/')).toEqual({ ok: true, path: '/Users/me/app' });
  expect(await choose(0, '/')).toEqual({ ok: true, path: '/' });
  // On macOS an exit code of 1 without output is taken as a cancelled dialog.
  expect(await choose(1, '')).toMatchObject({ ok: false, cancelled: true });
  expect(await choose(0, '/x', 'linux')).not.toHaveProperty('cancelled');
  // The prompt `Say "\"` stands inside an AppleScript string, so each quote and backslash in it
  // needs a backslash of its own. Without that, the first quote would end the string early.
  expect(calls[0]).toEqual(['osascript', '-e', 'POSIX path of (choose folder with prompt "Say \\"\\\\\\"")']);
});
