/*
 * Notes changes of view, docks and dialogs, and clicks on marked controls, in the core's audit
 * log. One derived atom gathers the state that counts, and after a change the new snapshot is
 * compared with the last one to make the events. Changes and clicks leave through the same
 * function, which adds the view and the defaults.
 */
import { atom } from 'jotai';
import type { OperationAuditEntry } from '../../shared/audit';
import { isSidebarCollapsedAtom } from '../frame/cells';
import { dockStateAtom } from '../frame/docks/dockCells';
import { hubModalStateAtom } from '../hub/hubLink';
import { afterChange } from '../state/afterChange';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { openDialogsAtom } from './openDialogs';

// The window's share of the audit log, from which the guide learns what the user has just done.

type AuditEvent = Pick<OperationAuditEntry, 'action' | 'targetId' | 'detail'> & { category?: 'navigation' };

const auditedAtom = atom((get) => {
  const { open } = get(dockStateAtom);
  return {
    view: get(workbenchViewAtom),
    hubModal: get(hubModalStateAtom).mode,
    docks: { sidebar: !get(isSidebarCollapsedAtom), 'bottom-dock': open.bottom, 'right-dock': open.right },
    // The core notes an overview, and the hub's dialog has an event of its own.
    dialogs: get(openDialogsAtom).filter((id) => id !== 'panel-overview' && !id.startsWith('hub-')),
  };
});

type Audited = ReturnType<typeof auditedAtom.read>;

export function auditChanges(window: WindowContext): void {
  const { store } = window;
  // Dialogs start out empty, so the first comparison reports those that are already open. View,
  // docks and hub dialog start as they are and give no event.
  let before: Audited = { ...store.get(auditedAtom), dialogs: [] };
  const compare = () => {
    const now = store.get(auditedAtom);
    for (const event of eventsBetween(before, now)) emitAuditEvent(window, event);
    // Must follow the loop, or the next comparison would repeat these events.
    before = now;
  };
  emitAuditEvent(window, { category: 'navigation', action: 'view.init', targetId: before.view });
  compare();
  afterChange(store, [auditedAtom], compare);
}

/**
 * An opened dialog comes before a closed one when both fall into the same step.
 */
function* eventsBetween(before: Audited, now: Audited): Generator<AuditEvent> {
  if (now.view !== before.view) {
    const detail = `${before.view} -> ${now.view}`;
    yield { category: 'navigation', action: 'view.switch', targetId: now.view, detail };
  }
  // Going from one open mode straight to another gives a single open event, with no close between.
  if (now.hubModal !== before.hubModal) {
    yield {
      action: now.hubModal === 'closed' ? 'hub-modal.close' : 'hub-modal.open',
      targetId: now.hubModal,
    };
  }
  for (const targetId of ['sidebar', 'bottom-dock', 'right-dock'] as const) {
    const isOpen = now.docks[targetId];
    if (isOpen !== before.docks[targetId]) {
      yield { action: 'dock.toggle', targetId, detail: isOpen ? 'open' : 'closed' };
    }
  }
  for (const targetId of now.dialogs) {
    if (!before.dialogs.includes(targetId)) yield { action: 'dialog.open', targetId };
  }
  for (const targetId of before.dialogs) {
    if (!now.dialogs.includes(targetId)) yield { action: 'dialog.close', targetId };
  }
}

/** The library of the split panes has marks of its own, which name nothing that people know. */
const MARKED = '[data-tour-target], [data-testid]:not([data-testid^="split-view-"])';

export function auditClick(window: WindowContext, { target }: Event): void {
  // A click often lands on an icon inside a button, so the nearest marked ancestor counts. A click
  // outside such elements is not noted.
  const control = target instanceof Element ? target.closest(MARKED) : null;
  const targetId = control?.getAttribute('data-tour-target') || control?.getAttribute('data-testid');
  if (targetId) emitAuditEvent(window, { action: 'control.click', targetId });
}

function emitAuditEvent({ store, core }: WindowContext, event: AuditEvent): void {
  // The event is spread last, so its "navigation" replaces "ui". The view is read now, so a switch
  // is filed under the view it leads to.
  core.recordOperationAudit({ view: store.get(workbenchViewAtom), category: 'ui', status: 'info', ...event });
}
