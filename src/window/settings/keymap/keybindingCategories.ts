import type { CommandCategory } from '../../../shared/keymap/commands';
import { t } from '../../../shared/language';

/** The groups in which the keymap lists its commands. */
export const KEYBINDING_CATEGORIES: readonly { id: CommandCategory; labelKey: string }[] = [
  { id: 'workbench', labelKey: 'keymap.category.workbench' },
  { id: 'navigation', labelKey: 'keymap.category.navigation' },
  { id: 'terminal', labelKey: 'keymap.category.terminal' },
  { id: 'agent', labelKey: 'keymap.category.agent' },
  { id: 'debug', labelKey: 'keymap.category.debug' },
];

/** Rows under the heading of their group; a group without rows has none. */
export function groupByCategory<Row extends { category: CommandCategory }>(
  rows: readonly Row[],
): { label: string; rows: Row[] }[] {
  return KEYBINDING_CATEGORIES.map(({ id, labelKey }) => ({
    label: t(labelKey),
    rows: rows.filter((row) => row.category === id),
  })).filter((group) => group.rows.length > 0);
}
