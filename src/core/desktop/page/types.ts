/** From the layer's own script, which runs in every frame out of the page's sight, to the application. */
export type LayerMessage =
  | { ready: true }
  | { focus: boolean }
  | { entered: true }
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
