import { atom } from 'jotai';
import { settingsAtom, workbenchList } from '../../state/settings';

/** The items that the user wants to see. */
export const statusBarItemsAtom = atom((get) => workbenchList(get(settingsAtom), 'status_bar_items'));

export const visibleStatusBarItemsAtom = atom((get) => new Set(get(statusBarItemsAtom)));
