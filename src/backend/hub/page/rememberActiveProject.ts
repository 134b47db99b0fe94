import type { createStore } from 'jotai';
import { activeProjectIdAtom } from './state';

const KEY = 'hub.active-project';

/** The window loads this page anew for each of its views; the active project stays the same. */
export function rememberActiveProject(store: ReturnType<typeof createStore>): void {
  try {
    const storage = window.sessionStorage;
    store.set(activeProjectIdAtom, storage.getItem(KEY) ?? '');
    store.sub(activeProjectIdAtom, () => storage.setItem(KEY, store.get(activeProjectIdAtom)));
  } catch {
    // Browsers may refuse storage to a page in a frame.
  }
}
