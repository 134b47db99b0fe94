import { atom } from 'jotai';
import { ALL_STATUS_BAR_ITEMS } from '../../../shared/settings/optionalItems';
import { sectionOf, settingsAtom } from '../../state/settings';

export const DEFAULT_STATUS_BAR_ITEMS = ALL_STATUS_BAR_ITEMS.map((item) => item.id);

/** The items that the user wants to see. */
export const statusBarItemsAtom = atom((get): readonly string[] => {
  const items = sectionOf(get(settingsAtom), 'workbench').status_bar_items;
  return Array.isArray(items) ? items.filter((item) => typeof item === 'string') : DEFAULT_STATUS_BAR_ITEMS;
});

export const visibleStatusBarItemsAtom = atom((get) => new Set(get(statusBarItemsAtom)));
