/*
 * Joins the separate dock atoms into one `DockState` and back. A writer passes a change function
 * to `dockStateAtom`, which calls it with the current state and the allowed tabs and spreads the
 * result over the single atoms; `dockLayoutAtom` then derives what shows.
 */
import { atom } from 'jotai';
import type { DockTab } from '../../../shared/workspace';
import { dockCellsOf, enabledPanelsAtom, workbenchViewAtom } from '../../state/cells';
import { activeProjectAtom, activeTargetAtom } from '../../state/projects/projects';
import { personaAtom } from '../cells';
import { type DockState, layOutDocks } from './dockLayout';
import { getAllowedDockTabs } from './dockTabs';

/**
 * A target, when one is active, decides in place of the project.
 */
export const allowedDockTabsAtom = atom((get) =>
  getAllowedDockTabs(get(activeTargetAtom) ?? get(activeProjectAtom), get(personaAtom)),
);

/** The dock cells of this kind of window as one record, so that each change is one step. */
export const dockStateAtom = atom(
  (get): DockState => {
    const cells = dockCellsOf(get(personaAtom));
    return {
      isOnScreen: get(workbenchViewAtom) === 'coding-area',
      terminals: get(enabledPanelsAtom).terminals,
      placement: get(cells.panelPlacement),
      open: { bottom: get(cells.bottomDockOpen), right: get(cells.rightDockOpen) },
      active: { bottom: get(cells.activeBottomPanel), right: get(cells.activeRightPanel) },
      maximized: get(cells.maximizedDock),
    };
  },
  (get, set, change: (state: DockState, allowed: readonly DockTab[]) => DockState) => {
    const cells = dockCellsOf(get(personaAtom));
    const before = get(dockStateAtom);
    const next = change(before, get(allowedDockTabsAtom));
    // Only brings the coding workspace to the front: false is not written, since it can't name the
    // view to show instead.
    if (next.isOnScreen) set(workbenchViewAtom, 'coding-area');
    // A fresh object counts as a change even when it holds the same value, so it is written only
    // when the switch differs.
    if (next.terminals !== before.terminals) set(enabledPanelsAtom, { terminals: next.terminals });
    set(cells.panelPlacement, next.placement);
    set(cells.bottomDockOpen, next.open.bottom);
    set(cells.rightDockOpen, next.open.right);
    set(cells.activeBottomPanel, next.active.bottom);
    set(cells.activeRightPanel, next.active.right);
    set(cells.maximizedDock, next.maximized);
  },
);

export const dockLayoutAtom = atom((get) => layOutDocks(get(dockStateAtom), get(allowedDockTabsAtom)));
