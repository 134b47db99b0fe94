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
  showTerminalsPane: boolean;
  showBottomDockPane: boolean;
  showRightDockPane: boolean;
  /** Terminals, bottom dock or both. */
  showCenterColumn: boolean;
}

/** What shows, given the tabs that the active project allows. */
export function layOutDocks(state: DockState, allowed: readonly DockTab[]): DockLayoutView {
  const tabsIn = (zone: DockZone) => allowed.filter((tab) => state.placement[tab] === zone);
  const tabs = { bottom: tabsIn('bottom'), right: tabsIn('right') };
  const activeIn = (zone: DockZone, fallback: DockTab) =>
    tabs[zone].includes(state.active[zone]) ? state.active[zone] : (tabs[zone][0] ?? fallback);
  const isOpen = (zone: DockZone) => state.open[zone] && tabs[zone].length > 0;
  // A project may have none of the tabs in the zone that fills the stage for another.
  const filling = state.maximized && isOpen(state.maximized) ? state.maximized : null;
  const showTerminalsPane = !filling && (state.terminals || (!isOpen('bottom') && !isOpen('right')));
  const showBottomDockPane = isOpen('bottom') && filling !== 'right';
  return {
    tabs,
    active: { bottom: activeIn('bottom', 'deploy'), right: activeIn('right', 'preview') },
    showTerminalsPane,
    showBottomDockPane,
    showRightDockPane: isOpen('right') && filling !== 'bottom',
    showCenterColumn: showTerminalsPane || showBottomDockPane,
  };
}

export function isDockPanelVisibleOnStage(
  state: DockState,
  allowed: readonly DockTab[],
  tab: DockTab,
): boolean {
  const view = layOutDocks(state, allowed);
  const zone = state.placement[tab];
  const showsZone = zone === 'bottom' ? view.showBottomDockPane : view.showRightDockPane;
  return state.isOnScreen && showsZone && view.active[zone] === tab;
}

export function openCodingPanel(state: DockState, allowed: readonly DockTab[], tab: DockTab): DockState {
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

export function handleCollapseDockZone(
  state: DockState,
  allowed: readonly DockTab[],
  zone: DockZone,
): DockState {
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
export function handleMovePanelToZone(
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
  if (isDockPanelVisibleOnStage(state, allowed, panel))
    return handleCollapseDockZone(state, allowed, state.placement[panel]);
  return openCodingPanel(state, allowed, panel);
}

function toggleTerminals(before: DockState, allowed: readonly DockTab[]): DockState {
  const state = { ...before, isOnScreen: true };
  const { tabs, ...shown } = layOutDocks(state, allowed);
  if (!shown.showTerminalsPane) return { ...state, maximized: null, terminals: true };
  if (shown.showBottomDockPane || shown.showRightDockPane) return { ...state, terminals: false };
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

export const otherZone = (zone: DockZone): DockZone => (zone === 'bottom' ? 'right' : 'bottom');
