/*
 * Runs three followers on the session list, each with its own triggers: one repairs the panes, one
 * prunes terminal widgets, one sends titles to the core.
 */
import { atom } from 'jotai';
import { afterChange } from '../afterChange';
import { activeSessionIdAtom, isWorkspaceLoadedAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import type { WindowContext } from '../context';
import { activeProjectSessionsAtom } from './sessionLists';
import type { Sessions } from './sessions';

/**
 * As strings, equal contents compare equal, so a change to other session fields, such as
 * scrollback, sets off no sync.
 */
const titlesAtom = atom((get) => JSON.stringify(get(sessionsAtom).map(({ id, title }) => ({ id, title }))));
const idsAtom = atom((get) => JSON.stringify(get(sessionsAtom).map(({ id }) => id)));

/** Keeps the panes, the terminal widgets and the core's titles in step with the list of sessions. */
export function followSessions({ store, core, widgets }: WindowContext, sessions: Sessions): void {
  const shown = [isWorkspaceLoadedAtom, activeProjectSessionsAtom, activeSessionIdAtom, visiblePaneIdsAtom];
  afterChange(store, shown, () => {
    if (store.get(isWorkspaceLoadedAtom)) sessions.repair();
  });
  // Waits for the loaded workspace, since pruning keeps only widgets whose ids are in the list.
  afterChange(store, [isWorkspaceLoadedAtom, idsAtom], () => {
    if (store.get(isWorkspaceLoadedAtom))
      widgets.prunePersistentTermSessions(new Set(store.get(sessionsAtom).map(({ id }) => id)));
  });
  afterChange(store, [titlesAtom], () => {
    void core.syncSessionTitles(JSON.parse(store.get(titlesAtom))).catch(() => {});
  });
}
