import { mkdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { backendState } from '../../context';
import { expandHome } from '../../paths/expandHome';
import { makeFolder } from '../../paths/makeFolder';
import { unlessThere } from '../../paths/writeIfMissing';
import { _slugify } from '../../projectModel/projectIds';
import { findByFolder } from '../projectFolders';
import type { StudioState } from '../studioState';

/** Where the projects lie that were created without a folder. What was typed without its beginning lies at home. */
export function newProjectsFolder({ settings }: StudioState): string {
  return resolve(homedir(), expandHome(settings.default_projects_dir || backendState.DEFAULT_PROJECTS_DIR));
}

/** A folder as it was typed: without its beginning it lies beside those projects. */
export function typedFolder(path: string, state: StudioState): string {
  return path && resolve(newProjectsFolder(state), expandHome(path));
}

/**
 * Makes a folder for a project that names none and works in it. A name that has been used before gets a number, so
 * that a second project never takes over the first one's folder.
 */
export async function inNewProjectFolder<T>(
  name: string,
  state: StudioState,
  work: (folder: string) => Promise<T>,
): Promise<T> {
  const parent = newProjectsFolder(state);
  await makeFolder(parent);
  const slug = _slugify(name);
  let folder = join(parent, slug);
  // Of two projects created at once only one makes the folder.
  const make = () => unlessThere(() => mkdir(folder));
  for (let number = 2; findByFolder(state, folder) || !(await make()); number += 1) {
    folder = join(parent, `${slug}-${number}`);
  }
  try {
    return await work(folder);
  } catch (error) {
    // All that it holds was written just now. Left behind, it would cost the next try the project's own name.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
    throw error;
  }
}
