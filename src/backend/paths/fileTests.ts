import { type Stats, statSync } from 'node:fs';

/** Whether a path names a regular file, directly or through a link. Never fails. */
export function isFile(path: string): boolean {
  return statOf(path)?.isFile() ?? false;
}

/** Whether a path names a folder, directly or through a link. Never fails. */
export function isFolder(path: string): boolean {
  return statOf(path)?.isDirectory() ?? false;
}

/** What the system says about the file or folder that a path names; nothing when there is none. Never fails. */
export function statOf(path: string): Stats | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}
