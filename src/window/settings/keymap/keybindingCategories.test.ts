/*
 * Checks the grouping against the real list of commands, so adding a command or moving it to
 * another category changes the numbers expected here.
 */
import { expect, test } from 'vitest';
import { DEFAULT_KEYBINDING_COMMANDS } from '../../../shared/keymap/commands';
import { groupByCategory } from './keybindingCategories';

test('every command stands in one group, and only groups with commands have a heading', () => {
  const groups = groupByCategory(DEFAULT_KEYBINDING_COMMANDS);
  // The comparison also fixes the order of the groups.
  expect(groups.map((group) => `${group.label}: ${group.rows.length}`)).toEqual([
    'Workbench: 5',
    'Navigation: 3',
    'Terminal & Panes: 7',
    'Agent & Autopilot: 5',
    'Deploy & Diagnostics: 2',
  ]);
  // With a single command, the other groups must be gone altogether, not present with empty rows.
  const clear = DEFAULT_KEYBINDING_COMMANDS.filter(({ id }) => id === 'workbench.action.terminal.clear');
  expect(groupByCategory(clear)).toEqual([{ label: 'Terminal & Panes', rows: clear }]);
});
