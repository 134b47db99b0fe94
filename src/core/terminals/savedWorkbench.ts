import { PERSONAS, type WorkbenchPersona } from '../../shared/persona';
import type { Settings } from '../../shared/settings/records';
import type { PtyCreateRequest } from '../../shared/terminals/records';
import type { WorkspaceSession } from '../../shared/workspace';

/** What the terminals read of the settings and of the saved workspace. */
export interface SavedWorkbench {
  getSettings(): Settings;
  findSessionPersona(sessionId: string): WorkbenchPersona | undefined;
  getScopedSessions(persona: WorkbenchPersona): WorkspaceSession[];
}

/** The project that the session was saved with. */
export function findPersistedProjectId(
  store: SavedWorkbench,
  { id, persona }: PtyCreateRequest,
): string | undefined {
  const saved = (persona ? [persona] : PERSONAS).flatMap((owner) => store.getScopedSessions(owner));
  return saved.find((session) => session.id === id && session.projectId)?.projectId;
}
