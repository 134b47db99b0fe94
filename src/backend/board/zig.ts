import { mkdir, rm, symlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { runCommand } from '../../node/process/runCommand';
import { whichSync } from '../../node/process/which';
import type { JsonValue } from '../../shared/settings/records';
import { safeExtractArchive } from '../paths/archive';
import { sha256_file } from '../paths/digest';
import { isFile } from '../paths/fileTests';
import { isJsonObject, trimmed } from '../requestValues';
import { localZigBinPath } from './link/boardPaths';

const ZIG_VERSION = '0.13.0';
const RELEASE = `zig-macos-aarch64-${ZIG_VERSION}`;
const DOWNLOADS = 'https://ziglang.org/download';
const ZIG_ARCHIVE_URL = `${DOWNLOADS}/${ZIG_VERSION}/${RELEASE}.tar.xz`;
/** Here the Zig project publishes its releases with their digests. */
const ZIG_INDEX_URL = `${DOWNLOADS}/index.json`;

/** The Zig compiler: the backend's own copy, or the one on PATH, or on request a new copy. */
export async function resolve_zig_binary(install_missing = false): Promise<string | undefined> {
  const own = localZigBinPath();
  if (isFile(own)) return own;
  const found = whichSync('zig');
  if (found || !install_missing) return found;
  installation ??= installZig().finally(() => {
    installation = undefined;
  });
  return (await installation) && isFile(own) ? own : undefined;
}

/** Builds that need the compiler at the same time wait for one download. */
let installation: Promise<boolean> | undefined;

/** The one release that is fetched runs on Macs with Apple's processors; elsewhere Zig has to be installed by hand. */
async function installZig(): Promise<boolean> {
  if (process.platform !== 'darwin' || process.arch !== 'arm64') return false;
  const expected = await publishedDigest();
  if (!expected) return false;
  const link = dirname(localZigBinPath());
  const toolchains = dirname(link);
  const archive = join(toolchains, `${RELEASE}.tar.xz`);
  await mkdir(toolchains, { recursive: true });
  const download = await fetchFile(ZIG_ARCHIVE_URL, '-o', archive);
  if (download.rc !== 0 || (await sha256_file(archive).catch(() => '')) !== expected) return false;
  const extraction = await safeExtractArchive(archive, toolchains, { expectedTopDir: RELEASE });
  if (!extraction.ok) return false;
  await rm(link, { recursive: true, force: true });
  await symlink(RELEASE, link);
  return true;
}

/** What is not published with a digest is not installed. */
async function publishedDigest(): Promise<string | undefined> {
  const { rc, stdout } = await fetchFile(ZIG_INDEX_URL);
  return rc === 0 ? digestIn(stdout) : undefined;
}

function digestIn(index: string): string | undefined {
  try {
    const versions: JsonValue = JSON.parse(index);
    const systems = isJsonObject(versions) ? versions[ZIG_VERSION] : undefined;
    const release = isJsonObject(systems) ? systems['aarch64-macos'] : undefined;
    return isJsonObject(release) ? trimmed(release.shasum) : undefined;
  } catch {
    return undefined;
  }
}

function fetchFile(url: string, ...options: string[]) {
  const command = ['curl', '--proto', '=https', '-L', '--fail', '-sS', url, ...options];
  return runCommand(command, { timeout: 120 });
}
