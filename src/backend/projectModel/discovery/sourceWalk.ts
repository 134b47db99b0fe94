import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { IGNORE_SOURCE_DIRS, MADE_BY_TOOLS } from './ignoredFolders';

/**
 * The first source files of a project: those of a folder by name, then those of its sub-folders. Links to folders
 * are not followed, and what cannot be read is passed over.
 */
export async function _iter_project_source_files(folder: string, limit = 250): Promise<string[]> {
  const found: string[] = [];
  if (limit > 0) await walk(folder, await entriesOf(folder), found, limit);
  return found;
}

async function walk(folder: string, entries: Dirent[], found: string[], limit: number): Promise<void> {
  for (const entry of entries) {
    if (entry.name.startsWith('.') || !isFileEntry(folder, entry)) continue;
    found.push(join(folder, entry.name));
    if (found.length >= limit) return;
  }
  for (const entry of entries) {
    if (!entry.isDirectory() || IGNORE_SOURCE_DIRS.has(entry.name) || entry.name.startsWith('.cmake'))
      continue;
    const inner = join(folder, entry.name);
    const innerEntries = await entriesOf(inner);
    if (innerEntries.some(({ name }) => MADE_BY_TOOLS.has(name))) continue;
    await walk(inner, innerEntries, found, limit);
    if (found.length >= limit) return;
  }
}

async function entriesOf(folder: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.sort((a, b) => (a.name < b.name ? -1 : 1));
}

function isFileEntry(folder: string, entry: Dirent): boolean {
  return entry.isFile() || (entry.isSymbolicLink() && isFile(join(folder, entry.name)));
}
