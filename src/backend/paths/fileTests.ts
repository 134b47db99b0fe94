import { lstatSync, type Stats, statSync } from 'node:fs';

/** Whether a path names a regular file, directly or through a link. Never fails. */
export function isFile(path: string): boolean {
  return statOf(path)?.isFile() ?? false;
}

/** Whether a path names a folder, directly or through a link. Never fails. */
export function isDir(path: string): boolean {
  return statOf(path)?.isDirectory() ?? false;
}

/** Whether a path is itself a symbolic link. Never fails. */
export function isSymlink(path: string): boolean {
  try {
    return lstatSync(path).isSymbolicLink();
  } catch {
    return false;
  }
}

/** What the system says about the file or folder that a path names; nothing when there is none. Never fails. */
export function statOf(path: string): Stats | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}
