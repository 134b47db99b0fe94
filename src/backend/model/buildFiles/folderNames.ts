import { readdirSync } from 'node:fs';
import { posix } from 'node:path';
import { isFolder } from '../../paths/fileTests';

/** The names of the folders in a folder, sorted. Fails when it cannot be read. */
export function foldersIn(folder: string): string[] {
  return readdirSync(folder)
    .filter((name) => isFolder(`${folder}/${name}`))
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
    const parts = segment.split('*').map((part) => part.replace(/[^\w-]/g, '\\$&'));
    const name = new RegExp(`^${parts.join('.*')}$`);
    paths = paths.flatMap((path) =>
      namesIn(`${folder}/${path}`)
        .filter((child) => name.test(child))
        .map((child) => posix.join(path, child)),
    );
  }
  return paths;
}

function namesIn(folder: string): string[] {
  return isFolder(folder) ? foldersIn(folder) : [];
}
