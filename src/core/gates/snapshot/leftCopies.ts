import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { inThread } from './inThread';
import { COPY_PREFIX, copiesFolder, isLeft } from './thread/copyOwner';

/**
 * Removes the copies of instances on this data folder that were killed. To be called before this process makes its
 * first: what bears its id is of an earlier process.
 */
export async function removeLeftCopies(dataFolder: string): Promise<void> {
  const folder = copiesFolder();
  const copies = readdirSync(folder).filter((name) => name.startsWith(COPY_PREFIX));
  for (const name of copies) {
    const copy = join(folder, name);
    if (await isLeft(copy, dataFolder)) await inThread('removeTree', copy);
  }
}
