import { extname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { isDir, isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { cargoWorkspaceMembers } from '../buildFiles/cargo';
import { cmakeSubfolders } from '../buildFiles/cmake';
import { MAKEFILES } from '../buildFiles/makefile';
import { textIfReadable } from '../buildFiles/readText';
import { IGNORE_SUBPROJECT_DIRS, MADE_BY_TOOLS } from './ignoredFolders';
import { _iter_project_source_files } from './sourceWalk';

export interface CandidateSubproject {
  absDir: string;
  /** Relative to the project, one or two segments. */
  relCwd: string;
}

const MANIFESTS = [
  'package.json',
  'go.mod',
  'Cargo.toml',
  'CMakeLists.txt',
  'Kbuild',
  'tauri.conf.json',
  'src-tauri/tauri.conf.json',
  'pyproject.toml',
  'requirements.txt',
];
export const PAGE_FILES = ['vite.config.ts', 'vite.config.mjs', 'index.html', 'tsconfig.json'];

/** Whether a folder looks like a program of its own. */
export async function hasSubprojectManifest(folder: string): Promise<boolean> {
  const has = (name: string) => isFile(join(folder, name));
  if (MANIFESTS.some(has) || (has('electron-main.mjs') && PAGE_FILES.some(has))) return true;
  // A makefile that the "configure" script of a folder above has made belongs to the build there.
  if (!MAKEFILES.some(has) || (has('Makefile.in') && !has('configure'))) return false;
  const files = await _iter_project_source_files(folder, 40);
  return files.some((file) => ['.c', '.cpp', '.cc', '.cxx'].includes(extname(file).toLowerCase()));
}

/**
 * The folders one and two levels down that look like programs of their own. What belongs to the build of the folder
 * above is none: `claimed` names such folders of the project itself, by name or by path.
 */
export async function listCandidateSubdirsUpToDepth2(
  root: string,
  claimed: ReadonlySet<string>,
): Promise<CandidateSubproject[]> {
  const candidates: CandidateSubproject[] = [];
  for (const name of subfolders(root)) {
    if (claimed.has(name)) continue;
    // Folders may hold thousands of others, and the service has more to do.
    await setImmediate();
    const folder = join(root, name);
    const isCandidate = await hasSubprojectManifest(folder);
    if (isCandidate) candidates.push({ absDir: folder, relCwd: name });
    const claimedHere = isCandidate ? childrenOfBuild(folder) : new Set();
    for (const child of subfolders(folder)) {
      const relCwd = `${name}/${child}`;
      if (claimedHere.has(child) || claimed.has(relCwd)) continue;
      const absDir = join(folder, child);
      if (await hasSubprojectManifest(absDir)) candidates.push({ absDir, relCwd });
    }
  }
  return candidates;
}

/** The folders, by name or path, that the Cargo workspace or CMake build of a folder takes in. */
export function foldersOfBuild(folder: string): string[] {
  try {
    const cargo = textIfReadable(join(folder, 'Cargo.toml'));
    const members = cargo.includes('[workspace]') ? cargoWorkspaceMembers(folder, cargo) : [];
    return [...members, ...cmakeSubfolders(textIfReadable(join(folder, 'CMakeLists.txt')))];
  } catch {
    return [];
  }
}

function childrenOfBuild(folder: string): Set<string> {
  const claimed = new Set(foldersOfBuild(folder));
  if (isDir(join(folder, 'cmd'))) claimed.add('cmd');
  return claimed;
}

/** The real sub-folders that could be programs, by name. */
function subfolders(folder: string): string[] {
  return listFolder(folder)
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name)
    .filter((name) => !/^(\.|_|build-)/.test(name) && !IGNORE_SUBPROJECT_DIRS.has(name))
    .filter((name) => ![...MADE_BY_TOOLS].some((mark) => isFile(join(folder, name, mark))))
    .sort();
}
