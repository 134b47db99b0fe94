import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isInsideOrEqual } from '../../../shared/git/worktreePaths';
import { safeRealpath } from '../../git/paths';
import { type GateStart, type Launch, type LaunchEnd, type StartFailure, sandboxFailure } from './launch';
import { makeFolderInHome, packageCaches } from './packageCaches';
import { isTooWide, toolFolders } from './toolFolders';
import { makeViteScratch } from './viteScratch';

const SYSTEM_FOLDERS = ['/usr', '/bin', '/etc', '/lib', '/lib64'];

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

/** In memory, over the empty folder that stands there. */
async function viteScratch(copy: GateStart['copy']): Promise<string[]> {
  return (await makeViteScratch(copy)).flatMap((folder) => ['--tmpfs', folder]);
}

async function packageCacheBinds(tempDir: string): Promise<string[]> {
  const binds: string[] = [];
  for (const { place, source } of packageCaches()) {
    binds.push(...readOnly(source, await makeFolderInHome(tempDir, place)));
  }
  return binds;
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
