/*
 * Runs the discovery code against small project trees made on disk, from the walk over source
 * files up to the targets proposed for a folder. The earlier tests take one helper each: the walk,
 * real paths, recognition of the application's own tree, and the search for sub-folders. The last
 * test goes through `discoverTargetsInDirectory` as a whole and flattens each target to one line,
 * so a single string per row covers id, language, mode, install path and build command.
 */
import { symlinkSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { backendState, setRepoRoot } from '../../context';
import { projectTree, type Tree } from '../../paths/projectTree.fixture';
import { resolveRealPath } from '../../paths/realPath';
import { discoverTargetsInDirectory } from './discoverTargets';
import { _is_kest_repo_root } from './ownSourceTree';
import { _iter_project_source_files } from './sourceWalk';
import { listCandidateSubdirsUpToDepth2 } from './subprojects';

const HOST = 'desktop.host-os.native';
const BOARD = 'phytec.phyboard-am64x-alpha.linux';

test('sources come folder by folder, by name, without what tools and others made', async () => {
  const folder = projectTree({
    'b.c': '',
    'a.c': '',
    '.env': '',
    'src/z.c': '',
    'src/deep/y.c': '',
    '.github/ci.yml': '',
    'node_modules/x.js': '',
    '.cmake-cache/x.c': '',
    '.mypy_cache/CACHEDIR.TAG': '',
    '.mypy_cache/x.json': '',
  });
  // A link to a folder is no directory entry, so nothing below `linked` may turn up, while the
  // link `c.c` to a file counts as a source.
  symlinkSync(join(folder, 'src'), join(folder, 'linked'));
  symlinkSync('a.c', join(folder, 'c.c'));
  const names = async (limit?: number) =>
    (await _iter_project_source_files(folder, limit)).map((file) => relative(folder, file));
  // `.env` drops out as a dot file, yet `.github` is entered, since the dot rule is for files.
  // `.mypy_cache` goes as a whole because of its `CACHEDIR.TAG`. `src/z.c` precedes
  // `src/deep/y.c`, as files come before sub-folders.
  expect(await names()).toEqual(['a.c', 'b.c', 'c.c', '.github/ci.yml', 'src/z.c', 'src/deep/y.c']);
  expect(await names(2)).toEqual(['a.c', 'b.c']);
  // Zero needs its own guard: the walk adds a file before it compares with the limit, and would
  // return one.
  expect(await names(0)).toEqual([]);
});

test('a path has a real one also when its last part is missing', () => {
  const folder = projectTree({ 'real/a': '' });
  symlinkSync('real', join(folder, 'link'));
  expect(resolveRealPath(join(folder, 'link/new'))).toBe(join(folder, 'real/new'));
  // With two parts missing the path comes back unchanged, with the link left in it.
  expect(resolveRealPath(join(folder, 'link/no/where'))).toBe(join(folder, 'link/no/where'));
});

test('the sources of the application are known by what they hold, or by their place', () => {
  const files = { 'scripts/setup_project.mjs': '', 'docs/library/common/': '' };
  // The two trees differ in `AGENTS.md` alone, so that file decides between them.
  const [own, other] = [projectTree({ ...files, 'AGENTS.md': '' }), projectTree(files)];
  expect([own, other, ''].map(_is_kest_repo_root)).toEqual([true, false, false]);
  // The root is shared state: it is read before the change and put back for the tests that follow.
  const { ROOT } = backendState;
  setRepoRoot(other);
  expect(_is_kest_repo_root(other)).toBe(true);
  setRepoRoot(ROOT);
});

test('programs are looked for two levels down, except in what belongs to a build above them', async () => {
  const folder = projectTree({
    'apps/web/package.json': '',
    '_private/go.mod': '',
    'build-x/Cargo.toml': '',
    'docs/package.json': '',
    'make/Makefile': '',
    'make/a.h': '',
    'rust/Cargo.toml': '[workspace]\nmembers = ["a"]',
    'rust/a/Cargo.toml': '',
    'rust/cmd/go.mod': '',
    'rust/py/pyproject.toml': '',
    'plain/cmd/go.mod': '',
    'plain/cmd/deeper/go.mod': '',
    'taken/go.mod': '',
    'some/taken/go.mod': '',
  });
  const candidates = await listCandidateSubdirsUpToDepth2(folder, new Set(['taken', 'some/taken']));
  // `rust` claims its workspace member `a` and its `cmd`, but not `py`. `plain` has no build file,
  // so it claims nothing and `plain/cmd` stays; `deeper` lies on a third level.
  expect(candidates.map(({ relCwd }) => relCwd)).toEqual(['apps/web', 'plain/cmd', 'rust', 'rust/py']);
});

const GO = 'go build -ldflags="-s -w" -o target/widget .';

// A row holds a label, the folder's name, its files, the profile asked for and the expected line.
// The name matters: `api` alone makes the Go program a service, which stays on the host even when
// the board is asked for, until `can0` in a source moves it to the board.
test.each<[string, string, Tree, string, string]>([
  ['a tool', 'x', { 'go.mod': 'module acme/Widget' }, HOST, `widget go oneshot local-desktop ${GO}`],
  [
    'a board tool',
    'x',
    { 'go.mod': 'module acme/Widget' },
    BOARD,
    `widget go oneshot /tmp/brenvik/widget CGO_ENABLED=0 GOOS=linux GOARCH=arm64 ${GO}`,
  ],
  [
    'a service',
    'api',
    { 'go.mod': 'module acme/Widget' },
    BOARD,
    `widget go-api service local-desktop ${GO}`,
  ],
  [
    'a service of the board',
    'api',
    { 'go.mod': 'module acme/Widget', 'a.go': '"can0"' },
    HOST,
    `widget go-api service /usr/local/bin/widget CGO_ENABLED=0 GOOS=linux GOARCH=arm64 ${GO}`,
  ],
  [
    'a window that shows the board',
    'x',
    { 'Cargo.toml': '[package]\nname = "a"\n[dependencies]\neframe = "1"', 'src/main.rs': '/sys/class/leds' },
    BOARD,
    'a rust-egui gui local-desktop cargo build --release',
  ],
  [
    'an Electron tool',
    'desk',
    { 'electron-main.mjs': '', 'index.html': '' },
    BOARD,
    'desk ts-react-electron gui local-desktop node --check electron-main.mjs',
  ],
  [
    'a driver',
    'x',
    { Kbuild: '', 'src/drv.c': '' },
    HOST,
    'drv kernel-module oneshot /lib/modules/5.10.120-g95b90aa828/extra/drv.ko mkdir -p target && zig cc -target ' +
      'aarch64-linux-gnu.2.30 -std=gnu11 -Wall -fsyntax-only src/drv.c',
  ],
  [
    'a Python server',
    'server',
    { 'requirements.txt': '', 'main.py': '' },
    BOARD,
    'server python-api service local-desktop mkdir -p target && python3 -m py_compile main.py && ' +
      'cp main.py target/server.py',
  ],
  ['a makefile for headers', 'x', { Makefile: '', 'MAIN.C': '' }, HOST, ''],
])('%s in the folder %j', async (_, name, files, profile, expected) => {
  const folder = projectTree(files, name);
  const { targets } = await discoverTargetsInDirectory(folder, 'sub', { defaultBoardProfile: profile });
  const lines = targets.map((target) =>
    [target.id, target.lang, target.mode, target.target_bin_path, target.build_cmd].join(' '),
  );
  expect(lines.join('\n')).toBe(expected);
  // This also holds for an empty list, so the row without targets rests on the empty string above.
  expect(targets.every(({ cwd }) => cwd === 'sub')).toBe(true);
});
