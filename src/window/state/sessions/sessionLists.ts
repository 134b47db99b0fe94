import { atom } from 'jotai';
import { selectAtom } from 'jotai/utils';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { activeSessionIdAtom, layoutModeAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import {
  activeProjectAtom,
  activeProjectIdAtom,
  goalProjectIdAtom,
  projectsAtom,
  restoredWithoutProjectsAtom,
} from '../projects/projects';
import { effectivePanes, maxPanesForMode } from './panes';
import { resolveSessionProjectId } from './sessionProject';

// Which sessions the screens show, and where: all of it follows from the sessions, the projects and the panes.

/** The sessions that belong to one of the window's projects. */
export const registeredSessionsAtom = atom((get) => {
  const sessions = get(sessionsAtom);
  if (get(restoredWithoutProjectsAtom)) return sessions;
  const projects = get(projectsAtom);
  return sessions.filter((session) => resolveSessionProjectId(session, projects) !== undefined);
});

/** Their ids. The list stays the same object while a mere status changes, so that the stage is not drawn again. */
export const registeredIdsAtom = selectAtom(
  registeredSessionsAtom,
  (sessions) => sessions.map((session) => session.id),
  sameItems,
);

/** The session that commands act on. */
export const focusedSessionAtom = atom((get) => {
  const sessions = get(registeredSessionsAtom);
  return sessions.find((session) => session.id === get(activeSessionIdAtom)) ?? sessions[0];
});

export const activeProjectSessionsAtom = atom((get) => {
  const sessions = get(sessionsAtom);
  if (get(restoredWithoutProjectsAtom)) return sessions;
  return sessionsOfProject(sessions, get(projectsAtom), get(activeProjectAtom)?.id);
});

/** The ids that show as panes now; the same object in the same way. */
export const effectiveVisibleIdsAtom = selectAtom(
  atom((get) =>
    effectivePanes(
      get(visiblePaneIdsAtom),
      get(activeProjectSessionsAtom).map((session) => session.id),
      get(activeSessionIdAtom),
      maxPanesForMode(get(layoutModeAtom)),
    ),
  ),
  (ids) => ids,
  sameItems,
);

/** Whose programs do not wait for their turn: those in sight, and all agents that a goal or a hand-over may need now. */
export const promptIdsAtom = selectAtom(
  atom((get) => {
    const projects = [get(activeProjectIdAtom), get(goalProjectIdAtom)];
    const agents = get(registeredSessionsAtom).filter(
      ({ agentType, projectId }) => agentType !== 'shell' && projectId && projects.includes(projectId),
    );
    return [...get(effectiveVisibleIdsAtom), ...agents.map(({ id }) => id)];
  }),
  (ids) => ids,
  sameItems,
);

/**
 * Where what concerns the active project is typed: its active session, else the first that shows, else its first.
 * Never another project's, which may still be the focused one, out of sight.
 */
export const projectTerminalAtom = atom((get): WorkspaceSession | undefined => {
  const sessions = get(get(activeProjectAtom) ? activeProjectSessionsAtom : sessionsAtom);
  const preferred = [get(activeSessionIdAtom), ...get(effectiveVisibleIdsAtom)];
  const byPreference = preferred.map((id) => sessions.find((session) => session.id === id));
  return byPreference.find((session) => session !== undefined) ?? sessions[0];
});

export interface ProjectTerminals {
  project: EnrichedProject;
  sessions: WorkspaceSession[];
}

/** A project whose terminals are as before stays the same object, and is not drawn again. */
export const projectTerminalGroupsAtom = selectAtom(
  atom((get): ProjectTerminals[] => {
    const sessions = get(sessionsAtom);
    const projects = get(projectsAtom);
    return projects.map((project) => ({
      project,
      sessions: sessionsOfProject(sessions, projects, project.id),
    }));
  }),
  (groups, known?: ProjectTerminals[]) =>
    groups.map((group, index) => {
      const before = known?.[index];
      const isSame = before?.project === group.project && sameItems(before.sessions, group.sessions);
      return isSame ? before : group;
    }),
);

/** The sessions that belong to a project. */
export function sessionsOfProject(
  sessions: readonly WorkspaceSession[],
  projects: readonly EnrichedProject[],
  projectId: string | undefined,
): WorkspaceSession[] {
  if (!projectId) return [];
  return sessions.filter((session) => resolveSessionProjectId(session, projects) === projectId);
}

function sameItems<T>(a: readonly T[], b: readonly T[]): boolean {
  return a.length === b.length && a.every((item, index) => item === b[index]);
}
