import { chmod, lstat, readdir, rm, rmdir, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { mapLimited } from '../../../shared/mapLimited';
import { FILES_AT_ONCE } from './fileDigest';

const ignore = () => {};

/** Removes a folder whatever modes a gate has left in it. Follows no link and never fails. */
export async function removeTree(folder: string): Promise<void> {
  const facts = await lstat(folder).catch(ignore);
  if (facts?.isDirectory()) await removeFolder(folder);
  // For what is left: names that are no text, and what Windows holds on to for a moment.
  await rm(folder, { recursive: true, force: true, maxRetries: 2 }).catch(ignore);
}

async function removeFolder(folder: string): Promise<void> {
  await chmod(folder, 0o700).catch(ignore);
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  // A copy's own files go last: they tell a next start whose it was, should this one be killed meanwhile.
  for (const entry of entries) if (entry.isDirectory()) await removeFolder(join(folder, entry.name));
  const files = entries.filter((entry) => !entry.isDirectory());
  await mapLimited(files, FILES_AT_ONCE, ({ name }) => unlink(join(folder, name)).catch(ignore));
  await rmdir(folder).catch(ignore);
}
