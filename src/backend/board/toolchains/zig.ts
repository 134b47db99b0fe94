import { mkdir, readlink, rm, symlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { sha256_file } from '../../../node/digest';
import { runCommand } from '../../../node/process/runCommand';
import { whichSync } from '../../../node/process/which';
import { word } from '../../../shared/jsonValues';
import { safeExtractArchive } from '../../paths/archive';
import { isFile } from '../../paths/fileTests';
import { parseJson, recordIn } from '../jsonMembers';
import { localZigBinPath } from '../link/boardPaths';

export const ZIG_VERSION = '0.13.0';
const DOWNLOADS = 'https://ziglang.org/download';
/** Here the Zig project publishes its releases with their digests. */
const ZIG_INDEX_URL = `${DOWNLOADS}/index.json`;

/** Zig's names for systems and processors, where they are not Node's. */
const ZIG_NAMES: Record<string, string> = {
  darwin: 'macos',
  win32: 'windows',
  arm64: 'aarch64',
  x64: 'x86_64',
  ia32: 'x86',
  arm: 'armv7a',
  ppc64: 'powerpc64le',
};
const [SYSTEM, PROCESSOR] = [process.platform, process.arch].map((name) => ZIG_NAMES[name] ?? name);
const IS_WINDOWS = process.platform === 'win32';
const RELEASE = `zig-${SYSTEM}-${PROCESSOR}-${ZIG_VERSION}`;
const ARCHIVE = `${RELEASE}.${IS_WINDOWS ? 'zip' : 'tar.xz'}`;
export const ZIG_ARCHIVE_URL = `${DOWNLOADS}/${ZIG_VERSION}/${ARCHIVE}`;

/** The Zig compiler: the backend's own copy, or the one on PATH, or on request a new copy. */
export async function resolve_zig_binary(install_missing = false): Promise<string | undefined> {
  const found = (await ownZig()) ?? whichSync('zig');
  if (found || !install_missing) return found;
  installation ??= installZig().finally(() => {
    installation = undefined;
  });
  return (await installation) ? ownZig() : undefined;
}

/** One that was made for another system, as in a data folder that has moved, counts as missing. */
async function ownZig(): Promise<string | undefined> {
  const path = `${localZigBinPath()}${IS_WINDOWS ? '.exe' : ''}`;
  const release = basename(await readlink(dirname(path)).catch(() => ''));
  const isForeign = /^zig-\w+-\w+-/.test(release) && !release.startsWith(`zig-${SYSTEM}-${PROCESSOR}-`);
  return isFile(path) && !isForeign ? path : undefined;
}

/** Builds that need the compiler at the same time wait for one download. */
let installation: Promise<boolean> | undefined;

async function installZig(): Promise<boolean> {
  const expected = await publishedDigest();
  if (!expected) return false;
  const link = dirname(localZigBinPath());
  const toolchains = dirname(link);
  const archive = join(toolchains, ARCHIVE);
  await mkdir(toolchains, { recursive: true });
  const download = await fetchFile(ZIG_ARCHIVE_URL, '-o', archive);
  if (download.rc !== 0 || (await sha256_file(archive).catch(() => '')) !== expected) return false;
  const extraction = await safeExtractArchive(archive, toolchains, { expectedTopDir: RELEASE });
  if (!extraction.ok) return false;
  await rm(link, { recursive: true, force: true });
  // On Windows only a junction can be made without special rights; elsewhere the kind is not read.
  await symlink(RELEASE, link, 'junction');
  return true;
}

/** What is not published with a digest is not installed. */
async function publishedDigest(): Promise<string | undefined> {
  const { rc, stdout } = await fetchFile(ZIG_INDEX_URL);
  if (rc !== 0) return undefined;
  const systems = recordIn(recordIn(parseJson(stdout).value)[ZIG_VERSION]);
  return word(recordIn(systems[`${PROCESSOR}-${SYSTEM}`]).shasum);
}

function fetchFile(url: string, ...options: string[]) {
  const command = ['curl', '--proto', '=https', '-L', '--fail', '-sS', url, ...options];
  return runCommand(command, { timeout: 120 });
}
