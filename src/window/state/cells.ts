import { atom, type PrimitiveAtom } from 'jotai';
import type { WorkbenchPersona } from '../../shared/persona';
import type { DockTab, DockZone, LayoutMode, WorkspaceSession } from '../../shared/workspace';
import { uniqueTerminalNames } from './sessionNames';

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

/** The docks of one kind of window. A window uses one set; both are saved with every workspace. */
export interface DockCells {
  panelPlacement: PrimitiveAtom<Record<DockTab, DockZone>>;
  bottomDockOpen: PrimitiveAtom<boolean>;
  rightDockOpen: PrimitiveAtom<boolean>;
  activeBottomPanel: PrimitiveAtom<DockTab>;
  activeRightPanel: PrimitiveAtom<DockTab>;
  /** The zone that fills the stage; never saved. */
  maximizedDock: PrimitiveAtom<DockZone | null>;
}

const dockCells = (): DockCells => ({
  panelPlacement: atom({ ...DEFAULT_PANEL_PLACEMENT }),
  bottomDockOpen: atom(false),
  rightDockOpen: atom(false),
  activeBottomPanel: atom<DockTab>('deploy'),
  activeRightPanel: atom<DockTab>('preview'),
  maximizedDock: atom<DockZone | null>(null),
});

export const boardDockCells = dockCells();
export const hostDockCells = dockCells();

export const dockCellsOf = (persona: WorkbenchPersona) =>
  persona === 'kest-desktop' ? hostDockCells : boardDockCells;
