import { existsSync } from 'node:fs';
import { join, relative } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isInsideOrEqual } from '../../../shared/git/worktreePaths';
import { safeRealpath } from '../../git/paths';
import { type GateStart, type Launch, type LaunchEnd, type StartFailure, sandboxFailure } from './launch';
import { canLayer, layer } from './layers';
import { MAVEN_OPTS, makeFolderInHome, mavenFolders, packageCaches } from './packageCaches';
import { isTooWide, toolFolders } from './toolFolders';

const SYSTEM_FOLDERS = ['/usr', '/bin', '/etc', '/lib', '/lib64'];

const readOnly = (source: string, place = source) => ['--ro-bind', source, place];
const writable = (source: string, place = source) => ['--bind', source, place];

/** The sandbox of Linux. Nothing of the host is in it but what is bound here; a later bind covers an earlier one. */
export async function bubblewrapLaunch(start: GateStart): Promise<Launch> {
  const { executable, argv, cwd, env, allowNetwork, copy } = start;
  const { root, snapshotDir, tempDir, isLayered } = copy;
  // The name servers' file is often a link into /run.
  const nameServers = allowNetwork ? [safeRealpath('/etc/resolv.conf')] : [];
  const hostPaths = [...SYSTEM_FOLDERS, ...toolFolders(start), ...nameServers].filter((path) =>
    existsSync(path),
  );
  const isOfCopy = (path: string) => isInsideOrEqual(path, snapshotDir);
  const isOfWorktree = (path: string) => !isTooWide(root) && isInsideOrEqual(path, root);
  const isIgnoredByGit = (path: string) => !existsSync(join(snapshotDir, relative(root, path)));
  const place = isLayered && !isTooWide(root) ? root : snapshotDir;
  const args = [
    ['--unshare-pid', '--die-with-parent', '--json-status-fd', '3'],
    // Started by root, a gate could otherwise mount anew for writing, or name a program for the kernel to run.
    ['--cap-drop', 'ALL'],
    readOnlyAll(hostPaths.filter((path) => !isOfWorktree(path) && !isOfCopy(path))),
    ['--proc', '/proc', ...readOnly('/proc/sys'), '--dev', '/dev'],
    isLayered ? layeredCopy(copy, place) : plainCopy(copy),
    readOnlyAll(hostPaths.filter((path) => isOfWorktree(path) && isIgnoredByGit(path))),
    writable(tempDir),
    await packageCacheBinds(tempDir),
    await mavenBinds(),
    ['--chdir', join(place, relative(safeRealpath(snapshotDir), cwd))],
    allowNetwork ? [] : ['--unshare-net'],
    ['--', executable, ...argv],
  ].flat();
  // Not on the gate's own PATH, which begins in the copy.
  const program = whichSync('bwrap') ?? 'bwrap';
  return { program, args, cwd: snapshotDir, env: { ...env, MAVEN_OPTS }, hasStatusPipe: true, explain };
}

/** Only the outermost: the others are in them. */
function readOnlyAll(paths: string[]): string[] {
  const distinct = [...new Set(paths)];
  return distinct
    .filter((path) => !distinct.some((other) => other !== path && isInsideOrEqual(path, other)))
    .flatMap((path) => readOnly(path));
}

/**
 * The copy lies at the worktree's own path, which the scripts in `.venv/bin` and packages installed in place name.
 * What a gate writes there, or among the packages, goes into layers that end with it.
 */
function layeredCopy({ snapshotDir, dependencies }: GateStart['copy'], place: string): string[] {
  const packages = dependencies
    .filter(({ live }) => !isTooWide(live))
    .flatMap(({ path, live, isCloned }) => {
      const inCopy = join(place, path);
      return [
        ...(isCloned ? [] : layer(live, inCopy)),
        ...(live === inCopy ? [] : layer(isCloned ? join(snapshotDir, path) : live, live)),
      ];
    });
  const alsoInCopy = place === snapshotDir ? [] : ['--symlink', place, snapshotDir];
  return [...layer(snapshotDir, place), ...packages, ...alsoInCopy];
}

/** Without layers, a gate has a copy of its own, where links lead to the live packages. */
function plainCopy({ snapshotDir, root, dependencies }: GateStart['copy']): string[] {
  const packages = dependencies
    .filter(({ live }) => !isTooWide(live))
    .flatMap(({ path, live, isCloned }) => {
      if (!isCloned) return readOnly(live);
      return live === join(root, path) ? [] : writable(join(snapshotDir, path), live);
    });
  return [...writable(snapshotDir), ...(isTooWide(root) ? [] : writable(snapshotDir, root)), ...packages];
}

async function packageCacheBinds(tempDir: string): Promise<string[]> {
  const binds: string[] = [];
  for (const { place, source } of packageCaches()) {
    binds.push(...readOnly(source, await makeFolderInHome(tempDir, place)));
  }
  return binds;
}

async function mavenBinds(): Promise<string[]> {
  const folders = mavenFolders();
  const isLayered = folders.length > 0 && (await canLayer(folders));
  return folders.flatMap((folder) => (isLayered ? layer(folder) : readOnly(folder)));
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
