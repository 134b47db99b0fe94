import { realpathSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isAbsolute, relative, resolve, sep } from 'node:path';

/** The path with all links resolved, or made absolute when nothing lies there. */
export function safeRealpath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}

export function isPathInsideOrEqual(child: string, parent: string): boolean {
  const way = relative(safeRealpath(parent), safeRealpath(child));
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

export async function isDirectory(path: string): Promise<boolean> {
  return stat(path).then(
    (facts) => facts.isDirectory(),
    () => false,
  );
}

export async function mtimeMs(path: string): Promise<number | null> {
  return stat(path).then(
    (facts) => facts.mtimeMs,
    () => null,
  );
}
