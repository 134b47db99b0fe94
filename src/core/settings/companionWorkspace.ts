import type { WorkspaceSession, WorkspaceState } from '../../shared/workspace';
import { idsOf, withSessions } from './savedWorkspace';

/** What one window's save means for the other persona's workspace. */
export interface Handover {
  /** The saving window's own workspace as it is stored. */
  own: WorkspaceState;
  /** Sessions that the window gives to the other persona. */
  given: WorkspaceSession[];
  discarded: ReadonlySet<string>;
  /** How a session is stored. */
  sanitize(session: WorkspaceSession): WorkspaceSession;
}

export interface CompanionChange {
  /** Absent when the other persona still has nothing to save. */
  state?: WorkspaceState;
  /** Sessions that are new to the other persona. */
  moved: WorkspaceSession[];
}

/**
 * The other persona's workspace after a save. A persona that has none yet takes over from the shared one what
 * the saving window did not keep.
 */
export function companionWorkspace(
  saved: WorkspaceState | undefined,
  shared: WorkspaceState | undefined,
  handover: Handover,
): CompanionChange {
  const { own, given, discarded, sanitize } = handover;
  const autopilotGlobalGoal = own.autopilotGlobalGoal;
  if (saved && given.length === 0 && discarded.size === 0) {
    const { soundEnabled, desktopNotifyEnabled } = own;
    const sessions = saved.sessions.map(sanitize);
    return {
      state: { ...saved, soundEnabled, desktopNotifyEnabled, autopilotGlobalGoal, sessions },
      moved: [],
    };
  }
  const base = saved ?? shared;
  if (base) {
    const sessions = remaining(base.sessions, handover);
    const state = { ...withSessions(base, sessions), autopilotGlobalGoal };
    return { state, moved: saved ? given : sessions };
  }
  if (given.length === 0) return { moved: [] };
  const visiblePaneIds = given.slice(0, 3).map((session) => session.id);
  const activeSessionId = given[0]?.id ?? null;
  return { state: { ...own, activeSessionId, visiblePaneIds, sessions: given }, moved: given };
}

/** The stored sessions that the window neither keeps nor discards, then those it gives away; each one once. */
function remaining(
  stored: WorkspaceSession[],
  { own, given, discarded, sanitize }: Handover,
): WorkspaceSession[] {
  const kept = idsOf(own.sessions);
  const sessions = new Map<string, WorkspaceSession>();
  for (const session of stored) {
    if (!kept.has(session.id) && !discarded.has(session.id)) sessions.set(session.id, sanitize(session));
  }
  for (const session of given) sessions.set(session.id, session);
  return [...sessions.values()];
}
