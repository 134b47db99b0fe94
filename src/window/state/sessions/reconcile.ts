import type { WorkbenchPersona } from '../../../shared/persona';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { doesProjectMatchPersona, resolveSessionProjectId } from './sessionProject';

export interface SessionSorting {
  /** Sessions of this window's projects, each bound to its project. Unchanged records stay the same. */
  kept: WorkspaceSession[];
  /** Sessions whose project the other persona's window shows. */
  companions: WorkspaceSession[];
  /** Sessions whose project is known nowhere. */
  orphans: WorkspaceSession[];
}

/**
 * Sorts a window's sessions by the full project list. A session that was handed in a moment ago (`isFresh`) stays
 * even when the list, perhaps read before the move, disagrees; a deleted project spares nobody. An empty list is no
 * evidence: its file may have been lost.
 */
export function sortSessions(
  sessions: readonly WorkspaceSession[],
  all: readonly EnrichedProject[],
  persona: WorkbenchPersona,
  options: { isFresh?: (id: string) => boolean; deletedProjectId?: string } = {},
): SessionSorting {
  const sorting: SessionSorting = { kept: [], companions: [], orphans: [] };
  for (const session of sessions) {
    if (options.deletedProjectId && session.projectId === options.deletedProjectId) {
      sorting.orphans.push(session);
      continue;
    }
    const project = projectOf(session, all);
    const bound =
      project && project.id !== session.projectId ? { ...session, projectId: project.id } : session;
    if (project && doesProjectMatchPersona(project, persona)) sorting.kept.push(bound);
    else if (all.length === 0 || options.isFresh?.(session.id)) sorting.kept.push(session);
    else if (project) sorting.companions.push(bound);
    else sorting.orphans.push(session);
  }
  return sorting;
}

function projectOf(session: WorkspaceSession, all: readonly EnrichedProject[]): EnrichedProject | undefined {
  const id = resolveSessionProjectId(session, all);
  return all.find((project) => project.id === id);
}
