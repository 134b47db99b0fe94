/*
 * Builds the bar and its lists from the entries on every opening and puts them into an overlay,
 * which hands each key to `#onKey` while it is open. Which list is open is kept in the elements
 * themselves, in `ariaExpanded` and `hidden`, and `#open` sets both together. Mouse and keyboard
 * both go through `#open`; choosing an item closes the overlay and posts the item's command.
 */
import { isOnMac } from './keys';
import { element, Overlay } from './overlay';
import type { MenuEntry, Post } from './types';

interface Menu {
  title: HTMLButtonElement;
  list: HTMLElement;
}

/** The application's menu, drawn in the page: a bar along the top edge that opens one list at a time. */
export class MenuBar {
  #overlay = new Overlay((event) => this.#onKey(event));
  #menus: Menu[] = [];

  constructor(private readonly post: Post) {}

  toggle(entries: MenuEntry[]): void {
    if (this.#overlay.isOpen) this.#overlay.close();
    else this.#show(entries);
  }

  #show(entries: MenuEntry[]): void {
    this.#menus = entries.map((entry, index) => this.#menu(entry, index));
    const bar = element('div', { className: 'bar panel', role: 'menubar' });
    bar.append(...this.#menus.map(({ title, list }) => element('div', { className: 'menu' }, title, list)));
    const backdrop = element('div', { className: 'backdrop', onmousedown: () => this.#overlay.close() });
    this.#overlay.show(STYLE, backdrop, bar);
    // The focus stays on the bar, whatever is clicked.
    bar.addEventListener('mousedown', (event) => event.preventDefault());
    // On a Mac, Option is touched while typing: the bar takes the keyboard there with the first arrow key.
    if (!isOnMac()) this.#menus[0]?.title.focus();
  }

  #menu(entry: MenuEntry, index: number) {
    const title = element('button', { textContent: entry.label, role: 'menuitem', ariaExpanded: 'false' });
    title.onclick = () => (title.ariaExpanded === 'true' ? this.#open(undefined) : this.#open(index));
    title.onmouseenter = () => {
      // Hovering switches lists once one is open; with all closed it opens nothing.
      if (this.#menus.some((menu) => menu.title.ariaExpanded === 'true')) this.#open(index);
    };
    const list = element('div', { className: 'list panel', role: 'menu', hidden: true });
    list.append(...entry.submenu.map((item) => this.#item(item)));
    return { title, list };
  }

  #item({ label, keys, separator, enabled, command }: MenuEntry): HTMLElement {
    if (separator) return element('hr', {});
    const item = element('button', { role: 'menuitem', disabled: !enabled }, label);
    item.append(element('span', { className: 'keys', textContent: keys }));
    item.onmouseenter = () => item.focus();
    item.onclick = () => {
      // Closing comes first because it gives the focus back to the page, where the command should
      // find it.
      this.#overlay.close();
      this.post({ command });
    };
    return item;
  }

  #open(index: number | undefined): void {
    // With `undefined` no index matches, so every list closes and the focus stays where it is.
    for (const [i, { title, list }] of this.#menus.entries()) {
      title.ariaExpanded = String(i === index);
      list.hidden = i !== index;
      if (i === index) title.focus();
    }
  }

  #onKey(event: KeyboardEvent): boolean {
    // True keeps a key from the page. This comes before the Mac check, so that Alt does not close
    // the bar there.
    if (event.key === 'Alt') return true;
    if (isOnMac() && !this.#menus.some(hasFocus)) {
      if (!/^(?:Arrow|Escape$)/.test(event.key)) {
        this.#overlay.close();
        return false;
      }
      this.#menus[0]?.title.focus();
    }
    // Returns before `preventDefault`, so that the browser still clicks the focused button.
    if (event.key === 'Enter' || event.key === ' ') return true;
    event.preventDefault();
    const openIndex = this.#menus.findIndex(({ list }) => !list.hidden);
    const focused = this.#menus.findIndex(hasFocus);
    if (event.key === 'Escape' && !event.repeat) this.#stepBack(openIndex);
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      // Wraps at both ends: of three menus, left from 0 gives `at(-1)`, the last, and right from 2
      // gives 3 % 3 = 0.
      const next = this.#menus.at((focused + (event.key === 'ArrowRight' ? 1 : -1)) % this.#menus.length);
      if (openIndex >= 0 && next) this.#open(this.#menus.indexOf(next));
      else next?.title.focus();
    }
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      // The list must be visible before `#walk`, since a hidden button takes no focus.
      if (openIndex < 0) this.#open(focused);
      this.#walk(this.#menus[focused]?.list, event.key === 'ArrowDown' ? 1 : -1);
    }
    return true;
  }

  /** First the list closes, then the bar. */
  #stepBack(openIndex: number): void {
    const open = this.#menus[openIndex];
    // Has to happen before the list is hidden, or the focused item would vanish and take the focus
    // with it.
    open?.title.focus();
    if (open) this.#open(undefined);
    else this.#overlay.close();
  }

  #walk(list: HTMLElement | undefined, step: 1 | -1): void {
    const items = [...(list?.querySelectorAll<HTMLElement>('button:enabled') ?? [])];
    const current = items.findIndex((item) => item.matches(':focus'));
    // Without a focused item, down gives (-1 + 1) = 0, the first. Up would give -2, the last but
    // one, hence the case of its own. An empty list gives NaN, and `at` then finds nothing.
    const next = current < 0 && step < 0 ? -1 : (current + step) % items.length;
    items.at(next)?.focus();
  }
}

/**
 * Asks the elements, because `document.activeElement` shows just the host of a closed shadow root.
 */
const hasFocus = ({ title, list }: Menu) => title.matches(':focus') || list.matches(':focus-within');

const STYLE = `
  .backdrop { position: fixed; inset: 0; }
  .bar {
    position: fixed; inset: 0 0 auto; display: flex; align-items: center; gap: 2px; padding: 3px 6px;
    min-height: var(--menu-bar-height, 0); border-width: 0 0 1px; border-radius: 0; box-shadow: none;
  }
  .menu { position: relative; }
  .list { position: absolute; top: calc(100% + 4px); inset-inline-start: 0; min-width: 220px; padding: 5px; }
  .list button { display: flex; width: 100%; justify-content: space-between; gap: 32px; }
  .keys { opacity: 0.6; }
  hr { margin: 5px 8px; border: 0; border-top: 1px solid light-dark(#e3e5e9, #3d4148); }
`;
