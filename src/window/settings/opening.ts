import { atom } from 'jotai';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';

export const DESKTOP_HIDDEN_SETTINGS_CATEGORIES: ReadonlySet<string> = new Set(['hardware', 'toolchains']);

/** The category that the settings screen shows, or "all". */
export const activeSettingsCategoryAtom = atom('workbench');
const askedCategoryAtom = atom('workbench');

/** Asked again for the same category, an open screen stays where the user has gone since. */
export function openVavSettings({ store, persona }: WindowContext, wanted = 'workbench'): void {
  const isHidden = persona === 'kest-desktop' && DESKTOP_HIDDEN_SETTINGS_CATEGORIES.has(wanted);
  const category = isHidden ? 'workbench' : wanted;
  if (store.get(workbenchViewAtom) === 'settings' && store.get(askedCategoryAtom) === category) return;
  store.set(askedCategoryAtom, category);
  store.set(activeSettingsCategoryAtom, category);
  store.set(workbenchViewAtom, 'settings');
}

/** The keys that open the settings, or the page of the keys, also close what they have opened. */
export function toggleVavSettings(window: WindowContext, category: 'workbench' | 'keybindings'): void {
  const { store } = window;
  const showsKeys = store.get(askedCategoryAtom) === 'keybindings';
  const isShown = store.get(workbenchViewAtom) === 'settings' && showsKeys === (category === 'keybindings');
  if (isShown) store.set(workbenchViewAtom, 'coding-area');
  else openVavSettings(window, category);
}
