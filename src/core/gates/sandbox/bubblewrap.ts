import { existsSync } from 'node:fs';
import { chmod, lstat, mkdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isInsideOrEqual } from '../../../shared/git/worktreePaths';
import { safeRealpath } from '../../git/paths';
import { type GateStart, type Launch, type LaunchEnd, type StartFailure, sandboxFailure } from './launch';
import { isTooWide, toolFolders } from './toolFolders';

const SYSTEM_FOLDERS = ['/usr', '/bin', '/etc', '/lib', '/lib64'];
const VITE_SCRATCH = '.vite-temp';

const readOnly = (source: string, place = source) => ['--ro-bind', source, place];

/** The sandbox of Linux. Nothing of the host is in it but what is bound here; a later bind covers an earlier one. */
export async function bubblewrapLaunch(start: GateStart): Promise<Launch> {
  const { executable, argv, cwd, env, allowNetwork, copy } = start;
  // The name servers' file is often a link into /run.
  const nameServers = allowNetwork ? [safeRealpath('/etc/resolv.conf')] : [];
  const hostPaths = [...SYSTEM_FOLDERS, ...toolFolders(start), ...nameServers].filter((path) =>
    existsSync(path),
  );
  const args = [
    ['--unshare-pid', '--die-with-parent', '--json-status-fd', '3'],
    // Started by root, a gate could otherwise mount anew for writing, or name a program for the kernel to run.
    ['--cap-drop', 'ALL'],
    outermost(hostPaths).flatMap((path) => readOnly(path)),
    ['--proc', '/proc', ...readOnly('/proc/sys'), '--dev', '/dev'],
    readOnly(copy.snapshotDir),
    dependencyBinds(copy),
    await viteScratch(copy),
    ['--bind', copy.tempDir, copy.tempDir],
    await packageCacheBinds(copy.tempDir),
    ['--chdir', cwd],
    allowNetwork ? [] : ['--unshare-net'],
    ['--', executable, ...argv],
  ].flat();
  const program = whichSync('bwrap', env.PATH) ?? 'bwrap';
  return { program, args, cwd: copy.snapshotDir, env, hasStatusPipe: true, explain };
}

function outermost(paths: string[]): string[] {
  const distinct = [...new Set(paths)];
  return distinct.filter((path) => !distinct.some((other) => other !== path && isInsideOrEqual(path, other)));
}

/** Each also stands at its live path, which the scripts in `.venv/bin` name. */
function dependencyBinds({ snapshotDir, dependencies }: GateStart['copy']): string[] {
  return dependencies
    .filter(({ live }) => !isTooWide(live))
    .flatMap(({ path, live, isCloned }) => {
      const inCopy = join(snapshotDir, path);
      return isCloned ? readOnly(inCopy, live) : [...readOnly(live, inCopy), ...readOnly(live)];
    });
}

/**
 * Vite, and so Vitest, cannot read its settings without writing into this folder of the nearest packages. The gate gets
 * one in memory, for which an empty one must stand there, as it does after Vite's first run.
 */
async function viteScratch({ snapshotDir, dependencies }: GateStart['copy']): Promise<string[]> {
  const packages = dependencies
    .filter(({ path, live }) => basename(path) === 'node_modules' && !isTooWide(live))
    .map(({ path, live, isCloned }) => {
      const inCopy = join(snapshotDir, path);
      return { source: isCloned ? inCopy : live, inCopy };
    });
  const hasVite = ({ source }: { source: string }) =>
    ['vite', 'vitest'].some((name) => existsSync(join(source, name)));
  if (!packages.some(hasVite)) return [];
  const binds = packages.map(async ({ source, inCopy }) => {
    await mkdir(join(source, VITE_SCRATCH)).catch(() => {});
    const facts = await lstat(join(source, VITE_SCRATCH)).catch(() => undefined);
    return facts?.isDirectory() ? ['--tmpfs', join(inCopy, VITE_SCRATCH)] : [];
  });
  return (await Promise.all(binds)).flat();
}

/** Downloaded packages, where the tools look for them in the moved home. */
async function packageCacheBinds(tempDir: string): Promise<string[]> {
  const cargo = process.env.CARGO_HOME || join(homedir(), '.cargo');
  const caches = {
    '.cargo/registry': join(cargo, 'registry'),
    '.cargo/git': join(cargo, 'git'),
    'go/pkg/mod': process.env.GOMODCACHE || join(homedir(), 'go/pkg/mod'),
  };
  await chmod(tempDir, 0o700);
  const binds: string[] = [];
  for (const [place, source] of Object.entries(caches)) {
    if (existsSync(source)) binds.push(...readOnly(source, await makeMountPoint(tempDir, place)));
  }
  return binds;
}

/** An earlier gate may have left a link on the way, for bubblewrap to follow or to stumble over. */
async function makeMountPoint(tempDir: string, place: string): Promise<string> {
  let folder = tempDir;
  for (const name of place.split('/')) {
    folder = join(folder, name);
    const facts = await lstat(folder).catch(() => undefined);
    if (!facts?.isDirectory()) await rm(folder, { force: true });
    await mkdir(folder, { recursive: true });
    await chmod(folder, 0o700);
  }
  return folder;
}

/**
 * A gate can print what it likes, so its output alone proves nothing. It cannot keep bubblewrap from reporting its
 * exit code, unless by a signal to the whole group.
 */
function explain({ exitCode, output, status }: LaunchEnd): StartFailure | undefined {
  if (exitCode === 0 || exitCode === null || status.includes('"exit-code"')) return undefined;
  const launchError = /^bwrap: ((?:execvp|Can't chdir).*)/m.exec(output)?.[1];
  return launchError ? { launchError } : sandboxFailure(output, 'linux_bwrap');
}
