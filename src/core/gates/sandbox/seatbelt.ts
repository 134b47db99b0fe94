import { safeRealpath } from '../../git/paths';
import { SANDBOX_EXEC } from './isolationMode';
import { type GateStart, type Launch, type LaunchEnd, type StartFailure, sandboxFailure } from './launch';
import { isTooWide, toolFolders } from './toolFolders';

const SYSTEM_FOLDERS = [
  '/System',
  '/usr',
  '/bin',
  '/sbin',
  '/Library/Frameworks',
  '/Library/Developer',
  '/dev',
  '/private/var/db',
  '/private/etc',
  '/etc',
  '/opt/homebrew',
  '/usr/local',
];
const SANDBOX_EXEC_FAILED = 71;

/** The sandbox of macOS. */
export function seatbeltLaunch(start: GateStart): Launch {
  const { executable, argv, cwd, env, allowNetwork, copy } = start;
  const linked = copy.dependencies.filter((dir) => !dir.isCloned).map((dir) => dir.live);
  const readable = [...toolFolders(start, [process.execPath]), ...linked];
  const profile = buildMacOsSeatbeltProfile(copy.snapshotDir, copy.tempDir, allowNetwork, readable);
  return { program: SANDBOX_EXEC, args: ['-p', profile, executable, ...argv], cwd, env, explain };
}

export function buildMacOsSeatbeltProfile(
  snapshotDir: string,
  tempDir: string,
  allowNetwork: boolean,
  toolchainPrefixes: readonly string[],
): string {
  const writable = safeRealpath(tempDir);
  const prefixes = toolchainPrefixes.filter((folder) => folder && !isTooWide(folder));
  const readable = new Set([...SYSTEM_FOLDERS, safeRealpath(snapshotDir), writable, ...prefixes]);
  return [
    '(version 1)',
    '(deny default)',
    '(allow process-exec)',
    '(allow process-fork)',
    '(allow signal (target same-sandbox))',
    '(allow sysctl-read)',
    '(allow mach-lookup)',
    '(allow ipc-posix-shm*)',
    '(allow file-read-metadata)',
    '(deny file-read*)',
    ...[...readable].map((folder) => `(allow file-read* (subpath "${escapeSeatbeltString(folder)}"))`),
    '(allow file-read* (literal "/"))',
    '(deny file-write*)',
    `(allow file-write* (subpath "${escapeSeatbeltString(writable)}"))`,
    '(allow file-write* (literal "/dev/null") (literal "/dev/tty") (literal "/dev/dtracehelper"))',
    '(allow network-inbound (local ip))',
    '(allow network-bind (local ip))',
    ...(allowNetwork
      ? ['(allow network-outbound)']
      : ['(allow network-outbound (local ip))', '(deny network-outbound (remote ip))']),
  ].join('\n');
}

function escapeSeatbeltString(text: string): string {
  return text.replace(/["\\]/g, '\\$&');
}

function explain({ exitCode, output }: LaunchEnd): StartFailure | undefined {
  if (exitCode !== SANDBOX_EXEC_FAILED || !/sandbox-exec:/i.test(output)) return undefined;
  const launchError = /^sandbox-exec: (execvp.*)/m.exec(output)?.[1];
  return launchError ? { launchError } : sandboxFailure(output, 'macos_seatbelt');
}
