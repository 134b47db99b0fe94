import { realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { expandHome } from './expandHome';

/** The path by which two folders are compared: without links, also when its last part is not there yet. */
export function resolveRealPath(path: string): string {
  const absolute = resolve(expandHome(path));
  const real = existingRealPath(absolute);
  if (real) return real;
  const parent = existingRealPath(dirname(absolute));
  return parent ? join(parent, basename(absolute)) : absolute;
}

function existingRealPath(path: string): string | undefined {
  try {
    return realpathSync.native(path);
  } catch {
    return undefined;
  }
}
