import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isDir } from './fileTests';

/**
 * Makes a folder that a user has named, with those above it. Node's own recursive way never comes back from places
 * where nothing can be made although the folder above is there, such as "/proc".
 */
export async function makeFolder(path: string): Promise<void> {
  if (isDir(path)) return;
  if (dirname(path) !== path) await makeFolder(dirname(path));
  await mkdir(path).catch((error) => {
    if (!isDir(path)) throw error;
  });
}
