/*
 * Checks what the window writes to the audit log, with a fake core that turns each entry into one
 * line of text. Atoms are set in steps, and after each step the collected lines are compared and
 * emptied.
 */
import { expect, test } from 'vitest';
import type { OperationAuditEntry } from '../../shared/audit';
import { isAboutOpenAtom, isGuidePanelOpenAtom, isSidebarCollapsedAtom } from '../frame/cells';
import { HUB_MODAL_CLOSED, hubModalStateAtom } from '../hub/hubLink';
import { bottomDockOpenAtom, workbenchViewAtom } from '../state/cells';
import { testWindow } from '../state/testWindow';
import { auditChanges } from './audit';
import { activePanelOverviewAtom } from './layers';

test('views, docks and dialogs are noted as they change, a step of several changes as a whole', async () => {
  const notes: string[] = [];
  // An entry without a target or detail gives a shorter line, for empty parts are left out.
  const recordOperationAudit = ({ view, action, targetId, detail }: OperationAuditEntry) =>
    notes.push([view, action, targetId, detail].filter(Boolean).join(' | '));
  const { window } = testWindow({ core: { recordOperationAudit } });
  const { store } = window;
  const noted = async () => {
    // Changes are noted in a microtask after the step, so the test lets that pass first.
    await Promise.resolve();
    // Empties the list as well, so each expectation sees its own step alone.
    return notes.splice(0);
  };

  // Set before auditing begins, yet expected as an opened dialog.
  store.set(isAboutOpenAtom, true);
  auditChanges(window);
  expect(await noted()).toEqual([
    'coding-area | view.init | coding-area',
    'coding-area | dialog.open | about',
  ]);

  // The notes follow the order of the comparison, not of these calls. The overview leaves none.
  store.set(bottomDockOpenAtom, true);
  store.set(isSidebarCollapsedAtom, true);
  store.set(isAboutOpenAtom, false);
  store.set(isGuidePanelOpenAtom, true);
  store.set(activePanelOverviewAtom, 'dock');
  expect(await noted()).toEqual([
    'coding-area | dock.toggle | sidebar | closed',
    'coding-area | dock.toggle | bottom-dock | open',
    'coding-area | dialog.open | pelm-guide',
    'coding-area | dialog.close | about',
  ]);

  // The stay in the settings falls within one step, so it goes unnoted.
  store.set(workbenchViewAtom, 'settings');
  store.set(workbenchViewAtom, 'projects-hub');
  store.set(hubModalStateAtom, { open: true, mode: 'new' });
  expect(await noted()).toEqual([
    'projects-hub | view.switch | projects-hub | coding-area -> projects-hub',
    'projects-hub | hub-modal.open | new',
  ]);
  store.set(hubModalStateAtom, HUB_MODAL_CLOSED);
  expect(await noted()).toEqual(['projects-hub | hub-modal.close | closed']);
});
