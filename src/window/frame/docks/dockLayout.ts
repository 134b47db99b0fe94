import type { DockTab, DockZone } from '../../../shared/workspace';

/** Everything that decides which parts of the coding workspace show. */
export interface DockState {
  /** The coding workspace is the view that shows. */
  isOnScreen: boolean;
  /** The user wants the terminals beside an open dock. */
  terminals: boolean;
  placement: Readonly<Record<DockTab, DockZone>>;
  open: Readonly<Record<DockZone, boolean>>;
  active: Readonly<Record<DockZone, DockTab>>;
  /** The zone that fills the stage. */
  maximized: DockZone | null;
}

export interface DockLayoutView {
  tabs: Record<DockZone, DockTab[]>;
  active: Record<DockZone, DockTab>;
  showTerminals: boolean;
  show: Record<DockZone, boolean>;
}

/** What shows, given the tabs that the active project allows. */
export function layOutDocks(state: DockState, allowed: readonly DockTab[]): DockLayoutView {
  const tabsIn = (zone: DockZone) => allowed.filter((tab) => state.placement[tab] === zone);
  const tabs = { bottom: tabsIn('bottom'), right: tabsIn('right') };
  const activeIn = (zone: DockZone, fallback: DockTab) =>
    tabs[zone].includes(state.active[zone]) ? state.active[zone] : (tabs[zone][0] ?? fallback);
  const isOpen = (zone: DockZone) => state.open[zone] && tabs[zone].length > 0;
  return {
    tabs,
    active: { bottom: activeIn('bottom', 'deploy'), right: activeIn('right', 'preview') },
    showTerminals: state.maximized === null && (state.terminals || (!isOpen('bottom') && !isOpen('right'))),
    show: {
      bottom: isOpen('bottom') && state.maximized !== 'right',
      right: isOpen('right') && state.maximized !== 'bottom',
    },
  };
}

export function isDockPanelVisible(state: DockState, allowed: readonly DockTab[], tab: DockTab): boolean {
  const view = layOutDocks(state, allowed);
  const zone = state.placement[tab];
  return state.isOnScreen && view.show[zone] && view.active[zone] === tab;
}

export function openPanel(state: DockState, allowed: readonly DockTab[], tab: DockTab): DockState {
  if (!allowed.includes(tab)) return state;
  const zone = state.placement[tab];
  return {
    ...state,
    isOnScreen: true,
    maximized: state.maximized === zone ? zone : null,
    active: { ...state.active, [zone]: tab },
    open: { ...state.open, [zone]: true },
  };
}

export function collapseZone(state: DockState, allowed: readonly DockTab[], zone: DockZone): DockState {
  const other = otherZone(zone);
  const otherShows = state.open[other] && allowed.some((tab) => state.placement[tab] === other);
  return {
    ...state,
    maximized: state.maximized === zone ? null : state.maximized,
    open: { ...state.open, [zone]: false },
    terminals: state.terminals || !otherShows,
  };
}

/** Moves a tab and follows it; the zone that it leaves closes. */
export function movePanel(
  state: DockState,
  allowed: readonly DockTab[],
  tab: DockTab,
  zone: DockZone,
): DockState {
  const source = state.placement[tab];
  if (source === zone) return state;
  const staying = allowed.find((other) => other !== tab && state.placement[other] === source);
  return {
    ...state,
    placement: { ...state.placement, [tab]: zone },
    maximized: null,
    active: { ...state.active, [source]: staying ?? state.active[source], [zone]: tab },
    open: { ...state.open, [source]: false, [zone]: true },
  };
}

/** A switch of the status bar: shows a panel, or puts it away when it shows already. */
export function handleToggleCodingPanel(
  state: DockState,
  allowed: readonly DockTab[],
  panel: 'terminals' | DockTab,
): DockState {
  if (panel === 'terminals') return toggleTerminals(state, allowed);
  if (isDockPanelVisible(state, allowed, panel)) return collapseZone(state, allowed, state.placement[panel]);
  return openPanel(state, allowed, panel);
}

function toggleTerminals(before: DockState, allowed: readonly DockTab[]): DockState {
  const state = { ...before, isOnScreen: true };
  const { showTerminals, show, tabs } = layOutDocks(state, allowed);
  if (state.maximized !== null || !showTerminals) return { ...state, maximized: null, terminals: true };
  if (show.bottom || show.right) return { ...state, terminals: false };
  // Something has to remain on the stage.
  const zone = (['right', 'bottom'] as const).find((candidate) => tabs[candidate].length > 0);
  if (!zone) return state;
  return { ...state, terminals: false, open: { ...state.open, [zone]: true } };
}

export function toggleMaximized(state: DockState, zone: DockZone): DockState {
  return { ...state, maximized: state.maximized === zone ? null : zone };
}

/** The keyboard's switch of a whole zone. */
export function toggleZone(state: DockState, zone: DockZone): DockState {
  return {
    ...state,
    isOnScreen: true,
    maximized: state.maximized === zone ? null : state.maximized,
    open: { ...state.open, [zone]: !state.open[zone] },
  };
}

const otherZone = (zone: DockZone): DockZone => (zone === 'bottom' ? 'right' : 'bottom');
