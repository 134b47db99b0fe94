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
export async function registeredProject(
  folder: string,
  state?: unknown,
): Promise<Record<string, unknown> | undefined> {
  for (const project of readStudioProjectsForInspection(state)) {
    const path = typeof project.path === 'string' ? expandHome(project.path) : '';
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
