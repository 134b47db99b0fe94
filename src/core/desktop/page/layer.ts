import { showChooser } from './chooser';
import { guardContextMenu } from './contextMenu';
import { followFocus } from './focus';
import { guardKeys } from './keys';
import { guardLinks } from './links';
import { MenuBar } from './menuBar';

/** From the layer's own script, which runs in every frame out of the page's sight, to the application. */
export type LayerMessage =
  | { ready: true }
  | { focus: boolean }
  | { newWindow: string }
  | { command: number }
  | { menuAsked: true }
  | { notificationClicked: number }
  | { browse: string }
  | { chosen: string | null };

export type Post = (message: LayerMessage) => void;

export interface KeyStroke {
  /** As in the page's key events, in lower case. */
  key: string;
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
}

export interface KeyRule extends KeyStroke {
  command: number;
}

export interface MenuEntry {
  label: string;
  keys: string;
  separator: boolean;
  enabled: boolean;
  command: number;
  submenu: MenuEntry[];
}

export interface ChooserView {
  title: string;
  folder: string;
  parent: string;
  entries: { name: string; path: string; isFolder: boolean }[];
  /** A file is wanted, not a folder. */
  files: boolean;
  labels: { choose: string; cancel: string };
}

/** What the application can have this script do; all of it runs in the window's own page, the keys in each frame. */
export interface LayerCommands {
  setKeys(keys: KeyRule[]): void;
  /** The next key is for the browser itself: the page must not see it. */
  letNextKeyThrough(): void;
  setTitle(title: string): void;
  setIcon(address: string): void;
  toggleMenu(entries: MenuEntry[]): void;
  notify(id: number, title: string, options: NotificationOptions): void;
  showChooser(view: ChooserView | null): void;
  writeClipboard(text: string): Promise<void>;
  reportFocus(): void;
}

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
