import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { inThread } from './inThread';
import { COPY_PREFIX, copiesFolders, isLeft } from './thread/copyOwner';

/**
 * Removes the copies of instances on this data folder that were killed. To be called before this process makes its
 * first: what bears its id is of an earlier process.
 */
export async function removeLeftCopies(dataFolder: string): Promise<void> {
  for (const folder of copiesFolders()) {
    const names = await readdir(folder).catch(() => []);
    for (const name of names.filter((entry) => entry.startsWith(COPY_PREFIX))) {
      const copy = join(folder, name);
      if (await isLeft(copy, dataFolder)) await inThread('removeTree', copy);
    }
  }
}
