import { basename, join } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { type CleanOptions, clean_debug_runtime } from '../../debug/context/cleanContext';
import type { DebugFacts } from '../../debug/context/record';
import { write_debug_context } from '../../debug/context/writeContext';
import { firstText, type ProjectMeta } from '../../debug/runtime/projectFacts';
import { readJsonRecord } from '../../paths/jsonRecords';
import { resolveRealPath } from '../../paths/realPath';
import { _slugify } from '../../projectModel/projectIds';
import type { ProjectModel } from '../../projectModel/projectModel';
import type { Failure } from '../../refusal';

/** A project that is deployed or diagnosed. */
export interface Project extends ProjectMeta {
  /** Its real path. */
  folder: string;
}

export interface Neighbours {
  inspect: ProjectModel['inspect'];
  /** The refusal for a project whose stack nobody has named yet. */
  unknownStack(project: { lang?: string }, manifest?: unknown): Failure | undefined;
  /** Ends the target's program where a build could not replace it. */
  makeRoomForBuild(folder: string, targetId: string, lang: string): Promise<void>;
}

/** How a request names its project, and the folder of that; an id that nobody knows has none. */
export function resolveProjectDirFromBody(body: JsonObject): { named: string; folder?: string } | undefined {
  const id = trimmed(body.project_id) || trimmed(body.id);
  const path = trimmed(body.project_dir) || (id && storedPath(id));
  if (!path) return id ? { named: id } : undefined;
  const folder = resolveRealPath(path);
  return { named: folder, folder };
}

function storedPath(id: string): string | undefined {
  return firstText('path', ...loadStudioProjectsSafe().filter((project) => String(project.id) === id));
}

/** The projects as they are stored; without a list that can be read, the sample that comes with the application. */
export function loadStudioProjectsSafe(): JsonObject[] {
  const projects = readJsonRecord(backendState.STUDIO_STATE_FILE)?.projects;
  return Array.isArray(projects) ? projects.filter(isJsonObject) : [{ ...SAMPLE, path: sampleFolder() }];
}

const SAMPLE = {
  id: 'dual-ui',
  name: 'dual-ui',
  lang: 'rust',
  template: 'dual-ui',
  target_profile: REFERENCE_BOARD_PROFILE,
  project_type: 'arm-embedded-app',
  builtin: true,
};

export const sampleFolder = () => resolveRealPath(join(backendState.ROOT, 'examples', 'dual-ui'));

/** Records a failure for the project's agents. */
export async function noteFailure({ folder, studioEntry }: Project, facts: DebugFacts): Promise<void> {
  await write_debug_context(folder, {
    ...facts,
    project_id: firstText('id', studioEntry) ?? facts.project_id ?? _slugify(basename(folder)),
    project_name: firstText('name', studioEntry) ?? basename(folder),
  }).catch(passOverDiskError);
}

export async function forgetFailure({ folder }: Project, options: CleanOptions): Promise<void> {
  await clean_debug_runtime(folder, options).catch(passOverDiskError);
}

/** A full or read-only disk must not cost the answer. A refused runtime folder is no such error. */
export function passOverDiskError(error: unknown): undefined {
  if (!(error instanceof Error && 'syscall' in error)) throw error;
  console.error(`The project's runtime folder could not be written: ${error.message}`);
  return undefined;
}
