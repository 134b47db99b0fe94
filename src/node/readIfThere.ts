import { readFileSync } from 'node:fs';

/** The text of a file; undefined when there is none. Any other failure is thrown: the file must not pass for empty. */
export function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** Whether an operation failed because there is no such file, folder or program. */
export function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}
