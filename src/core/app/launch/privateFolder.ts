import { chmodSync, lstatSync, mkdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/**
 * Creates a folder, and the folder above it, below the shared temporary folder, where other users can have
 * put something of the same name. Answers the path, which differs when another user owns the upper folder.
 * Throws when the folder cannot be had for this user alone.
 */
export function createPrivateFolder(path: string): string {
  const parent = dirname(path);
  const ownParent = claim(parent) ? parent : `${parent}-${process.getuid?.()}`;
  const folder = join(ownParent, basename(path));
  for (const needed of [ownParent, folder]) {
    if (!claim(needed)) throw new Error(`${needed} belongs to another user`);
  }
  return folder;
}

/** Creates the folder, or takes it when it is there and this user's. */
function claim(path: string): boolean {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  const found = lstatSync(path);
  if (!found.isDirectory()) throw new Error(`${path} is a symbolic link`);
  if (process.getuid && found.uid !== process.getuid()) return false;
  chmodSync(path, 0o700);
  return true;
}
