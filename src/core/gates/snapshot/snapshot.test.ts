/*
 * Checks the copies and fingerprints of worktrees against real git repositories and real files.
 * Before each test a new repository is made and TMPDIR is set to a folder of the test's own, so
 * copies land where batches() can list them. Most tests change the worktree, make a copy or a live
 * snapshot, and compare fingerprints, file lists or hashes between the two. Those calls go through
 * a worker thread, while digestFiles and the owner functions are also run without it. A test that
 * makes a copy calls cleanup() itself or leaves the folder to the removal after the test.
 */
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { needNamespaces } from '../../../../test/support/namespaces';
import { sha256Text } from '../../../node/digest';
import { runCommand } from '../../../node/process/runCommand';
import { TestRepository } from '../../git/testRepository';
import { shellGate } from '../testGate';
import { removeLeftCopies } from './leftCopies';
import { computeVerificationLogicHashes, computeWorktreeSnapshot } from './liveSnapshot';
import { materializeReadOnlySnapshot } from './readOnlyCopy';
import { digestFiles } from './thread/readings';

let project: TestRepository;
const at = (path: string) => join(project.root, path);
const batches = () => readdirSync(join(project.folder, 'tmp'));

beforeEach(async () => {
  project = await TestRepository.create();
  mkdirSync(join(project.folder, 'tmp'));
  // Reaches the worker too, even one still resting from an earlier test, because inThread starts
  // it with SHARE_ENV.
  vi.stubEnv('TMPDIR', join(project.folder, 'tmp'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  project.remove();
});

test('the copy holds what gates may see, with modes and times, under the live fingerprint', async () => {
  const large = 'x'.repeat(1024 * 1024);
  // Both .env and the two .local files are ignored by git, but only .env comes into the copy
  // unasked. Of the others a.local comes because a gate watches it, and b.local stays out. So does
  // dist/x, which no pattern ignores.
  const files = {
    '.gitignore': '.env\n*.local',
    '.env': 'A=1',
    'a.local': '',
    'b.local': '',
    'dist/x': '',
    'tests/a': large,
  };
  for (const [name, text] of Object.entries(files)) project.write(name, text);
  chmodSync(at('tests/a'), 0o555);
  // The times are in seconds, so 1000 here is 1_000_000 in mtimeMs below.
  utimesSync(at('readme'), 1000, 1000);
  symlinkSync('/nowhere', at('link'));
  // Git takes its repository from GIT_DIR where that is set, so a git call that passed this on
  // would not look at the project.
  vi.stubEnv('GIT_DIR', project.folder);
  // One path is spelled with a leading ./ and one leads out of the worktree. The live options
  // below name just a.local, and the fingerprints must still agree.
  const gates = [shellGate('', { watchedIgnoredPaths: ['./a.local', '../out'] })];

  const copy = await materializeReadOnlySnapshot(project.root, gates, 'linux_bwrap');
  expect(readdirSync(copy.snapshotDir).sort()).toEqual([
    '.env',
    '.gitignore',
    'a.local',
    'link',
    'readme',
    'tests',
  ]);
  const modes = ['..', 'readme', 'tests/a'].map(
    (path) => statSync(join(copy.snapshotDir, path)).mode & 0o777,
  );
  // The batch folder is open to its owner alone. The copy adds read and write for the owner, so
  // 0o555 | 0o600 gives 0o755, while 0o644 stays as it is.
  expect(modes).toEqual([0o700, 0o644, 0o755]);
  expect(statSync(join(copy.snapshotDir, 'readme')).mtimeMs).toBe(1_000_000);
  // Compared as a boolean, so that a failure does not print a megabyte of text.
  expect(readFileSync(join(copy.snapshotDir, 'tests/a'), 'utf8') === large).toBe(true);
  expect(copy.materializedVerificationHashes).toEqual({ 'tests/a': sha256Text(large) });
  expect(await computeVerificationLogicHashes(project.root, gates)).toEqual(
    copy.materializedVerificationHashes,
  );
  const options = { watchedIgnoredPaths: ['a.local'], includeFrozenDependencyDigest: true };
  const live = await computeWorktreeSnapshot(project.root, options);
  // The live dependenciesFrozen is overwritten here and so not compared, and capturedAt need only
  // be a string. The rest, fingerprint included, must be equal.
  expect(copy.snapshot).toEqual({ ...live, dependenciesFrozen: true, capturedAt: expect.any(String) });
  await copy.cleanup();
  expect(batches()).toEqual([]);
});

test('what Cargo and Bundler need beside their manifests is in the copy, and locked only where git tracks it', async () => {
  // The leading slash ties the pattern to the root: Cargo.lock there is ignored, tool/Cargo.lock
  // is not.
  project.write('.gitignore', '/Cargo.lock\n.bundle');
  project.write('web/Gemfile', '');
  project.write('web/.bundle/config', '');
  for (const folder of ['', 'tool/']) {
    project.write(`${folder}Cargo.toml`, '');
    project.write(`${folder}Cargo.lock`, '');
  }
  // Watching the ignored Cargo.lock brings it into the copy, but does not put it among the locked
  // files.
  const gates = [shellGate('', { watchedIgnoredPaths: ['Cargo.lock'] })];
  const copy = await materializeReadOnlySnapshot(project.root, gates, 'linux_bwrap');
  for (const file of ['Cargo.lock', 'web/.bundle/config'])
    expect(existsSync(join(copy.snapshotDir, file))).toBe(true);
  const locked = ['Cargo.toml', 'tool/Cargo.lock', 'tool/Cargo.toml'];
  expect(Object.keys(copy.materializedVerificationHashes)).toEqual(locked);
  expect(Object.keys(await computeVerificationLogicHashes(project.root, gates))).toEqual(locked);
  await copy.cleanup();
});

test('submodules are copied as they lie there, new files included', async () => {
  const library = await TestRepository.create();
  onTestFinished(() => library.remove());
  library.write('.gitignore', '*.o');
  await library.commit('ignored');
  // Git refuses to clone a submodule from a local path unless the file protocol is allowed.
  await project.git('-c', 'protocol.file.allow=always', 'submodule', 'add', library.root, 'lib/library');
  const before = await computeWorktreeSnapshot(project.root);
  // A changed file, a new one, and one that the submodule's own .gitignore leaves out. None is
  // committed, so the submodule's revision stays the same and only its files can change the
  // fingerprint.
  for (const name of ['readme', 'new.c', 'new.o']) project.write(`lib/library/${name}`, name);

  const copy = await materializeReadOnlySnapshot(project.root, [], 'host_env_only');
  const files = readdirSync(join(copy.snapshotDir, 'lib/library')).sort();
  expect(files).toEqual(['.gitignore', 'new.c', 'readme']);
  expect(readFileSync(join(copy.snapshotDir, 'lib/library/readme'), 'utf8')).toBe('readme');
  expect(copy.snapshot.fingerprint).not.toBe(before.fingerprint);
  await copy.cleanup();
});

test('planning the checks of a repository runs none of its filters', async () => {
  // Leaves a file behind whenever git runs it, and passes the content on unchanged.
  await project.git('config', 'filter.x.clean', `touch '${at('ran')}'; cat`);
  project.write('.gitattributes', '* filter=x');
  // As long as the committed text, "first", so git cannot tell from the size that the file has
  // changed. To compare the content it would have to run the filter.
  project.write('readme', 'other');
  await computeVerificationLogicHashes(project.root, [shellGate('')]);
  expect(existsSync(at('ran'))).toBe(false);
});

test('the fingerprint follows content and modes, not commits', async () => {
  const read = () => computeWorktreeSnapshot(project.root);
  chmodSync(at('readme'), 0o755);
  const { fingerprint } = await read();
  expect(fingerprint).toBe(sha256Text(`readme\u0000493\0${sha256Text('first')}\n`));
  await project.commit('mode');
  expect(await read()).toMatchObject({ fingerprint, dirty: false });
  // Without a repository the same file must give the same fingerprint, though there is no commit
  // left to compare it with.
  rmSync(at('.git'), { recursive: true });
  expect(await read()).toMatchObject({ fingerprint, dirty: true, headRevision: 'UNBORN' });
});

test('dependencies count while they keep within their budgets', async () => {
  // The budget is inclusive: one byte fits into 1 and two bytes fit into 2. Two bytes against 1 go
  // over it, and the fingerprint falls back to that of the sources alone.
  const read = (depFreezeMaxBytes: number) =>
    computeWorktreeSnapshot(project.root, { includeFrozenDependencyDigest: true, depFreezeMaxBytes });
  project.write('node_modules/a/index.js', '1');
  const before = await read(1);
  project.write('node_modules/a/index.js', '22');
  expect((await read(2)).fingerprint).not.toBe(before.fingerprint);
  expect(await read(1)).toMatchObject({ fingerprint: before.sourceFingerprint, dependenciesFrozen: false });
});

// A cache counts as one directly under the packages folder, but .cache inside a package belongs to
// that package. A leading dot alone is not enough: .prisma holds code that programs load.
test.each([
  ['node_modules/.vite/results.json', true],
  ['web/node_modules/.cache/prettier/a', true],
  ['.venv/lib/python3/site-packages/__pycache__/a.pyc', true],
  ['node_modules/.prisma/client/index.js', false],
  ['node_modules/a/.cache/index.js', false],
])('what a tool has written to %s is a cache of its own: %s', async (path, isCache) => {
  project.write('.gitignore', 'node_modules\n.venv');
  project.write('web/package.json', '{}');
  project.write('node_modules/a/index.js', 'a');
  project.write('.venv/pyvenv.cfg', '');
  const read = () => computeWorktreeSnapshot(project.root, { includeFrozenDependencyDigest: true });
  // For the second row web/node_modules does not exist yet, so a packages folder with nothing but
  // a cache in it must count like none.
  const before = await read();
  project.write(path, 'new');
  expect((await read()).fingerprint === before.fingerprint).toBe(isCache);
});

test('files are read once, and again when one has changed, whatever time it bears', () => {
  onTestFinished(() => void vi.useRealTimers());
  // Only Date is faked, a minute ahead, so by the clock the files are not freshly written.
  // digestFiles is called directly because a fake clock here would not reach the worker.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  // No folder lies there.
  const paths = ['readme', 'readme/a'];
  const first = digestFiles(project.root, paths);
  // The very same object, not just an equal one, shows that nothing was digested anew.
  expect(digestFiles(project.root, paths)).toBe(first);
  const { atime, mtime } = statSync(at('readme'));
  project.write('readme', 'other');
  // The new text is as long as the old and the times are put back to the millisecond, so neither
  // size nor date gives the change away. The system's own change time still moves, as utimes
  // cannot set it.
  utimesSync(at('readme'), atime, mtime);
  expect(digestFiles(project.root, paths).digest).not.toBe(first.digest);
});

test('a worktree inside the main checkout borrows its packages, but not those that are its own sources', async () => {
  project.write('package.json', '{}');
  project.write('packages/own/index.js', 'of the worktree');
  await project.commit('package');
  await project.git('worktree', 'add', 'inner');
  // Differs from the worktree's text, so that the read below shows which of the two the copy leads
  // to.
  project.write('packages/own/index.js', 'of the main checkout');
  project.write('node_modules/a/index.js', 'a');
  // Leads to sources of the main checkout which the worktree has as well. In the copy the name
  // must lead to the worktree's version.
  symlinkSync('../packages/own', at('node_modules/own'));
  // What a test runner leaves in the worktree is no package.
  project.write('inner/node_modules/.vite/results.json', '{}');
  const copy = await materializeReadOnlySnapshot(at('inner'), [], 'host_env_only');
  const read = (name: string) =>
    readFileSync(join(copy.snapshotDir, 'node_modules', name, 'index.js'), 'utf8');
  expect(['a', 'own'].map(read)).toEqual(['a', 'of the worktree']);
  await copy.cleanup();
  // Removing the copy must not reach through to the packages it borrowed.
  expect(existsSync(at('node_modules/a/index.js'))).toBe(true);
});

test.each([
  ['vendor', 'a'],
  ['node_modules', 'next'],
])("the tool of %s/%s follows no links, so a gate's packages are copies", async (folder, name) => {
  // Ignores what lies in the folder except .gitkeep, so the folder holds a source file and
  // packages at once.
  project.write('.gitignore', `${folder}/*\n!.gitkeep`);
  const files = ['.gitkeep', `${name}/src/index`, 'b/index', 'b/unreadable'];
  for (const file of files) project.write(`${folder}/${file}`, '');
  // A file its owner may not read must not make the whole copy fail.
  chmodSync(at(`${folder}/b/unreadable`), 0);
  const copy = await materializeReadOnlySnapshot(project.root, [], 'host_env_only');
  for (const file of [`${name}/src/index`, 'b/index']) {
    const place = join(copy.snapshotDir, folder, file);
    // A path is its own real path only if no part of it is a link.
    expect(realpathSync(place)).toBe(place);
  }
  await copy.cleanup();
});

test('nothing is read, written or removed through a link', async () => {
  project.write('tests/b', 'mine');
  await project.commit('folder');
  // The index still lists tests/b, but the way there now leads through a link out of the worktree.
  renameSync(at('tests'), at('../elsewhere'));
  symlinkSync(at('../elsewhere'), at('tests'));
  project.write('../elsewhere/.package-lock.json', '{}');
  symlinkSync('../elsewhere', at('node_modules'));
  const gates = [shellGate('', { watchedIgnoredPaths: ['tests/b'] })];

  const copy = await materializeReadOnlySnapshot(project.root, gates, 'host_env_only');
  expect(copy.snapshot).toMatchObject({ fileCount: 2, dependenciesFrozen: false });
  expect(existsSync(join(copy.snapshotDir, 'node_modules/b'))).toBe(true);
  expect((await computeWorktreeSnapshot(project.root)).fingerprint).toBe(copy.snapshot.fingerprint);
  // Though tests/b is both committed and watched, it can be reached only through the link, so it
  // gets no hash.
  expect(await computeVerificationLogicHashes(project.root, gates)).toEqual({});
  await copy.cleanup();
  // The file outside must still exist and be writable by its owner, after the copying as well as
  // the removal.
  expect(statSync(at('../elsewhere/b')).mode & 0o200).toBe(0o200);
});

test('only a new link out of the worktree, beside a manifest, stands for packages; others stay as they are', async () => {
  // With the trailing slash the pattern matches folders only. A link named node_modules is
  // therefore not ignored, and git lists it like any new file.
  project.write('.gitignore', 'node_modules/');
  project.write('../main/node_modules/.package-lock.json', '{}');
  project.write('node_modules/.package-lock.json', '{}');
  project.write('../main/member/node_modules/ms/index.js', '');
  project.write('../main/empty/node_modules/.cache/a', '');
  for (const name of ['new', 'member', 'empty', 'tracked', 'inner'])
    project.write(`${name}/package.json`, '{}');
  project.write('bare/readme', '');
  // A name that plain objects inherit: a lookup by path must not take the inherited value for an
  // entry.
  project.write('constructor', '');
  const link = (name: string, target: string) => symlinkSync(target, at(`${name}/node_modules`));
  link('tracked', '../../main/node_modules');
  await project.commit('link');
  link('inner', '../node_modules');
  link('bare', '../../main/node_modules');
  link('empty', '../../main/empty/node_modules');
  // Taken before the links in new and member exist. Since those two stand for packages, they must
  // leave the fingerprint as it is.
  const { fingerprint } = await computeWorktreeSnapshot(project.root);
  link('new', '../../main/node_modules');
  link('member', '../../main/member/node_modules');

  const copy = await materializeReadOnlySnapshot(project.root, [], 'host_env_only');
  const isLink = (name: string) => lstatSync(join(copy.snapshotDir, name, 'node_modules')).isSymbolicLink();
  const names = ['new', 'member', 'empty', 'tracked', 'inner', 'bare'];
  // Each of the four lacks one condition: empty leads to nothing but a cache, tracked is
  // committed, inner stays inside the worktree, and bare has no manifest beside it.
  expect(names.filter(isLink)).toEqual(['empty', 'tracked', 'inner', 'bare']);
  expect(copy.snapshot.fingerprint).toBe(fingerprint);
  expect((await computeWorktreeSnapshot(project.root)).fingerprint).toBe(fingerprint);
  await copy.cleanup();
});

test('an aborted copy leaves nothing behind, and an aborted look ends', async () => {
  // Already aborted, so no abort event will come. inThread has to look at signal.aborted itself
  // and set the flag before it posts the order.
  const signal = AbortSignal.abort();
  await expect(computeWorktreeSnapshot(project.root, { signal })).rejects.toThrow();
  await expect(materializeReadOnlySnapshot(project.root, [], 'linux_bwrap', { signal })).rejects.toThrow();
  expect(batches()).toEqual([]);
});

test('a start removes the copies of killed instances on its data folder, and no others', async () => {
  const copyOf = async (dataFolder?: string) => {
    const copy = await materializeReadOnlySnapshot(project.root, [], 'host_env_only', { dataFolder });
    return dirname(copy.snapshotDir);
  };
  // Its owner note bears this process's own id, which isLeft takes for that of an earlier process,
  // as at a start.
  const left = await copyOf('/data');
  const living = await copyOf('/data');
  // The parent process is alive and is not this one, so the copy counts as in use.
  writeFileSync(join(living, 'owner'), `${process.ppid} /data`);
  const kept = [living, await copyOf('/other'), await copyOf()];
  const linked = join(project.folder, 'linked');
  // By its note this copy would be removed, but under the temporary folder there is only a link to
  // it. isLeft uses lstat, sees no folder and leaves it alone.
  renameSync(await copyOf('/data'), linked);
  symlinkSync(linked, join(project.folder, 'tmp/kest-gate-linked'));

  await removeLeftCopies('/data');
  expect([left, ...kept, join(linked, 'snapshot/readme')].map(existsSync)).toEqual([
    false,
    ...[true, true, true, true],
  ]);
});

test('where no temporary file may be run, a copy lies in the home, and a start finds it there too', async () => {
  needNamespaces();
  const home = join(project.folder, 'home');
  mkdirSync(home);
  vi.stubEnv('HOME', home);
  const contents = `import { makeCopyFolder, noteOwner } from './copyOwner';
    const folder = await makeCopyFolder();
    await noteOwner(folder, '/data');
    console.log(folder);`;
  // Lies in the home, because the mount below hides what is in TMPDIR.
  const outfile = join(home, 'copy.mjs');
  const stdin = { contents, resolveDir: join(import.meta.dirname, 'thread') };
  await build({ stdin, outfile, bundle: true, format: 'esm', platform: 'node' });
  // The mount exists only in the namespace of this command and is gone when it ends. With sh -c
  // the arguments after the script become $0 and $1, here node and the bundle.
  const script = 'mount -t tmpfs -o noexec none "$TMPDIR" && "$0" "$1"';
  const { stdout } = await runCommand(['unshare', '-rm', 'sh', '-c', script, process.execPath, outfile]);
  const copy = stdout.trim();
  expect([dirname(copy), existsSync(copy)]).toEqual([join(home, '.cache'), true]);
  // The process that noted itself as owner has ended, so its copy counts as left. It is found
  // because copiesFolders names the home's .cache beside the temporary folder.
  await removeLeftCopies('/data');
  expect(existsSync(copy)).toBe(false);
});

test('a worktree whose new files cannot be listed has no fingerprint', async () => {
  // A folder where git expects a file of patterns makes the listing of new files fail. The
  // snapshot must then fail too, not pass over those files in silence.
  await project.git('config', 'core.excludesFile', project.folder);
  await expect(computeWorktreeSnapshot(project.root)).rejects.toThrow('untracked');
});
