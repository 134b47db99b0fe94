import { PERSONAS } from '../../shared/persona';
import type { PtyCreateRequest } from '../../shared/terminals/records';
import type { WorkspaceSession } from '../../shared/workspace';
import type { SessionStore } from '../settings/sessionStore';

/** What the terminals read of the settings and of the saved workspace. */
export type SavedWorkbench = Pick<SessionStore, 'getSettings' | 'findSessionPersona' | 'getScopedSessions'>;

/** The project that the session was saved with. */
export function findPersistedProjectId(store: SavedWorkbench, request: PtyCreateRequest): string | undefined {
  return findSaved(store, request, (session) => session.projectId);
}

/** The text that the session's last program left behind. */
export function findPersistedText(store: SavedWorkbench, request: PtyCreateRequest): string {
  return findSaved(store, request, (session) => session.scrollback) ?? '';
}

/** From the first record of the session that has it. */
function findSaved<T>(
  store: SavedWorkbench,
  { id, persona }: PtyCreateRequest,
  read: (session: WorkspaceSession) => T | undefined,
): T | undefined {
  const sessions = (persona ? [persona] : PERSONAS).flatMap((owner) => store.getScopedSessions(owner));
  return sessions
    .filter((session) => session.id === id)
    .map(read)
    .find(Boolean);
}
