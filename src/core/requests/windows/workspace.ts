/*
 * Loads and saves a persona's workspace, filling sessions with what their running terminals know.
 * A save also hands migrated sessions to the other persona: the store takes them in, their
 * terminals change persona, and that persona's window is told if it is open. A load leaves out
 * sessions whose terminal now runs under the other persona, so one terminal does not appear in
 * both workspaces.
 */
import { otherPersona, type WorkbenchPersona } from '../../../shared/persona';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { WorkspaceSession } from '../../../shared/workspace';
import type { RequestHandlers } from '../../app/requests';
import type { PersonaWindows } from '../../app/windows/personaWindows';
import type { SessionStore } from '../../settings/sessionStore';
import type { PtyManager } from '../../terminals/ptyManager';

type LiveTerminals = Pick<
  PtyManager,
  | 'getScrollback'
  | 'getSessionStatus'
  | 'getAutopilotEnabled'
  | 'getAutopilotGoal'
  | 'getWorktreeSessionSnapshots'
  | 'setSessionPersona'
>;

export interface WorkspaceServices {
  store: Pick<SessionStore, 'load' | 'save' | 'storedTexts' | 'drainNotifiableCompanionSessions'>;
  terminals: LiveTerminals;
  windows: Pick<PersonaWindows, 'get'>;
  notifyCompanionWorktreeSessions(): void;
}

export function workspaceRequests(services: WorkspaceServices) {
  const { store, terminals, windows, notifyCompanionWorktreeSessions } = services;
  // Reads the stored texts once per list and drops entries that are not plain objects, since the
  // sessions may come straight from a page.
  const enrich = (sessions: WorkspaceSession[]) => {
    const texts = store.storedTexts();
    return sessions
      .filter(isPlainObject)
      .map((session) => enrichWorkspaceSession(session, terminals, texts.get(session.id)));
  };

  /** Tells the other persona's window of the sessions that a save has given to it. */
  const announceHandedOver = (persona: WorkbenchPersona) => {
    // Draining takes the waiting sessions out of the store, so this belongs after a successful
    // save.
    const sessions = enrich(store.drainNotifiableCompanionSessions(persona));
    // Terminals change persona whether or not a window is open; the announcement below is skipped
    // when there is none.
    for (const { id } of sessions) terminals.setSessionPersona(id, persona);
    windows.get(persona)?.actions.queueOrSendCompanionSessions(sessions);
  };

  return {
    loadWorkspace: ({ persona }) => {
      const state = store.load(persona);
      if (!state) return null;
      // Only running terminals can exclude a session. If "b" was saved here but now runs under the
      // other persona it is left out, while a saved session with no terminal stays.
      const elsewhere = new Set(
        terminals
          .getWorktreeSessionSnapshots()
          .filter((live) => live.persona === otherPersona(persona))
          .map(({ id }) => id),
      );
      return { ...state, sessions: enrich(state.sessions.filter(({ id }) => !elsewhere.has(id))) };
    },
    saveWorkspace: async ({ persona }, state, options) => {
      if (!Array.isArray(state?.sessions)) return false;
      const migrated = options?.migratedCompanionSessions;
      // Something other than a list becomes undefined. As it is placed after the spread options in
      // the save, it also replaces the raw value the page sent.
      const migratedCompanionSessions = Array.isArray(migrated) ? enrich(migrated) : undefined;
      const saved = await store.save({ ...state, sessions: enrich(state.sessions) }, persona, {
        ...options,
        migratedCompanionSessions,
      });
      // Without a successful save nothing is announced, so the other window does not show sessions
      // that were not stored.
      if (!saved) return false;
      announceHandedOver(otherPersona(persona));
      notifyCompanionWorktreeSessions();
      return true;
    },
  } satisfies RequestHandlers;
}

/** A saved session with what its live terminal knows better. Windows leave out a text that is stored already. */
function enrichWorkspaceSession(
  session: WorkspaceSession,
  terminals: LiveTerminals,
  storedText = '',
): WorkspaceSession {
  const { id } = session;
  // Scrollback uses `||` for the live text, because a terminal that does not run may report "",
  // and `??` after it, so an empty text sent by the window still beats the stored one. With no
  // live text, undefined and stored "old" give "old", but "" gives "". The other fields use `??`,
  // so a live false for autopilot overrides a saved true.
  return {
    ...session,
    scrollback: terminals.getScrollback(id) || (session.scrollback ?? storedText),
    autopilotEnabled: terminals.getAutopilotEnabled(id) ?? session.autopilotEnabled,
    autopilotGoal: terminals.getAutopilotGoal(id) ?? session.autopilotGoal,
    lastStatus: terminals.getSessionStatus(id) ?? session.lastStatus,
  };
}
