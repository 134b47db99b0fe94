import { lstatSync, readdirSync, statSync } from 'node:fs';
import { readdir, rmdir, unlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { errorText } from '../../../shared/errorText';

export const RUNTIME_FOLDER = '.agents/runtime';
const RUNTIME_DEBUG_EXTENSIONS = ['.log', '.json', '.png'];

/** Logs, records and pictures that debugging left in a project. */
export function listRuntimeDebugFiles(projectPath: string): string[] {
  const folder = ownRuntimeFolder(projectPath);
  try {
    return folder ? debugFilesIn(folder) : [];
  } catch {
    return [];
  }
}

/** Deletes them, and their folder when nothing else is in it. Undefined when there is no such folder. */
export async function deleteRuntimeDebugFiles(
  projectPath: string,
): Promise<{ count: number; error?: string } | undefined> {
  const folder = ownRuntimeFolder(projectPath);
  if (!folder) return undefined;
  let count = 0;
  try {
    for (const name of debugFilesIn(folder)) {
      await unlink(join(folder, name));
      count += 1;
    }
    if ((await readdir(folder)).length === 0) await rmdir(folder);
    return { count };
  } catch (error) {
    return { count, error: errorText(error) };
  }
}

/** A repository can bring a link in the place of either folder; what lies behind it is not the project's. */
function ownRuntimeFolder(projectPath: string): string | undefined {
  const folder = join(projectPath, RUNTIME_FOLDER);
  try {
    return lstatSync(dirname(folder)).isDirectory() && lstatSync(folder).isDirectory() ? folder : undefined;
  } catch {
    return undefined;
  }
}

const debugFilesIn = (folder: string) =>
  readdirSync(folder).filter((name) => isRuntimeDebugFile(name) && isFile(join(folder, name)));

const isRuntimeDebugFile = (name: string) =>
  RUNTIME_DEBUG_EXTENSIONS.some((extension) => name.endsWith(extension));

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
