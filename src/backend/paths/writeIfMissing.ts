import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Writes a file where nothing is yet, not even a link, with the folders above it. Answers whether it did. */
export async function writeIfMissing(path: string, text: string): Promise<boolean> {
  await mkdir(dirname(path), { recursive: true });
  return unlessThere(() => writeFile(path, text, { flag: 'wx' }));
}

/** Makes a file or folder in a way that fails where something is already. Answers false when that was so. */
export async function unlessThere(make: () => Promise<unknown>): Promise<boolean> {
  try {
    await make();
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  }
}
