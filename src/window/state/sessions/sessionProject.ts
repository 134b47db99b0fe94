import type { WorkbenchPersona } from '../../../shared/persona';
import { type ExecutionFacts, resolveProjectPersona } from '../../../shared/projects/projectTarget';
import type { WorkspaceSession } from '../../../shared/workspace';

export interface ProjectPlace {
  id: string;
  path: string;
}

/**
 * The project that a session belongs to. A session that names a project belongs to that one or to none; only a
 * session without a project is placed by its folder, into the innermost project that holds it.
 */
export function resolveSessionProjectId(
  session: Pick<WorkspaceSession, 'projectId' | 'projectFolder' | 'cwd'>,
  projects: readonly ProjectPlace[],
): string | undefined {
  if (session.projectId) return projects.find((project) => project.id === session.projectId)?.id;
  return projectOfFolder(session.projectFolder || session.cwd, projects)?.id;
}

/** The innermost project whose folder is, or holds, the given one. */
export function projectOfFolder<P extends ProjectPlace>(
  folder: string | undefined,
  projects: readonly P[],
): P | undefined {
  if (!folder) return undefined;
  const wanted = normalizedFolder(folder);
  let best: P | undefined;
  let bestLength = -1;
  for (const project of projects) {
    if (!project.path) continue;
    const path = normalizedFolder(project.path);
    const holds = wanted === path || wanted.startsWith(path === '/' ? path : `${path}/`);
    if (holds && path.length > bestLength) {
      best = project;
      bestLength = path.length;
    }
  }
  return best;
}

export function normalizedFolder(folder: string): string {
  return folder.replaceAll('\\', '/').replace(/\/+$/, '') || '/';
}

export function doesProjectMatchPersona(
  project: ExecutionFacts | null | undefined,
  persona: WorkbenchPersona,
): boolean {
  return !!project && resolveProjectPersona(project) === persona;
}
