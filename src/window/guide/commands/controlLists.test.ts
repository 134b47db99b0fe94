import { expect, test } from 'vitest';
import type { GuideUiScope } from '../../../shared/guide/commands';
import { type ControlList, listControls } from './controlLists';

/**
 * Fills the list up to the limit and marks it truncated beyond that. Every control carries its
 * scope, by which the test counts it later.
 */
const list = (scope: string, count: number, limit = 80): ControlList => ({
  scope,
  truncated: count > limit,
  controls: Array(Math.min(count, limit)).fill({ ref: '', role: '', label: '', scope, focusable: true }),
});

const modal = (count: number) => list('dialog:about', count);
const hub = (count: number) => list('iframe', count);
const hubDialog = list('iframe:dialog:project', 5);

type Page = { modal?: ControlList; workbench: number; hub?: ControlList };

// In the last row the dialog takes 10 of 80 places; half of the remaining 70 is kept for the hub
// page, so the workbench gets 35 and the hub 35.
test.each<[GuideUiScope, Page, string, number[], boolean]>([
  ['auto', { workbench: 100, hub: hub(30) }, 'workbench+iframe', [50, 30], true],
  ['auto', { workbench: 20, hub: hub(80) }, 'workbench+iframe', [20, 60], true],
  ['auto', { workbench: 20, hub: hub(0) }, 'workbench', [20], false],
  ['auto', { workbench: 20, hub: hubDialog }, 'iframe:dialog:project', [5], false],
  ['auto', { modal: modal(3), workbench: 20, hub: hubDialog }, 'dialog:about', [3], false],
  ['dialog', { workbench: 20, hub: hub(9) }, 'dialog:none', [0], false],
  ['workbench', { workbench: 20, hub: hubDialog }, 'workbench', [20], false],
  ['workbench', { modal: modal(3), workbench: 20, hub: hub(9) }, 'workbench', [20], false],
  ['all', { modal: modal(90), workbench: 20, hub: hub(9) }, 'dialog:about', [80], true],
  [
    'all',
    { modal: modal(10), workbench: 90, hub: hub(80) },
    'dialog:about+workbench+iframe',
    [10, 35, 35],
    true,
  ],
])('case %#: the scope "%s" shares its 80 places', async (asked, page, scope, counts, truncated) => {
  const { modal } = page;
  const answer = await listControls(asked, {
    modal: modal && (() => modal),
    workbench: (limit) => list('workbench', page.workbench, limit),
    hub: async () => page.hub,
  });
  const countOf = (name: string) => answer.controls.filter((control) => control.scope === name).length;
  expect([answer.scope, scope.split('+').map(countOf), answer.truncated]).toEqual([scope, counts, truncated]);
});
