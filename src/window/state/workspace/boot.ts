/*
 * Fills the window's store at start: what the core knows, then the project list, then the saved
 * workspace. The three steps of initWorkspace run one after the other because later ones read what
 * earlier ones left: restoreLayout looks at the settings snapshot, and the saved sessions are
 * sorted against the list. A failed read falls back to a default and the start goes on, except for
 * loadWorkspace, whose failure ends the restore with workspaceErrorAtom set. isWorkspaceLoadedAtom
 * turns true last, and both WorkspaceSaver and RequestedViews hold back until it does.
 */
import { atom } from 'jotai';
import { errorText } from '../../../shared/errorText';
import type { EnrichedProject } from '../../../shared/projects/records';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { DockLayout, WorkspaceSession, WorkspaceState } from '../../../shared/workspace';
import {
  activeSessionIdAtom,
  boardDockCells,
  DEFAULT_PANEL_PLACEMENT,
  type DockCells,
  desktopNotifyEnabledAtom,
  enabledPanelsAtom,
  hostDockCells,
  isWorkspaceLoadedAtom,
  layoutModeAtom,
  sessionsAtom,
  soundEnabledAtom,
  visiblePaneIdsAtom,
  workbenchViewAtom,
} from '../cells';
import type { WindowContext } from '../context';
import { globalGoalAtom } from '../goals';
import { backendReadyAtom, backendUrlAtom, DEFAULT_BACKEND_URL } from '../projects/backendClient';
import {
  activeProjectIdAtom,
  filterProjectsForWindow,
  hasProjectListAtom,
  type Projects,
  projectListOf,
  restoredWithoutProjectsAtom,
} from '../projects/projects';
import { DEFAULT_LAYOUT, maxPanesForMode } from '../sessions/panes';
import { sortSessions } from '../sessions/reconcile';
import { resolveSessionProjectId } from '../sessions/sessionProject';
import {
  handleSettingsSnapshotUpdated,
  providerStatusAtom,
  quickActionsAtom,
  settingsSnapshotAtom,
} from '../settings';

export const defaultCwdAtom = atom('');
/** Why the saved workspace could not be read. The window saves nothing until a new try succeeds. */
export const workspaceErrorAtom = atom<string | null>(null);

/** Projects or terminals are still being read: what is missing may yet come. */
export const isStartingAtom = atom(
  (get) => !get(hasProjectListAtom) || (!get(isWorkspaceLoadedAtom) && get(workspaceErrorAtom) === null),
);

/** Brings the window to life: settings, projects, the saved workspace. Can be tried again after a failure. */
export async function initWorkspace(
  window: WindowContext,
  projects: Projects,
  initialProjectId: string,
): Promise<void> {
  await adoptStartingFacts(window);
  const all = await readProjects(window, projects, initialProjectId);
  await restoreWorkspace(window, all, initialProjectId);
}

/**
 * The five reads run side by side, and each catches its own failure, so one that fails cannot
 * reject the Promise.all and stop the start. A null result leaves its atom as it was.
 */
async function adoptStartingFacts(window: WindowContext): Promise<void> {
  const { core, store } = window;
  const [cwd, backendUrl, settings, quickActions, providerStatus] = await Promise.all([
    core.getDefaultCwd().catch(() => ''),
    core.getStudioBackendUrl().catch(() => ''),
    core.getSettings().catch(() => null),
    core.getQuickActions().catch(() => null),
    core.getProviderStatus().catch(() => null),
  ]);
  store.set(defaultCwdAtom, cwd);
  if (providerStatus) store.set(providerStatusAtom, providerStatus);
  if (quickActions?.config) store.set(quickActionsAtom, quickActions);
  if (settings?.settings) handleSettingsSnapshotUpdated(window, settings);
  store.set(backendUrlAtom, backendUrl || DEFAULT_BACKEND_URL);
  // Set after the address, so that whoever reacts to this flag finds backendUrlAtom filled. It
  // does not tell that the backend has answered: it is also set when the address fell back to the
  // default.
  store.set(backendReadyAtom, true);
}

async function readProjects(
  { backend, store }: WindowContext,
  projects: Projects,
  initialProjectId: string,
): Promise<EnrichedProject[] | undefined> {
  // The turn is noted before the request. If it has changed by the time the answer comes, the list
  // is not applied to the store, yet it is still returned and serves to sort the saved sessions.
  const turn = projects.currentTurn;
  const all = projectListOf(await backend.get('/api/projects').catch(() => undefined));
  if (all && turn === projects.currentTurn) {
    projects.applyAllProjectsSnapshot(all);
    store.set(restoredWithoutProjectsAtom, false);
    projects.keepActive(initialProjectId);
  }
  return all;
}

/** Reads the saved workspace and shows it; on failure says so and leaves what is saved as it was. */
export async function restoreWorkspace(
  window: WindowContext,
  all: EnrichedProject[] | undefined,
  initialProjectId: string,
): Promise<void> {
  const { core, store, persona } = window;
  const globalGoal = await core.getGlobalAutopilotGoal().catch(() => null);
  let saved: WorkspaceState | null;
  try {
    saved = await core.loadWorkspace();
  } catch (error) {
    store.set(workspaceErrorAtom, errorText(error));
    return;
  }
  store.set(workspaceErrorAtom, null);
  store.set(globalGoalAtom, (globalGoal ?? saved?.autopilotGlobalGoal ?? '').trim());
  // Without a list nobody can tell whose project is gone, so the record is taken as it is: no
  // terminal is ended and no session handed over.
  const record = saved && all ? correctedRecord(window, saved, all) : saved;
  if (record) restoreLayout(window, record);
  const own = all ? filterProjectsForWindow(all, persona) : [];
  showSessions(window, record, own, all, initialProjectId);
  store.set(isWorkspaceLoadedAtom, true);
}

/** Hands sessions of the other window's projects over and ends those whose project is gone. */
function correctedRecord(
  { core, persona }: WindowContext,
  saved: WorkspaceState,
  all: EnrichedProject[],
): WorkspaceState {
  const { kept, companions, orphans } = sortSessions(saved.sessions ?? [], all, persona);
  const ids = new Set(kept.map((session) => session.id));
  const active = saved.activeSessionId;
  // Ids of sessions that leave must not stay behind in the record. With s1 and s3 kept, a saved
  // active s2 becomes s1 and the panes [s2, s3] become [s3]; with none kept the active id is null.
  const record: WorkspaceState = {
    ...saved,
    layoutMode: saved.layoutMode ?? DEFAULT_LAYOUT,
    activeSessionId: active !== null && ids.has(active) ? active : (kept[0]?.id ?? null),
    visiblePaneIds: (saved.visiblePaneIds ?? []).filter((id) => ids.has(id)),
    sessions: kept,
  };
  if (companions.length > 0 || orphans.length > 0) {
    for (const { id } of orphans) core.killPty(id).catch(() => {});
    const discardedSessionIds = orphans.map((session) => session.id);
    // Neither the kills nor this save is awaited, and their failures are dropped, so the restore
    // goes on at once. keepsCopy is true only when sessions are discarded, not for a mere
    // hand-over.
    core
      .saveWorkspace(record, {
        migratedCompanionSessions: companions,
        discardedSessionIds,
        keepsCopy: orphans.length > 0,
      })
      .catch(() => {});
  }
  return record;
}

function restoreLayout({ store }: WindowContext, record: WorkspaceState): void {
  // Has to be set before showSessions runs, since chooseActive derives the greatest number of
  // panes from this atom.
  if (record.layoutMode) store.set(layoutModeAtom, record.layoutMode);
  // A notifications object in the settings takes precedence over the record's two flags. Where the
  // record does count, a missing flag means on.
  if (!isPlainObject(store.get(settingsSnapshotAtom)?.settings.notifications)) {
    store.set(soundEnabledAtom, record.soundEnabled !== false);
    store.set(desktopNotifyEnabledAtom, record.desktopNotifyEnabled !== false);
  }
  const restoreDock = (cells: DockCells, dock: DockLayout | undefined) => {
    if (!dock) return;
    if (dock.panelPlacement) {
      store.set(cells.panelPlacement, { ...DEFAULT_PANEL_PLACEMENT, ...dock.panelPlacement });
    }
    store.set(cells.bottomDockOpen, !!dock.bottomDockOpen);
    store.set(cells.rightDockOpen, !!dock.rightDockOpen);
    if (dock.activeBottomTab) store.set(cells.activeBottomPanel, dock.activeBottomTab);
    if (dock.activeRightTab) store.set(cells.activeRightPanel, dock.activeRightTab);
  };
  restoreDock(boardDockCells, record.dockLayout);
  restoreDock(hostDockCells, record.hostDockLayout);
  if (record.dockLayout) {
    store.set(enabledPanelsAtom, { terminals: record.dockLayout.terminalsVisible !== false });
  }
}

function showSessions(
  { store }: WindowContext,
  record: WorkspaceState | null,
  projects: EnrichedProject[],
  all: EnrichedProject[] | undefined,
  initialProjectId: string,
): void {
  const initial = projects.find((project) => project.id === initialProjectId);
  const saved = record?.sessions ?? [];
  const arrived = store.get(sessionsAtom);
  // With nothing saved, sessions that have already arrived stay untouched. Otherwise the window
  // turns to the project it was opened for or, if a list was read, swaps an empty coding area for
  // the projects hub.
  if (saved.length === 0) {
    if (arrived.length > 0) return;
    if (initial) store.set(activeProjectIdAtom, initial.id);
    else if (all) store.set(workbenchViewAtom, (view) => (view === 'coding-area' ? 'projects-hub' : view));
    return;
  }
  if (!all?.length) store.set(restoredWithoutProjectsAtom, true);
  const sessions = saved.map(
    (session): WorkspaceSession => ({
      ...session,
      // A damaged file may have lost it.
      cwd: session.cwd || (projects.find(({ id }) => id === session.projectId)?.path ?? ''),
      projectFolder: session.projectFolder || session.cwd,
      projectId: resolveSessionProjectId(session, projects) ?? session.projectId,
      lastStatus: 'starting',
    }),
  );
  // A hand-over may have come while the workspace was being read.
  const ids = new Set(sessions.map((session) => session.id));
  // For an id on both sides the saved session wins: saved [s1, s2] and arrived [s2, s3] give [s1,
  // s2, s3] with the saved s2.
  store.set(sessionsAtom, [...sessions, ...arrived.filter((session) => !ids.has(session.id))]);
  chooseActive(store, record, sessions, projects, initial);
}

function chooseActive(
  store: WindowContext['store'],
  record: WorkspaceState | null,
  sessions: WorkspaceSession[],
  projects: EnrichedProject[],
  initial: EnrichedProject | undefined,
): void {
  const wanted = initial && sessions.find((session) => session.projectId === initial.id);
  // The window was opened for a project without saved sessions: it shows that project's empty
  // coding area instead of another project's terminals.
  if (initial && !wanted) {
    store.set(activeProjectIdAtom, initial.id);
    store.set(activeSessionIdAtom, null);
    store.set(visiblePaneIdsAtom, []);
    store.set(workbenchViewAtom, 'coding-area');
    return;
  }
  // The project the window was opened for comes before the saved choice. The cast holds because
  // showSessions returns early when no session was saved.
  const active =
    wanted ??
    sessions.find((session) => session.id === record?.activeSessionId) ??
    (sessions[0] as WorkspaceSession);
  store.set(activeSessionIdAtom, active.id);
  // A project that the window was opened for stays, also while no list has come.
  if (active.projectId && (projects.length > 0 || !store.get(activeProjectIdAtom))) {
    store.set(activeProjectIdAtom, active.projectId);
  }
  const group = projects.length === 0 ? sessions : sessions.filter((s) => s.projectId === active.projectId);
  const limit = maxPanesForMode(store.get(layoutModeAtom));
  // Stored panes are used only if they all belong to the active session's project and the window
  // was not opened for a project. If s1 is active and [s1, s4] is stored with s4 from elsewhere,
  // the panes become the sessions of s1's project, cut to the limit.
  const stored = (record?.visiblePaneIds ?? []).filter((id) => sessions.some((session) => session.id === id));
  const storedFit = stored.length > 0 && stored.every((id) => group.some((session) => session.id === id));
  const panes = !wanted && storedFit ? stored : group.map((session) => session.id);
  store.set(visiblePaneIdsAtom, panes.slice(0, limit));
}
