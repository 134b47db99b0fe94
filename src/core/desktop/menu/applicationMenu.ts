/*
 * Turns the menu into entries, keys and items once, in `set`, and shares the result with all
 * windows. The keys go to each window at once, the entries only when `toggle` is called. A choice
 * comes back as a number, which `choose` looks up in the items of the latest menu.
 */
import type { PageWindow } from '../pages/pageWindow';
import type { MenuItem, MenuRole } from '../types';
import { describeMenu, type MenuData } from './menuData';

/** One menu for all windows: drawn in the page when asked for, its keys matched there. */
export class ApplicationMenu {
  #data: MenuData = describeMenu([]);

  constructor(private readonly quit: () => void) {}

  set(menu: MenuItem[], windows: PageWindow[]): void {
    this.#data = describeMenu(menu);
    // Windows that are not in this list need an `attach` of their own to get the keys.
    for (const window of windows) this.attach(window);
  }

  attach(window: PageWindow): void {
    window.setKeyRules(this.#data.keys);
  }

  toggle(window: PageWindow): void {
    window.command('toggleMenu', this.#data.entries);
  }

  choose(command: number, window: PageWindow): void {
    // A number without an item gives undefined, and then nothing happens.
    const item = this.#data.items[command];
    // An item's own `click` goes before its role, so an item with both runs `click` alone.
    if (item?.click) item.click(window);
    else if (item?.role === 'quit') this.quit();
    else if (item?.role) ROLES[item.role](window).catch(() => {});
  }
}

/** Menu items that the desktop carries out by itself; quitting is the application's affair. */
const ROLES: Record<Exclude<MenuRole, 'quit'>, (window: PageWindow) => Promise<unknown>> = {
  undo: (window) => window.edit('undo'),
  redo: (window) => window.edit('redo'),
  cut: (window) => window.edit('cut'),
  copy: (window) => window.edit('copy'),
  paste: (window) => window.edit('paste'),
  pasteAndMatchStyle: (window) => window.edit('pasteAndMatchStyle'),
  delete: (window) => window.edit('delete'),
  selectAll: (window) => window.edit('selectAll'),
  reload: (window) => window.reload(),
  forceReload: (window) => window.reload({ ignoreCache: true }),
  toggleDevTools: (window) => window.openTools(),
  resetZoom: (window) => window.zoom(0),
  zoomIn: (window) => window.zoom(1),
  zoomOut: (window) => window.zoom(-1),
  // Asks for the state at the moment of the choice: "fullscreen" leads to false, any other state
  // to true.
  togglefullscreen: async (window) => window.setFullscreen((await window.state()) !== 'fullscreen'),
  minimize: (window) => window.minimize(),
  close: (window) => window.close(),
};
