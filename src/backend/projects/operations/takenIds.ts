import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { LOCAL_DESKTOP } from '../../projectModel/manifest/installPaths';
import { declaredTargets } from '../../projectModel/manifest/readManifest';
import { projectFolder } from '../projectFolders';
import type { StudioState } from '../studioState';

/** The ids under which other projects have programs for the board. Those that the folder itself has stay its own. */
export function takenIds({ projects }: StudioState, folder = ''): string[] {
  const folders = projects.map(projectFolder).filter((path) => path !== undefined && path !== folder);
  const own = new Set(boardIds(folder));
  return folders.flatMap((path) => boardIds(path)).filter((id) => !own.has(id));
}

function boardIds(folder = ''): string[] {
  const targets = folder ? declaredTargets(folder).filter(isJsonObject) : [];
  return targets.filter((target) => target.target_bin_path !== LOCAL_DESKTOP).map(({ id }) => trimmed(id));
}
