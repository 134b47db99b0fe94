import { readdirSync } from 'node:fs';
import { join, posix } from 'node:path';
import { hasSymlinkSegment } from '../../paths/containment';
import { isDir } from '../../paths/fileTests';

/** The names of the folders in a folder, sorted. Fails when it cannot be read. */
export function foldersIn(folder: string): string[] {
  return readdirSync(folder)
    .filter((name) => isDir(`${folder}/${name}`))
    .sort();
}

/** The folders inside a folder that a relative path with asterisks stands for, sorted. */
export function matchingFolders(folder: string, pattern: string): string[] {
  let paths = [''];
  for (const segment of posix
    .normalize(pattern)
    .split('/')
    .filter((part) => part !== '' && part !== '.')) {
    if (!segment.includes('*')) {
      paths = paths.map((path) => posix.join(path, segment));
      continue;
    }
    const parts = segment.split('*');
    paths = paths.flatMap((path) =>
      namesIn(folder, path)
        .filter((child) => holdsInOrder(child, parts))
        .map((child) => posix.join(path, child)),
    );
  }
  return paths;
}

/** Whether a name begins with the first part, ends with the last one and has the others between, one after the other. */
function holdsInOrder(name: string, [first = '', ...others]: readonly string[]): boolean {
  const last = others.pop() ?? '';
  const end = name.length - last.length;
  if (!name.startsWith(first) || !name.endsWith(last)) return false;
  let at = first.length;
  for (const part of others) {
    const found = name.indexOf(part, at);
    if (found < 0) return false;
    at = found + part.length;
  }
  return at <= end;
}

/** A link could lead to the whole disk. */
function namesIn(root: string, path: string): string[] {
  const folder = join(root, path);
  return isDir(folder) && !hasSymlinkSegment(folder, root) ? foldersIn(folder) : [];
}
