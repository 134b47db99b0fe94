import { atom, type PrimitiveAtom } from 'jotai';
import type { WorkbenchPersona } from '../../shared/persona';
import type { DockTab, DockZone, LayoutMode, WorkspaceSession } from '../../shared/workspace';
import { uniqueTerminalNames } from './sessions/sessionNames';

// What the screens of one window share. Only sessions, views and layout stand here; what belongs to one
// feature stands beside that feature.

export type WorkbenchView = 'coding-area' | 'agent-dashboard' | 'settings' | 'projects-hub' | 'board-doctor';

export const workbenchViewAtom = atom<WorkbenchView>('coding-area');

const sessionStateAtom = atom<WorkspaceSession[]>([]);

type Update<T> = T | ((previous: T) => T);

/** Every terminal session of the window. Each write leaves every session with a name of its own. */
export const sessionsAtom = atom(
  (get) => get(sessionStateAtom),
  (get, set, update: Update<WorkspaceSession[]>) => {
    const previous = get(sessionStateAtom);
    const next = typeof update === 'function' ? update(previous) : update;
    if (next !== previous) set(sessionStateAtom, uniqueTerminalNames(next, previous));
  },
);

export const activeSessionIdAtom = atom<string | null>(null);
export const layoutModeAtom = atom<LayoutMode>('split-3');
export const visiblePaneIdsAtom = atom<string[]>([]);

/** The sessions whose permission question waits for the user. */
export const attentionSessionsAtom = atom((get) =>
  get(sessionsAtom).filter((session) => session.lastStatus === 'waiting_permission'),
);

export const soundEnabledAtom = atom(true);
export const desktopNotifyEnabledAtom = atom(true);
export const isWorkspaceLoadedAtom = atom(false);
export const enabledPanelsAtom = atom({ terminals: true });

export const CANONICAL_DOCK_TABS: readonly DockTab[] = ['deploy', 'output', 'debug', 'preview'];
export const DEFAULT_PANEL_PLACEMENT: Record<DockTab, DockZone> = {
  deploy: 'bottom',
  output: 'right',
  debug: 'bottom',
  preview: 'right',
};

// The docks of board windows, and those of desktop windows. Both are saved with every workspace.
export const panelPlacementAtom = atom({ ...DEFAULT_PANEL_PLACEMENT });
export const bottomDockOpenAtom = atom(false);
export const rightDockOpenAtom = atom(false);
export const activeBottomPanelAtom = atom<DockTab>('deploy');
export const activeRightPanelAtom = atom<DockTab>('preview');
export const maximizedDockAtom = atom<DockZone | null>(null);

export const hostPanelPlacementAtom = atom({ ...DEFAULT_PANEL_PLACEMENT });
export const hostBottomDockOpenAtom = atom(false);
export const hostRightDockOpenAtom = atom(false);
export const hostActiveBottomPanelAtom = atom<DockTab>('deploy');
export const hostActiveRightPanelAtom = atom<DockTab>('preview');
export const hostMaximizedDockAtom = atom<DockZone | null>(null);

/** The docks of one kind of window, for whoever treats both alike. */
export interface DockCells {
  panelPlacement: PrimitiveAtom<Record<DockTab, DockZone>>;
  bottomDockOpen: PrimitiveAtom<boolean>;
  rightDockOpen: PrimitiveAtom<boolean>;
  activeBottomPanel: PrimitiveAtom<DockTab>;
  activeRightPanel: PrimitiveAtom<DockTab>;
  /** The zone that fills the stage; never saved. */
  maximizedDock: PrimitiveAtom<DockZone | null>;
}

export const boardDockCells: DockCells = {
  panelPlacement: panelPlacementAtom,
  bottomDockOpen: bottomDockOpenAtom,
  rightDockOpen: rightDockOpenAtom,
  activeBottomPanel: activeBottomPanelAtom,
  activeRightPanel: activeRightPanelAtom,
  maximizedDock: maximizedDockAtom,
};

export const hostDockCells: DockCells = {
  panelPlacement: hostPanelPlacementAtom,
  bottomDockOpen: hostBottomDockOpenAtom,
  rightDockOpen: hostRightDockOpenAtom,
  activeBottomPanel: hostActiveBottomPanelAtom,
  activeRightPanel: hostActiveRightPanelAtom,
  maximizedDock: hostMaximizedDockAtom,
};

export const dockCellsOf = (persona: WorkbenchPersona) =>
  persona === 'kest-desktop' ? hostDockCells : boardDockCells;
