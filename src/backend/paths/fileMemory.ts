import { statSync } from 'node:fs';

/**
 * Remembers what was worked out from a file for as long as the file stays the same, judged by its size and its time
 * of change.
 */
export function rememberPerFile<T>(workOut: (path: string) => T): (path: string) => T | undefined {
  const known = new Map<string, { stamp: string; value: T }>();
  return (path) => {
    const stamp = stampOf(path);
    if (stamp === undefined) {
      known.delete(path);
      return undefined;
    }
    const last = known.get(path);
    if (last?.stamp === stamp) return last.value;
    const value = workOut(path);
    known.set(path, { stamp, value });
    return value;
  };
}

function stampOf(path: string): string | undefined {
  try {
    const file = statSync(path, { throwIfNoEntry: false, bigint: true });
    return file?.isFile() ? `${file.ino}:${file.size}:${file.mtimeNs}` : undefined;
  } catch {
    return undefined;
  }
}
