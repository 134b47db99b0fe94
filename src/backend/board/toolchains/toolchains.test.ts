/*
 * Tests the toolchain checks and the Zig installation without real compilers or a network. Each
 * test gets its own root, whose bin folder is the whole PATH, and fills it with small shell
 * scripts that play the tools. These scripts read their arguments by position, so a change to the
 * order of arguments in the checks or in the curl call has to be followed here.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { sha256Text } from '../../../node/digest';
import { whichSync } from '../../../node/process/which';
import { setRepoRoot } from '../../context';
import { addFiles, projectTree } from '../../paths/projectTree.fixture';
import { localZigBinPath } from '../link/boardPaths';
import { check_or_setup_toolchain } from './toolchainCheck';
import { resolve_zig_binary, ZIG_ARCHIVE_URL } from './zig';

let root: string;
beforeEach(() => {
  root = projectTree({ 'bin/': '', 'Cargo.toml': '', '.cargo/config.toml': 'linker = "rust-lld"' });
  // The real tools have to be found before PATH is replaced; afterwards the scripts and tar can
  // reach only what is linked here.
  for (const name of ['tar', 'cat', 'cp', 'mkdir'])
    symlinkSync(whichSync(name) ?? '', join(root, 'bin', name));
  vi.stubEnv('PATH', join(root, 'bin'));
  setRepoRoot(root);
  return () => vi.unstubAllEnvs();
});

function install(programs: Record<string, string>): void {
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(root, 'bin', name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  }
}

/** Stands in for the place where Zig is published, with a release for this computer. */
function publishZig(digestOf: (archive: Buffer) => string | undefined): void {
  const release = basename(ZIG_ARCHIVE_URL, '.tar.xz');
  // A release such as zig-linux-x86_64-0.13.0 gives the index key x86_64-linux, with the two parts
  // the other way round.
  const [, system, processor] = release.split('-');
  addFiles(root, { [`${release}/zig`]: 'for this computer' });
  execFileSync('tar', ['-cf', 'archive', release], { cwd: root });
  const shasum = digestOf(readFileSync(join(root, 'archive')));
  // An undefined shasum is dropped by JSON.stringify, which gives an index entry without a digest.
  addFiles(root, { index: JSON.stringify({ '0.13.0': { [`${processor}-${system}`]: { shasum } } }) });
  // The sixth argument is the address and the eighth the file after -o. Fetching the archive
  // leaves a file named fetched, by which a test can tell that the download was tried.
  install({ curl: `cd '${root}'; case $6 in *.json) cat index ;; *) : > fetched; cp archive "$8" ;; esac` });
}

test("a Zig for another system is replaced by this computer's own, which then goes before the one on PATH", async () => {
  addFiles(root, { 'artifacts/toolchains/zig-plan9-mips-0.13.0/zig': '' });
  symlinkSync('zig-plan9-mips-0.13.0', join(root, 'artifacts/toolchains/zig'));
  publishZig(sha256Text);
  expect(await resolve_zig_binary()).toBeUndefined();
  expect(await resolve_zig_binary(true)).toBe(localZigBinPath());
  expect(readFileSync(localZigBinPath(), 'utf8')).toBe('for this computer');
  install({ zig: '' });
  expect(await resolve_zig_binary()).toBe(localZigBinPath());
});

test.each([
  { digest: undefined, isFetched: false },
  { digest: sha256Text('another'), isFetched: true },
])('no Zig is installed when the published digest is $digest', async ({ digest, isFetched }) => {
  publishZig(() => digest);
  expect(await resolve_zig_binary(true)).toBeUndefined();
  // Without a digest the archive is not even asked for; with a wrong one it is fetched and then
  // refused.
  expect(existsSync(join(root, 'fetched'))).toBe(isFetched);
});

test('only the chosen language is installed and built, and a failed build is no readiness but says why', async () => {
  const release = 'target/aarch64-unknown-linux-musl/release';
  mkdirSync(join(root, release), { recursive: true });
  // The cargo script also writes a.d, which must not be taken for the program. The zig script
  // writes its driver name, cc or c++, into its last argument, so the digest shows which driver
  // made the output.
  install({
    rustc: 'echo rustc 1',
    'rust-lld': '',
    rustup: '',
    cargo: `[ $1 != build ] || { : > ${release}/a.d; printf program > ${release}/app; }`,
    go: '[ $1 = version ] && echo go 1 || { echo no room left >&2; exit 1; }',
    zig: 'for last; do :; done; [ $1 = version ] && echo 0.13.0 || printf $1 > "$last"',
  });
  // The whole is ready although Go and Zig built nothing, because no failure of theirs has been
  // noted yet.
  expect(await check_or_setup_toolchain(true, true, 'rust')).toMatchObject({
    ready: true,
    installed_now: true,
    binary_sha256: sha256Text('program'),
    languages: {
      go: { binary_sha256: null },
      c_cpp: { compiler: 'zig 0.13.0 (zig cc / zig c++)', zig_path: 'bin/zig' },
    },
  });
  // The rustup script lists no targets, so without leave to install, the Rust target is missing
  // again.
  expect(await check_or_setup_toolchain(false, true)).toMatchObject({
    ready: false,
    target_installed: false,
    languages: {
      go: { ready: false, compiler: 'go 1', build_error: 'no room left' },
      c_cpp: { ready: true, cpp_binary_sha256: sha256Text('c++') },
    },
  });
  // A mere look knows no better, until a build has passed.
  const go = async (builds: boolean) => (await check_or_setup_toolchain(false, builds)).languages.go;
  // Here the fourth argument is the output path, after build, the linker flags and -o.
  install({ go: '[ $1 = version ] && echo go 1 || : > "$4"' });
  expect(await go(false)).toMatchObject({ ready: false, build_error: 'no room left' });
  expect(await go(true)).toMatchObject({ ready: true, build_error: undefined });
  expect(await go(false)).toMatchObject({ ready: true });
});
