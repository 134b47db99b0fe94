import { isPlainObject } from '../../shared/settings/plainObjects';
import type { WorkspaceSession, WorkspaceState } from '../../shared/workspace';

/** A value as a saved workspace; undefined when it is none. Entries of the session list that make no sense go. */
export function asWorkspace(value: unknown): WorkspaceState | undefined {
  if (!isWorkspace(value)) return undefined;
  return { ...value, sessions: value.sessions.filter(isSession) };
}

export function sessionList(value: unknown): WorkspaceSession[] {
  return Array.isArray(value) ? value.filter(isSession) : [];
}

export function idList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((id) => typeof id === 'string' && id !== '') : [];
}

/** The workspace with these sessions in place of its own; what is active and visible is chosen among them. */
export function withSessions(state: WorkspaceState, sessions: WorkspaceSession[]): WorkspaceState {
  const ids = idsOf(sessions);
  const { activeSessionId, visiblePaneIds } = state;
  return {
    ...state,
    activeSessionId:
      activeSessionId && ids.has(activeSessionId) ? activeSessionId : (sessions[0]?.id ?? null),
    visiblePaneIds: Array.isArray(visiblePaneIds) ? visiblePaneIds.filter((id) => ids.has(id)) : [],
    sessions,
  };
}

export function idsOf(sessions: WorkspaceSession[]): Set<string> {
  return new Set(sessions.map((session) => session.id));
}

// Windows wrote these records. Only what the core itself relies on is checked.
function isWorkspace(value: unknown): value is WorkspaceState {
  return isPlainObject(value) && Array.isArray(value.sessions);
}

function isSession(value: unknown): value is WorkspaceSession {
  return isPlainObject(value) && typeof value.id === 'string' && value.id !== '';
}
