import { atom } from 'jotai';
import { DEFAULT_SETTINGS_JSON } from '../../../shared/settings/defaults';
import { sectionOf, settingsAtom } from '../../state/settings';

export const DEFAULT_TERMINAL_CARD_ITEMS: readonly string[] =
  DEFAULT_SETTINGS_JSON.workbench.terminal_card_items;

/** What the user wants to see on every terminal card. */
export const terminalCardItemsAtom = atom((get): readonly string[] => {
  const items = sectionOf(get(settingsAtom), 'workbench').terminal_card_items;
  return Array.isArray(items)
    ? items.filter((item) => typeof item === 'string')
    : DEFAULT_TERMINAL_CARD_ITEMS;
});
