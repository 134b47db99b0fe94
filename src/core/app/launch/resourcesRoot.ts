import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

export const BACKEND_PROGRAM = join('dist', 'backend', 'setup_project.js');
const BACKEND_SOURCE = join('src', 'backend', 'cli.ts');

/** The folder that holds the icons and the backend program. `programFolder` is where the core's own file lies. */
export function resolveRepoRoot(
  programFolder: string,
  isPackaged: boolean,
  workingFolder = process.cwd(),
): string {
  const root = resolve(programFolder, '..', '..');
  if (isPackaged) return root;
  const candidates = [root, resolve(root, '..'), workingFolder];
  const holdsBackend = (folder: string) =>
    [BACKEND_PROGRAM, BACKEND_SOURCE].some((file) => existsSync(join(folder, file)));
  return candidates.find(holdsBackend) ?? workingFolder;
}

export function resolveDefaultWorkspaceDir(repoRoot: string, isPackaged: boolean): string {
  return isPackaged ? homedir() : repoRoot;
}
