import type { Stats } from 'node:fs';
import { statOf } from './fileTests';

/**
 * Remembers what was worked out from a file for as long as the file stays the same, judged by its size and its time
 * of change.
 */
export function rememberPerFile<T>(workOut: (path: string) => T): (path: string) => T | undefined {
  const known = new Map<string, { file: Stats; value: T }>();
  return (path) => {
    const file = statOf(path);
    if (!file?.isFile()) {
      known.delete(path);
      return undefined;
    }
    const last = known.get(path);
    if (last && isUnchanged(last.file, file)) return last.value;
    const value = workOut(path);
    known.set(path, { file, value });
    return value;
  };
}

function isUnchanged(before: Stats, now: Stats): boolean {
  return before.mtimeMs === now.mtimeMs && before.size === now.size && before.ino === now.ino;
}
