import type { PageWindow } from '../pages/pageWindow';
import type { MenuItem } from '../types';
import { describeMenu, type MenuData } from './menuData';
import { ROLES } from './roles';

/** One menu for all windows: drawn in the page when asked for, its keys matched there. */
export class ApplicationMenu {
  #data: MenuData = describeMenu([]);

  constructor(private readonly quit: () => void) {}

  set(menu: MenuItem[], windows: PageWindow[]): void {
    this.#data = describeMenu(menu);
    for (const window of windows) this.attach(window);
  }

  attach(window: PageWindow): void {
    window.setKeyRules(this.#data.keys);
  }

  toggle(window: PageWindow): void {
    window.command('toggleMenu', this.#data.entries);
  }

  choose(command: number, window: PageWindow): void {
    const item = this.#data.items[command];
    if (item?.click) item.click(window);
    else if (item?.role === 'quit') this.quit();
    else if (item?.role) ROLES[item.role](window).catch(() => {});
  }
}
