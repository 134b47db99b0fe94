/*
 * Lists the names of debug files directly inside a project's `.agents/runtime`, first by their
 * case-sensitive ending, then by whether they are regular files.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

const RUNTIME_DEBUG_EXTENSIONS = ['.log', '.json', '.png'];

/** Logs, records and pictures that debugging left in a project. */
export function listRuntimeDebugFiles(projectPath: string): string[] {
  const folder = join(projectPath, '.agents', 'runtime');
  try {
    return readdirSync(folder).filter((name) => isRuntimeDebugFile(name) && isFile(join(folder, name)));
  } catch {
    // A missing folder counts as an empty one.
    return [];
  }
}

export const isRuntimeDebugFile = (name: string) =>
  RUNTIME_DEBUG_EXTENSIONS.some((extension) => name.endsWith(extension));

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    // A link to nothing, for example.
    return false;
  }
}
