import { existsSync } from 'node:fs';
import { mkdir, rm, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { runCommand } from '../../node/process/runCommand';
import { backendState } from '../context';
import { loaderOf } from '../process/fileFormat';
import { normalizeStackId } from '../projectModel/rules/stacks';

/**
 * The environment in which a program in C or C++ prints each line at once. Without a terminal it would keep some
 * kilobytes back, and lose them when it crashes.
 */
export async function printingLines(
  env: NodeJS.ProcessEnv,
  lang: string,
  program?: string,
): Promise<NodeJS.ProcessEnv> {
  if (!['c', 'cpp'].includes(normalizeStackId(lang))) return env;
  // Up to macOS 14, the system's C library knows only the second.
  const asked = { _STDBUF_O: 'L', STDBUF1: 'L', ...env };
  if (process.platform !== 'linux' || (program && (await isForOtherLibrary(program)))) return asked;
  listener ??= findListener().catch(() => undefined);
  const library = await listener;
  return library ? { ...asked, LD_PRELOAD: [env.LD_PRELOAD, library].filter(Boolean).join(':') } : asked;
}

/** What has programs on Linux heed that variable. It is part of coreutils. */
let listener: Promise<string | undefined> | undefined;

async function findListener(): Promise<string | undefined> {
  const { LD_PRELOAD, ...env } = process.env;
  const { stdout } = await runCommand(['stdbuf', '-oL', 'printenv', 'LD_PRELOAD'], { env });
  // A newer `stdbuf` may have unpacked its own only for that moment.
  const library = [stdout, '/usr/libexec/coreutils/libstdbuf.so'].find((path) => existsSync(path));
  // The address sanitizer ends a program before which anything is loaded that is not named like its own library.
  const link = join(backendState.DATA_DIR, 'libasan.so.stdbuf');
  // Either would part the names in the variable.
  if (!library || /[\s:]/.test(link)) return undefined;
  if (!existsSync(link)) {
    await mkdir(backendState.DATA_DIR, { recursive: true });
    await rm(link, { force: true });
    // Another backend may have been faster.
    await symlink(library, link).catch(() => {});
  }
  return existsSync(link) ? link : undefined;
}

/** One for 32 bits, or for another C library than the system's: it would complain, or not start at all. */
async function isForOtherLibrary(program: string): Promise<boolean> {
  const loader = await loaderOf(program).catch(() => undefined);
  return loader !== undefined && loader !== (await loaderOf(process.execPath));
}
