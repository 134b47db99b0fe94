import { resolve } from 'node:path';
import { uiMessage } from '../../shared/language/authoredText';
import type { StudioProject } from '../../shared/projects/records';
import { expandHome } from '../paths/expandHome';
import { isFolder } from '../paths/fileTests';
import { refuse } from '../refusal';
import type { StudioState } from './studioState';

/** The absolute folder of a record; nothing when the record names none. */
export function projectFolder({ path }: Pick<StudioProject, 'path'>): string | undefined {
  return path ? resolve(expandHome(path)) : undefined;
}

/** The folder of a record, which must be there: a moved project or an unmounted drive is not to be made anew. */
export function presentFolder(project: StudioProject): string {
  const folder = projectFolder(project);
  return folder && isFolder(folder) ? folder : refuse(`Project directory not found for '${project.id}'.`);
}

export function findProject({ projects }: StudioState, id: string): StudioProject {
  return projects.find((project) => project.id === id) ?? refuse(uiMessage('ui.a8aa6d203157', { p0: id }));
}

export function findByFolder({ projects }: StudioState, folder: string): StudioProject | undefined {
  return projects.find((project) => projectFolder(project) === folder);
}
