/*
 * Finds out whether this computer can build Rust programs for the board. The check first asks the
 * tools about themselves, then adds a missing target if it may, looks for the linker and the Cargo
 * files, and makes a test build once all of these are in place. Without a build, the last noted
 * result stands in, so the answer also depends on earlier checks in the same process.
 */
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { whichSync } from '../../../node/process/which';
import { RUST_TARGET } from '../../../shared/projects/defaults';
import { backendState } from '../../context';
import { isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { failureText, run_cmd } from '../link/boardShell';
import { lastFailure, noteBuild } from './lastBuilds';

/** What a check may do beyond looking. */
export interface CheckDepth {
  installs: boolean;
  builds: boolean;
}

export async function checkRust({ installs, builds }: CheckDepth) {
  const ask = (...command: string[]) => run_cmd(command, { timeout: 5 });
  const [rustc, cargo, targets, sysroot] = await Promise.all([
    ask('rustc', '--version'),
    ask('cargo', '--version'),
    ask('rustup', 'target', 'list', '--installed'),
    ask('rustc', '--print', 'sysroot'),
  ]);
  const hadTarget = targets.rc === 0 && targets.stdout.split(/\r?\n/).includes(RUST_TARGET);
  // The order of the conditions matters: rustup is asked to add the target only when rustc
  // answers, the target is missing and installing is allowed.
  const installed_now = rustc.rc === 0 && !hadTarget && installs && (await addTarget());
  const target_installed = hadTarget || installed_now;
  const rust_lld_available =
    (sysroot.rc === 0 && hasRustLldInSysroot(sysroot.stdout)) || !!whichSync('rust-lld');
  const config = workspaceFile('.cargo/config.toml');
  const manifest = workspaceFile('Cargo.toml');
  // A config that cannot be read counts as empty, which makes this false instead of failing the
  // whole check.
  const cargo_config_ok =
    !!config && (await readFile(inRoot(config), 'utf8').catch(() => '')).includes('rust-lld');

  const canBuild = target_installed && rust_lld_available && cargo_config_ok;
  const build =
    builds && canBuild && config && manifest ? await testBuild(inRoot(manifest), inRoot(config)) : notBuilt();
  // canBuild is asked for again because notBuilt reports compile_verified as true when no failure
  // is on record, even if the linker is missing.
  return {
    ready: rustc.rc === 0 && cargo.rc === 0 && canBuild && build.compile_verified,
    rustc: rustc.stdout,
    cargo: cargo.stdout,
    target: RUST_TARGET,
    target_installed,
    installed_now,
    rust_lld_available,
    cargo_config_path: config ?? null,
    cargo_config_ok,
    ...build,
  };
}

async function addTarget(): Promise<boolean> {
  return (await run_cmd(['rustup', 'target', 'add', RUST_TARGET], { timeout: 60 })).rc === 0;
}

export function hasRustLldInSysroot(sysroot: string): boolean {
  const libraries = join(sysroot, 'lib', 'rustlib');
  return listFolder(libraries).some(({ name }) =>
    ['rust-lld', 'rust-lld.exe'].some((linker) => isFile(join(libraries, name, 'bin', linker))),
  );
}

const inRoot = (path: string) => join(backendState.ROOT, path);

/** The root's own, or else the sample's; from the resources root. */
const workspaceFile = (name: string) =>
  [name, `examples/dual-ui/${name}`].find((path) => isFile(inRoot(path)));

function notBuilt() {
  const build_error = lastFailure('rust');
  return { compile_verified: build_error === undefined, binary_sha256: null, build_error };
}

async function testBuild(manifest: string, config: string) {
  // Cargo searches for its config from the working directory, not from the manifest, so the file
  // is named explicitly.
  const files = ['--manifest-path', manifest, '--config', config];
  const run = await run_cmd(['cargo', 'build', '--release', ...files, '--target', RUST_TARGET], {
    timeout: 60,
  });
  const build_error = run.rc === 0 ? undefined : failureText(run);
  noteBuild('rust', build_error);
  const release = join(dirname(manifest), 'target', RUST_TARGET, 'release');
  // Cargo puts other files beside the program, such as app.d next to app; a name without a dot
  // tells the program apart.
  const program = listFolder(release).find(({ name }) => !name.includes('.') && isFile(join(release, name)));
  return {
    compile_verified: run.rc === 0,
    binary_sha256: program ? await sha256_file(join(release, program.name)) : null,
    build_error,
  };
}
