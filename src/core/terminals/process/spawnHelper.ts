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
  const system = `${process.platform}-${process.arch}`;
  try {
    const entry = createRequire(import.meta.url).resolve(`@lydell/node-pty-${system}`);
    return join(dirname(entry), '..', 'prebuilds', system, 'spawn-helper');
  } catch {
    return undefined;
  }
}
