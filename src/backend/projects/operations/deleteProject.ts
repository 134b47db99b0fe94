import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join, resolve } from 'node:path';
import { isInUse, removePatiently } from '../../../node/patiently';
import { trimmed } from '../../../shared/jsonValues';
import { uiText } from '../../../shared/language/authoredText';
import { FOLDER_IN_USE, type StudioProject } from '../../../shared/projects/records';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import type { HostPrograms } from '../../host/hostPrograms';
import { isInside, resolveRealAncestorPath } from '../../paths/containment';
import { expandHome } from '../../paths/expandHome';
import { isDir, isSymlink } from '../../paths/fileTests';
import { _is_kest_repo_root } from '../../projectModel/discovery/ownSourceTree';
import { refuse } from '../../refusal';
import { findProject } from '../projectFolders';
import type { ProjectServices } from '../projectServices';
import { changeStudioState, load_studio_state } from '../projectStore';
import type { StudioState } from '../studioState';
import { newProjectsFolder } from './newProjectFolder';
import { isSystemFolder } from './systemFolders';

export interface DeleteServices extends ProjectServices {
  host: Pick<HostPrograms, 'endProject'>;
}

/** Takes a project off the list and, only when that is asked for in so many words, removes its folder. */
export async function delete_studio_project(body: JsonObject, services: DeleteServices) {
  const id = trimmed(body.id);
  const state = await load_studio_state();
  const project = findProject(state, id);
  const filesDeleted = body.delete_files === true && (await deleteFolder(project, state, services));
  await changeStudioState((fresh) => {
    fresh.projects = fresh.projects.filter((other) => other.id !== id);
  });
  // Nobody could end it from the list any more. No build starts another one for a project that is not on it.
  await services.host.endProject(project.path);
  return {
    ...(await services.payload.get_enriched_projects_payload()),
    deleted_id: id,
    files_deleted: filesDeleted,
  };
}

/** Names what would go with a project's folder, folders first, or refuses as the deletion itself does. */
export async function list_deleted_files(body: JsonObject) {
  const state = await load_studio_state();
  const folder = deletableFolder(findProject(state, trimmed(body.id)), state);
  const entries = isDir(folder) ? await readdir(folder, { withFileTypes: true }) : [];
  const names = entries.map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name));
  const isFile = (name: string) => Number(!name.endsWith('/'));
  return { ok: true, names: names.sort((a, b) => isFile(a) - isFile(b) || a.localeCompare(b)) };
}

/** Answers false when there was no folder any more. */
async function deleteFolder(
  project: StudioProject,
  state: StudioState,
  { folders, host }: DeleteServices,
): Promise<boolean> {
  const folder = deletableFolder(project, state);
  if (!isDir(folder)) return false;
  // The turn of the folder as the record names it, for which a build of the project may wait.
  await folders.take(resolve(expandHome(project.path)), async () => {
    await host.endProject(folder);
    await removePatiently(folder).catch((error: Error) =>
      refuse(error.message, isInUse(error) ? { error_code: FOLDER_IN_USE } : {}),
    );
  });
  return true;
}

function deletableFolder(project: StudioProject, state: StudioState): string {
  const path = expandHome(project.path);
  if (!isAbsolute(path) || isSymlink(path))
    refuse(uiText('Remove this entry from the Hub without deleting its folder.'));
  const folder = resolveRealAncestorPath(path);
  if (project.builtin || isProtected(folder) || _is_kest_repo_root(folder)) {
    refuse(
      uiText(
        "Cannot delete built-in repository folders from disk. Uncheck 'Delete files from disk' to remove from the list only.",
      ),
    );
  }
  if (holdsMore(folder, project, state))
    refuse(uiText('Remove this entry from the Hub without deleting its folder.'));
  return folder;
}

const SOURCE_FOLDERS = ['src', 'docs', 'scripts', 'tools', 'examples'];
const SAMPLES = ['dual-ui', 'egui-desktop', 'slint-wasm'].map((name) => join('examples', name));

function isProtected(folder: string): boolean {
  const { ROOT } = backendState;
  const places = [...SOURCE_FOLDERS, ...SAMPLES].map((name) => join(ROOT, name));
  const isPlace = [homedir(), ...places].some((place) => resolveRealAncestorPath(place) === folder);
  return isPlace || isSystemFolder(folder) || isInside(folder, resolveRealAncestorPath(ROOT));
}

/** Whether a folder holds things that are not this project's: a home folder, the backend's data, other projects. */
function holdsMore(folder: string, project: StudioProject, state: StudioState): boolean {
  const others = state.projects.filter((other) => other !== project).map(({ path }) => path);
  const { DATA_DIR, DEFAULT_PROJECTS_DIR } = backendState;
  return [homedir(), DATA_DIR, DEFAULT_PROJECTS_DIR, newProjectsFolder(state), ...others]
    .filter((place) => place !== '')
    .some((place) => isInside(folder, resolveRealAncestorPath(expandHome(place))));
}
