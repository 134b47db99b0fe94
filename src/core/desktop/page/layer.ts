import { showChooser } from './chooser';
import { guardKeys } from './keys';
import { guardLinks } from './links';
import { MenuBar } from './menuBar';
import type { LayerCommands, Post } from './types';

export function startLayer(names: { binding: string; commands: string }): void {
  const raw: unknown = Reflect.get(window, names.binding);
  if (typeof raw !== 'function') return;
  const post: Post = (message) => raw(JSON.stringify(message));
  const menuBar = new MenuBar(post);
  const commands: LayerCommands = {
    ...guardKeys(post),
    setTitle: (title) =>
      whenParsed(() => {
        document.title = title;
      }),
    setIcon: (address) => whenParsed(() => setIcon(address)),
    toggleMenu: (entries) => menuBar.toggle(entries),
    notify(id, title, options) {
      new Notification(title, options).onclick = () => post({ notificationClicked: id });
    },
    showChooser: (view) => showChooser(view, post),
    writeClipboard: (text) => navigator.clipboard.writeText(text),
    reportFocus: () => post({ focus: document.hasFocus() }),
  };
  Reflect.set(window, names.commands, commands);
  guardLinks(post);
  guardContextMenu();
  post({ ready: true });
  followFocus(commands.reportFocus);
  // Perhaps from the window's frame, by which it was moved: nothing else tells of that. No word of the focus: a busy
  // page that has just lost it would claim it again.
  document.addEventListener('mouseenter', () => post({ entered: true }));
}

/** Earlier, the page's own title and icon would follow and win. */
function whenParsed(act: () => void): void {
  if (document.readyState !== 'loading') act();
  else document.addEventListener('DOMContentLoaded', act, { once: true });
}

function setIcon(address: string): void {
  const link = document.querySelector<HTMLLinkElement>('link[rel=icon]') ?? document.createElement('link');
  link.rel = 'icon';
  link.href = address;
  document.head.append(link);
}

/** Where the page has no menu of its own, the browser's is of use in text fields only. */
function guardContextMenu(): void {
  window.addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath();
    const isField = target instanceof HTMLElement && (target.isContentEditable || target.matches(FIELDS));
    if (!isField) event.preventDefault();
  });
}

const FIELDS = 'input, textarea';

/**
 * A page keeps the focus while one of its frames has it: its own blur may mean no more than that. One that gets the
 * focus back meanwhile can still seem to be without it for a moment, which nothing would put right.
 */
function followFocus(report: () => void): void {
  let blurred: ReturnType<typeof setTimeout> | undefined;
  report();
  window.addEventListener('focus', () => {
    clearTimeout(blurred);
    report();
  });
  window.addEventListener('blur', () => {
    blurred = setTimeout(report);
  });
}
