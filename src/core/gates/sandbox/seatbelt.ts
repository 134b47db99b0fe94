import { rm, symlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { safeRealpath } from '../../git/paths';
import { SANDBOX_EXEC } from './isolationMode';
import { type GateStart, type Launch, type LaunchEnd, type StartFailure, sandboxFailure } from './launch';
import { MAVEN_OPTS, makeFolderInHome, mavenFolders, packageCaches } from './packageCaches';
import { isTooWide, toolFolders } from './toolFolders';

const SYSTEM_FOLDERS = [
  '/System',
  '/usr',
  '/bin',
  '/sbin',
  '/Library/Frameworks',
  '/Library/Developer',
  '/Library/Java',
  '/dev',
  '/private/var/db',
  '/private/etc',
  '/etc',
  '/opt/homebrew',
  '/usr/local',
];
const SANDBOX_EXEC_FAILED = 71;
/** Otherwise Java writes this computer's address as one of IPv6, in a way that is not "localhost" to the sandbox. */
const JAVA_TOOL_OPTIONS = '-Djava.net.preferIPv4Stack=true';
/** Its browser would start a sandbox of its own, as Swift would, and macOS allows none within another. */
const PUPPETEER_DANGEROUS_NO_SANDBOX = 'true';

/** The sandbox of macOS. */
export async function seatbeltLaunch(start: GateStart): Promise<Launch> {
  const { executable, argv, cwd, env, allowNetwork, copy } = start;
  const linked = copy.dependencies.filter((dir) => !dir.isCloned).map((dir) => dir.live);
  const readable = [
    ...toolFolders(start, [process.execPath]),
    ...linked,
    ...selectedDeveloperFolders(),
    ...(await linkPackageCaches(copy.tempDir)),
    ...mavenFolders(),
  ];
  const own = [safeRealpath(copy.snapshotDir)];
  const profile = buildMacOsSeatbeltProfile(copy.snapshotDir, copy.tempDir, allowNetwork, readable, own);
  return {
    program: SANDBOX_EXEC,
    args: ['-p', profile, executable, ...withoutOwnSandbox(executable, argv)],
    cwd,
    env: {
      ...env,
      MAVEN_OPTS,
      JAVA_TOOL_OPTIONS,
      PUPPETEER_DANGEROUS_NO_SANDBOX,
      ...moduleCaches(copy.tempDir),
    },
    explain,
  };
}

/** Swift would start a sandbox of its own, and macOS allows none within another. */
function withoutOwnSandbox(executable: string, argv: readonly string[]): readonly string[] {
  const [command = '', ...rest] = argv;
  const startsOne = basename(executable) === 'swift' && ['build', 'run', 'test'].includes(command);
  return startsOne ? [command, '--disable-sandbox', ...rest] : argv;
}

/** Compilers would write theirs into a folder of the user's. */
function moduleCaches(tempDir: string): NodeJS.ProcessEnv {
  const folder = join(tempDir, 'module-cache');
  return { CLANG_MODULE_CACHE_PATH: folder, SWIFTPM_MODULECACHE_OVERRIDE: folder };
}

/** Apple's `git`, `make`, `cc` and `python3` only load what the selected developer folder holds. */
function selectedDeveloperFolders(): string[] {
  const selected = safeRealpath('/var/db/xcode_select_link');
  return ['/private/var/select', /^.*?\.app(?=\/|$)/.exec(selected)?.[0] ?? selected];
}

/** Answers where the links in the gate's home lead. */
async function linkPackageCaches(tempDir: string): Promise<string[]> {
  const caches = packageCaches();
  for (const { place, source } of caches) {
    const link = join(await makeFolderInHome(tempDir, dirname(place)), basename(place));
    await rm(link, { recursive: true, force: true });
    await symlink(source, link);
  }
  return caches.map(({ source }) => safeRealpath(source));
}

export function buildMacOsSeatbeltProfile(
  snapshotDir: string,
  tempDir: string,
  allowNetwork: boolean,
  toolchainPrefixes: readonly string[],
  alsoWritable: readonly string[] = [],
): string {
  const copy = safeRealpath(snapshotDir);
  const writable = safeRealpath(tempDir);
  const prefixes = toolchainPrefixes.filter((folder) => folder && !isTooWide(folder));
  const readable = new Set([...SYSTEM_FOLDERS, copy, writable, ...prefixes]);
  const above = new Set([copy, writable].flatMap(foldersAbove));
  const own = [writable, ...alsoWritable].map((folder) => `(subpath "${escapeSeatbeltString(folder)}")`);
  return [
    '(version 1)',
    '(deny default)',
    '(allow process-exec)',
    '(allow process-fork)',
    '(allow signal (target same-sandbox))',
    '(allow sysctl-read)',
    '(allow mach-lookup)',
    // Without these two no browser of Chromium's kind starts.
    '(allow mach-register)',
    '(allow iokit-open (iokit-user-client-class "RootDomainUserClient"))',
    '(allow ipc-posix-shm*)',
    '(allow ipc-posix-sem)',
    '(allow file-read-metadata)',
    '(deny file-read*)',
    // To find its own place, a program asks about each folder on the way, and lists its names.
    '(allow file-read-metadata (subpath "/"))',
    ...[...above].map((folder) => `(allow file-read-data (literal "${escapeSeatbeltString(folder)}"))`),
    ...[...readable].map((folder) => `(allow file-read* (subpath "${escapeSeatbeltString(folder)}"))`),
    '(allow file-read* (literal "/"))',
    '(deny file-write*)',
    ...own.map((folder) => `(allow file-write* ${folder})`),
    '(allow file-write* (literal "/dev/null") (literal "/dev/tty") (literal "/dev/dtracehelper"))',
    '(allow file-write* (literal "/dev/stdout") (literal "/dev/stderr") (subpath "/dev/fd"))',
    '(allow network-inbound (local ip))',
    '(allow network-bind (local ip))',
    ...(allowNetwork
      ? ['(allow network-outbound)']
      : [
          '(allow network-outbound (local ip))',
          '(deny network-outbound (remote ip))',
          // Of two rules the later one counts. The language knows no other name or address of this computer.
          '(allow network-outbound (remote ip "localhost:*"))',
          // Those of other programs, such as ssh-agent and Docker.
          '(deny network-outbound (remote unix-socket (subpath "/")))',
        ]),
    '(allow system-socket (socket-domain AF_UNIX))',
    ...own.flatMap((folder) => [
      `(allow network-bind (local unix-socket ${folder}))`,
      `(allow network-outbound (remote unix-socket ${folder}))`,
    ]),
  ].join('\n');
}

function foldersAbove(folder: string): string[] {
  const parent = dirname(folder);
  return parent === folder ? [] : [...foldersAbove(parent), parent];
}

function escapeSeatbeltString(text: string): string {
  return text.replace(/["\\]/g, '\\$&');
}

function explain({ exitCode, output }: LaunchEnd): StartFailure | undefined {
  if (exitCode !== SANDBOX_EXEC_FAILED || !/sandbox-exec:/i.test(output)) return undefined;
  const launchError = /^sandbox-exec: (execvp.*)/m.exec(output)?.[1];
  return launchError ? { launchError } : sandboxFailure(output, 'macos_seatbelt');
}
