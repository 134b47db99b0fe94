/*
 * Looks through the folders of a search path, in their order, for a file that bears one of Node's
 * names.
 */
import { statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = process.platform === 'win32' ? ['node.exe', 'node.cmd', 'node'] : ['node'];

export function resolveNodeExecutable(path: string): string | undefined {
  const folders = (path || process.env.PATH || '').split(delimiter).map((folder) => folder.trim());
  return folders
    .filter(Boolean)
    .flatMap((folder) => NAMES.map((name) => join(folder, name)))
    .find(isFile);
}

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    // An entry that is missing or cannot be read makes statSync throw, and the search goes on.
    return false;
  }
}
