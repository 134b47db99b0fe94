/*
 * Moves the window to the view a tour step asks for and undoes that when the tour ends. The
 * snapshot has to be taken before the first step is synced, and the caller keeps it and hands it
 * back at the end, as nothing is stored here. Sidebar, docks and plain views are written straight
 * to the store, while the hub page and its dialogs are reached through HubLink.
 */
import type { UiViewSync } from '../../shared/guide/uiDocs';
import type { HubDialog } from '../../shared/hubMessages';
import { isSidebarCollapsedAtom, openMenuAtom, showNotificationDrawerAtom } from '../frame/cells';
import { type HubLink, type HubModalState, hubModalStateAtom } from '../hub/hubLink';
import { openVavSettings } from '../settings/opening';
import { dockCellsOf, type WorkbenchView, workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';

/** What a tour may change of the window, as it was before. */
export interface TourSessionSnapshot {
  workbenchView: WorkbenchView;
  isSidebarCollapsed: boolean;
  bottomDockOpen: boolean;
  rightDockOpen: boolean;
  hubDialog: HubDialog | undefined;
}

/**
 * The modes 'edit' and 'closed' have no entry and give undefined, so an open edit dialog is not
 * recorded in a snapshot and counts as no dialog when the tour ends.
 */
const DIALOG_OF_MODE: Partial<Record<HubModalState['mode'], HubDialog>> = {
  new: 'add-project',
  import: 'import-project',
};

/** Brings up the view that a tour's step or a highlighted component needs. */
export function handleSyncTourView(window: WindowContext, hub: HubLink, view: UiViewSync): void {
  const { store, persona } = window;
  const { workbenchView, hubModal } = view;
  store.set(openMenuAtom, null);
  store.set(showNotificationDrawerAtom, false);
  if (view.ensureSidebar) store.set(isSidebarCollapsedAtom, false);
  // 'none' closes the dialog whichever view comes next; an undefined hubModal asks for no closing.
  if (hubModal === 'none') hub.closeProjectDialog();

  // For 'board-doctor' under a persona other than kest-arm no branch changes the view, yet the
  // docks below still open if the step needs them.
  if (workbenchView === 'projects-hub') showHub(window, hub, hubModal === 'none' ? undefined : hubModal);
  else if (workbenchView === 'settings') openVavSettings(window);
  else if (workbenchView !== 'board-doctor') store.set(workbenchViewAtom, workbenchView);
  else if (persona === 'kest-arm') hub.handleSwitchStudioSubView(workbenchView);

  const docks = dockCellsOf(persona);
  if (view.ensureBottomDock) store.set(docks.bottomDockOpen, true);
  if (view.ensureRightDock) store.set(docks.rightDockOpen, true);
}

export function handleTourSessionStart({ store, persona }: WindowContext): TourSessionSnapshot {
  const docks = dockCellsOf(persona);
  return {
    workbenchView: store.get(workbenchViewAtom),
    isSidebarCollapsed: store.get(isSidebarCollapsedAtom),
    bottomDockOpen: store.get(docks.bottomDockOpen),
    rightDockOpen: store.get(docks.rightDockOpen),
    hubDialog: DIALOG_OF_MODE[store.get(hubModalStateAtom).mode],
  };
}

/** Puts the window back as it was before the tour. */
export function handleTourSessionEnd(window: WindowContext, hub: HubLink, before: TourSessionSnapshot): void {
  const { store, persona } = window;
  const { workbenchView } = before;
  const docks = dockCellsOf(persona);
  store.set(isSidebarCollapsedAtom, before.isSidebarCollapsed);
  store.set(docks.bottomDockOpen, before.bottomDockOpen);
  store.set(docks.rightDockOpen, before.rightDockOpen);

  // A dialog comes back only together with the hub view. A snapshot with 'settings' and
  // 'add-project' gives undefined here, so the page's dialog is closed instead.
  const dialog = workbenchView === 'projects-hub' ? before.hubDialog : undefined;
  if (!dialog) hub.closeProjectDialog();
  if (workbenchView === 'projects-hub') showHub(window, hub, dialog);
  else if (workbenchView === 'board-doctor' && persona === 'kest-arm')
    hub.handleSwitchStudioSubView(workbenchView);
  else store.set(workbenchViewAtom, workbenchView);
}

/** A dialog that is asked for starts from its defaults, so one that is open already is not asked for again. */
function showHub({ store }: WindowContext, hub: HubLink, dialog: HubDialog | undefined): void {
  // With mode 'import' and dialog 'import-project' both sides match, so undefined is passed on and
  // the hub view shows without a second request.
  const isOpen = dialog === DIALOG_OF_MODE[store.get(hubModalStateAtom).mode];
  hub.handleOpenProjectHub(isOpen ? undefined : dialog);
}
