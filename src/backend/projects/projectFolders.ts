import { resolve } from 'node:path';
import { uiText } from '../../shared/language/authoredText';
import type { StudioProject } from '../../shared/projects/records';
import type { Turns } from '../../shared/turns';
import { expandHome } from '../paths/expandHome';
import { isDir } from '../paths/fileTests';
import { refuse } from '../refusal';
import type { StudioState } from './studioState';

/** The absolute folder of a record; nothing when the record names none. */
export function projectFolder({ path }: Pick<StudioProject, 'path'>): string | undefined {
  return path ? resolve(expandHome(path)) : undefined;
}

/**
 * Works in the folder of a record, in the folder's turn. It must be there, also when the turn comes: a moved project, an
 * unmounted drive or one that was deleted meanwhile is not to be made anew.
 */
export async function inProjectFolder<T>(
  project: ProjectPlace,
  folders: Turns,
  work: (folder: string) => Promise<T>,
): Promise<T> {
  return folders.take(presentFolder(project), () => work(presentFolder(project)));
}

type ProjectPlace = Pick<StudioProject, 'id' | 'path'>;

export function presentFolder(project: ProjectPlace): string {
  const folder = projectFolder(project);
  return folder && isDir(folder) ? folder : refuse(`Project directory not found for '${project.id}'.`);
}

export function findProject({ projects }: StudioState, id: string): StudioProject {
  return (
    projects.find((project) => project.id === id) ?? refuse(uiText("Project '{p0}' not found.", { p0: id }))
  );
}

export function findByFolder({ projects }: StudioState, folder: string): StudioProject | undefined {
  return projects.find((project) => projectFolder(project) === folder);
}
