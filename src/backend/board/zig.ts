import { mkdir, rm, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { backendState } from '../context';
import { safeExtractArchive } from '../paths/archive';
import { sha256File } from '../paths/digest';
import { isFile } from '../paths/fileTests';
import { runCommand } from '../process/runCommand';
import { which } from '../process/which';

const RELEASE = 'zig-macos-aarch64-0.13.0';
const ARCHIVE_URL = `https://ziglang.org/download/0.13.0/${RELEASE}.tar.xz`;
const ARCHIVE_SHA256 = '46fae219656545dfaf4dce12fb4e8685cec5b51d721beee9389ab4194d43394c';

/** The Zig compiler: the backend's own copy, or the one on PATH, or on request a new copy. */
export async function resolve_zig_binary(installMissing = false): Promise<string | undefined> {
  const own = join(backendState.DATA_DIR, 'toolchains', 'zig', 'zig');
  if (isFile(own)) return own;
  return which('zig') ?? (installMissing && (await installZig()) && isFile(own) ? own : undefined);
}

/** The one release that is fetched runs on Macs with Apple's processors; elsewhere Zig has to be installed by hand. */
async function installZig(): Promise<boolean> {
  if (process.platform !== 'darwin' || process.arch !== 'arm64') return false;
  const toolchains = join(backendState.DATA_DIR, 'toolchains');
  const archive = join(toolchains, `${RELEASE}.tar.xz`);
  await mkdir(toolchains, { recursive: true });
  const download = await runCommand(['curl', '-L', '--fail', '-sS', ARCHIVE_URL, '-o', archive], {
    timeout: 120,
  });
  if (download.rc !== 0 || (await sha256File(archive).catch(() => '')) !== ARCHIVE_SHA256) return false;
  const extraction = await safeExtractArchive(archive, toolchains, { expectedTopDir: RELEASE });
  if (!extraction.ok) return false;
  const link = join(toolchains, 'zig');
  await rm(link, { recursive: true, force: true });
  await symlink(RELEASE, link);
  return true;
}
