import { readFileSync } from 'node:fs';
import { diskAnswers } from '../../../node/diskAnswers';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { backendState } from '../../context';
import { expandHome } from '../../paths/expandHome';
import { resolveRealPath } from '../../paths/realPath';

/** The project records, as they are stored: those of a given state, or of the store's file. Never fails. */
export function readStudioProjectsForInspection(state?: unknown): Record<string, unknown>[] {
  const records = projectsOf(state) ?? projectsOf(storedState()) ?? [];
  return records.filter(isPlainObject);
}

/** The record of the project that has a folder, given by its real path. */
export const registeredProject = (folder: string, state?: unknown) =>
  findRecordOf(folder, readStudioProjectsForInspection(state));

/** The same among given records. Mostly the path stands there as it is, and no other project's disk need be asked. */
export async function findRecordOf<T extends { path?: unknown }>(
  folder: string,
  projects: readonly T[],
): Promise<T | undefined> {
  const pathOf = ({ path }: T) => (typeof path === 'string' ? expandHome(path) : '');
  const plain = projects.find((project) => pathOf(project) === folder);
  if (plain) return plain;
  for (const project of projects) {
    const path = pathOf(project);
    if (path !== '' && (await diskAnswers(path)) && resolveRealPath(path) === folder) return project;
  }
  return undefined;
}

function projectsOf(state: unknown): unknown[] | undefined {
  return isPlainObject(state) && Array.isArray(state.projects) ? state.projects : undefined;
}

function storedState(): unknown {
  try {
    return JSON.parse(readFileSync(backendState.STUDIO_STATE_FILE, 'utf8'));
  } catch {
    return undefined;
  }
}
