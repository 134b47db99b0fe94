import { accessSync, chmodSync, constants, existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

/**
 * On macOS the terminal library starts programs through a small one of its own, which package managers have
 * been seen to install without the right to run it.
 */
export function ensureSpawnHelperExecutable(helper = findSpawnHelper()): void {
  if (!helper || !existsSync(helper)) return;
  try {
    accessSync(helper, constants.X_OK);
  } catch {
    try {
      chmodSync(helper, 0o755);
    } catch (error) {
      console.error('[PtyManager] Terminals may not start:', error);
    }
  }
}

function findSpawnHelper(): string | undefined {
  if (process.platform !== 'darwin') return undefined;
  const library = `@lydell/node-pty-${process.platform}-${process.arch}/package.json`;
  try {
    return join(dirname(createRequire(import.meta.url).resolve(library)), 'spawn-helper');
  } catch {
    return undefined;
  }
}
