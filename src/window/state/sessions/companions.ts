/*
 * Sorts the window's sessions against a project list and drops those that no longer belong here,
 * and takes in sessions that the other persona's window hands over. Both directions meet in the
 * grace times: receiving a session sets one, sorting consults it and ends it early, and letting a
 * session go deletes it.
 */
import type { EnrichedProject } from '../../../shared/projects/records';
import type { CompanionSessionsMigrated, WorkspaceSession } from '../../../shared/workspace';
import { notificationsAtom } from '../alerts/alerts';
import { activeSessionIdAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import type { WindowContext } from '../context';
import { filterProjectsForWindow, type Projects } from '../projects/projects';
import type { WorkspaceSaver } from '../workspace/workspaceSaver';
import { type SessionSorting, sortSessions } from './reconcile';
import { closedSessionIdsAtom } from './sessions';

/** A project list read before a hand-over may still place the session in the other window. */
const GRACE_MS = 5000;

/** Keeps the window's sessions in step with the projects, and trades sessions with the other persona's window. */
export class Companions {
  /**
   * By session id, the time in milliseconds until which a received session counts as fresh.
   */
  private readonly graceUntil = new Map<string, number>();

  constructor(
    private readonly window: WindowContext,
    private readonly projects: Projects,
    private readonly saver: WorkspaceSaver,
    private readonly pollHardwareAndProjects: () => void,
  ) {}

  reconcileSessionsWithProjects(all: readonly EnrichedProject[], deletedProjectId?: string): void {
    const { store, persona } = this.window;
    const sessions = store.get(sessionsAtom);
    const sorting = sortSessions(sessions, all, persona, {
      deletedProjectId,
      isFresh: (id) => (this.graceUntil.get(id) ?? 0) > Date.now(),
    });
    // Once a list places the session's project in this window, the grace has done its work and
    // ends before its time.
    const own = new Set(filterProjectsForWindow(all, persona).map((project) => project.id));
    for (const { id, projectId } of sorting.kept) {
      if (projectId && own.has(projectId)) this.graceUntil.delete(id);
    }
    const removed = [...sorting.orphans, ...sorting.companions];
    // Sessions are compared by identity, so a kept session that was replaced by a new object
    // counts as a change even when none was removed.
    const changed = removed.length > 0 || sorting.kept.some((session) => !sessions.includes(session));
    if (!changed) return;
    store.set(sessionsAtom, sorting.kept);
    if (removed.length > 0) this.letGo(sorting, removed, deletedProjectId);
  }

  private letGo(sorting: SessionSorting, removed: WorkspaceSession[], deletedProjectId?: string): void {
    const { store, core, widgets } = this.window;
    const gone = new Set(removed.map((session) => session.id));
    // Only orphans lose their process. Companions go on running for the other window, though both
    // kinds lose their terminal widget here.
    for (const { id } of sorting.orphans) core.killPty(id).catch(() => {});
    for (const id of gone) {
      this.graceUntil.delete(id);
      widgets.disposePersistentTermSession(id);
    }
    const active = store.get(activeSessionIdAtom);
    if (active === null || gone.has(active)) store.set(activeSessionIdAtom, sorting.kept[0]?.id ?? null);
    store.set(visiblePaneIdsAtom, (shown) => shown.filter((id) => !gone.has(id)));
    store.set(notificationsAtom, (alerts) => alerts.filter((alert) => !gone.has(alert.sessionId)));
    // With project p deleted, orphans of p alone give `keepsCopy` false; one more orphan of
    // project q makes it true.
    this.saver.persistCurrentState({
      migratedCompanionSessions: sorting.companions,
      discardedSessionIds: sorting.orphans.map((session) => session.id),
      keepsCopy: sorting.orphans.some(({ projectId }) => projectId !== deletedProjectId),
    });
  }

  /** The other window gave sessions away: their terminals go on running and now belong here. */
  receive(notice: CompanionSessionsMigrated): void {
    const { store, persona, hub } = this.window;
    // A notice that names no persona is accepted; one for another persona is ignored.
    if (!Array.isArray(notice?.sessions) || (notice.persona && notice.persona !== persona)) return;
    const incoming = notice.sessions.filter((session) => session?.id);
    if (notice.sessions.length === 0) return;
    // Must come before the poll below: requests already under way carry the old turn and are
    // dropped, while the new one notes the current turn.
    this.projects.nextTurn();
    if (incoming.length === 0) return;
    for (const { id } of incoming) this.graceUntil.set(id, Date.now() + GRACE_MS);
    const ids = new Set(incoming.map((session) => session.id));
    // A session that was closed here and now comes back must no longer count as closed.
    store.set(closedSessionIdsAtom, (closed) => new Set([...closed].filter((id) => !ids.has(id))));
    store.set(sessionsAtom, (sessions) => merge(sessions, incoming));
    const first = notice.sessions[0]?.id;
    if (first) {
      // What the user has open stays in front; the first session only fills an empty place.
      if (store.get(activeSessionIdAtom) === null) store.set(activeSessionIdAtom, first);
      if (store.get(visiblePaneIdsAtom).length === 0) store.set(visiblePaneIdsAtom, [first]);
    }
    hub.reloadProjects();
    this.pollHardwareAndProjects();
  }
}

/**
 * Known sessions are updated in place and new ones go to the end: [a, b] with incoming [b, c]
 * gives [a, b, c], with b renewed.
 */
function merge(sessions: WorkspaceSession[], incoming: WorkspaceSession[]): WorkspaceSession[] {
  const news = new Map(incoming.map((session) => [session.id, session]));
  const merged = sessions.map((session) => {
    const update = news.get(session.id);
    if (!update) return session;
    news.delete(session.id);
    // Incoming fields win, but an empty scrollback does not wipe the one that is here.
    return { ...session, ...update, scrollback: update.scrollback || session.scrollback };
  });
  return [...merged, ...news.values()];
}
