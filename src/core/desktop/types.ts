/**
 * The desktop layer: application windows, pages and system services on top of the user's installed browser.
 * It knows nothing of the application that uses it.
 */

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Screen {
  id: string;
  primary: boolean;
  bounds: Bounds;
  workArea: Bounds;
  scaleFactor: number;
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export interface DesktopOptions {
  /** Folder of the browser profile: window storage, cache. */
  profileDir: string;
  className: string;
  /** Colour of a window until its page is there. */
  background?: string;
  /** Windows that nobody sees; also so where there is no display. */
  headless?: boolean;
  remoteDebuggingPort?: number;
}

export interface WindowOptions {
  url: string;
  title?: string;
  /** Icon as a data address. */
  icon?: string;
  bounds?: Partial<Bounds>;
  minSize?: { width: number; height: number };
  startMinimized?: boolean;
  /** Script that builds the page's bridge object; see `BridgePort` for what it is given. */
  bridge: string;
}

/** Who sent a message or a request: a frame of a window. */
export interface FrameRef {
  window: AppWindow;
  frameId: string;
  isMain: boolean;
  /** 0 for the main frame, 1 for the frames that it holds itself, and so on. */
  depth: number;
  url: string;
}

export interface RequestInfo {
  url: string;
  method: string;
  /** Absent when no window's frame asked, such as a worker. */
  frame?: FrameRef;
  isSubFrameDocument: boolean;
  headers: Record<string, string>;
}

/** Text that flows to a page as fast as the page takes it, such as terminal output. */
export interface PageStream {
  write(text: string): void;
  /** Characters handed over and not yet taken by the page. */
  readonly waiting: number;
  /** Called after each part that the page has taken. */
  onDrain(listener: () => void): void;
  close(): void;
}

export interface WindowEvents {
  focus: undefined;
  blur: undefined;
  loaded: undefined;
  'load-failed': { url: string };
  /** The main frame shows another document: everything the old page had subscribed to is gone. */
  navigated: { url: string };
  crashed: undefined;
  console: { level: string; text: string; source: string; line: number };
  closed: undefined;
  /** Follows `closed` when the browser failed. `Desktop.open` waits until it runs again. */
  lost: undefined;
}

export interface AppWindow {
  readonly id: string;
  readonly closed: boolean;
  readonly url: string;
  readonly title: string;
  readonly focused: boolean;
  /** Answers the page's requests of this name. An error reaches the page with its text. */
  handle(name: string, handler: (args: unknown[], from: FrameRef) => unknown): void;
  listen(name: string, handler: (args: unknown[], from: FrameRef) => void): void;
  /** Tells the page; messages arrive in the order sent. Rejects when the page is gone. */
  send(name: string, ...args: unknown[]): Promise<void>;
  stream(name: string, id: string): PageStream;
  bounds(): Promise<Bounds>;
  /** Where it was last seen, also after its end. */
  readonly lastBounds: Partial<Bounds>;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  contentSize(): Promise<{ width: number; height: number }>;
  state(): Promise<WindowState>;
  /** Restores, raises and focuses. */
  show(): Promise<void>;
  minimize(): Promise<void>;
  setFullscreen(on: boolean): Promise<void>;
  setTitle(title: string): void;
  reload(): Promise<void>;
  openTools(): Promise<void>;
  zoom(step: -1 | 0 | 1): Promise<void>;
  /** PNG of a part of the page; no wider than `maxWidth` pixels. Fails when the window shows nothing. */
  capture(area: Bounds, maxWidth?: number): Promise<Picture>;
  suppressAccelerators(on: boolean): void;
  close(): Promise<void>;
  on<K extends keyof WindowEvents>(event: K, listener: (info: WindowEvents[K]) => void): () => void;
}

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'minimize'
  | 'close'
  | 'quit';

export interface MenuItem {
  id?: string;
  label?: string;
  role?: MenuRole;
  /** Such as "Control+Shift+N". */
  accelerator?: string;
  separator?: boolean;
  enabled?: boolean;
  submenu?: MenuItem[];
  click?: (window: AppWindow | undefined) => void;
}

export interface Picture {
  png: Uint8Array;
  width: number;
  height: number;
}

export interface Capturable {
  /** Begins with "screen:" or "window:". */
  id: string;
  name: string;
  /** A picture of it that fits into the given size; undefined when it shows nothing, as a minimised or covered window. */
  capture(limit: { width: number; height: number }): Promise<Picture | undefined>;
}

/** Buttons of the chooser that is drawn in the page where the system has none. */
export interface ChooserLabels {
  choose: string;
  cancel: string;
}

export interface DesktopEvents {
  'all-closed': undefined;
  /** On macOS: the user clicked the dock's icon while no window was open. */
  activated: undefined;
  /** The user chose to quit. When nobody listens, the desktop quits by itself. */
  'quit-asked': undefined;
  /** Somebody else closed the browser, or it fails again and again. */
  'browser-gone': undefined;
}

export interface Desktop {
  start(options: DesktopOptions): Promise<void>;
  /**
   * Resolves when the window stands, before the first script of its page runs: handlers that are registered
   * at once miss nothing. `loaded` and `load-failed` tell how the page fares.
   */
  open(options: WindowOptions): Promise<AppWindow>;
  windows(): AppWindow[];
  focused(): AppWindow | undefined;
  screens(): Promise<Screen[]>;
  /** Closes each window, so that its last messages arrive, then the browser. */
  quit(): Promise<void>;
  setMenu(menu: MenuItem[]): void;
  /**
   * Headers to set on a loopback request of a page, whatever letter case the page used for them; null takes
   * one away, undefined leaves the request as it is.
   */
  onRequestHeaders(decide: (request: RequestInfo) => Record<string, string | null> | undefined): void;
  /** New windows are always refused; the address is reported. */
  onNewWindow(listener: (url: string, from: FrameRef | undefined) => void): void;
  /** Answer false to refuse a main-frame navigation. */
  onNavigate(decide: (url: string, window: AppWindow) => boolean): void;
  on<K extends keyof DesktopEvents>(event: K, listener: (info: DesktopEvents[K]) => void): () => void;
  chooseFolder(options: {
    title: string;
    start?: string;
    parent?: AppWindow;
    labels?: ChooserLabels;
  }): Promise<string | undefined>;
  chooseFile(options: {
    title: string;
    filters?: { name: string; extensions: string[] }[];
    parent?: AppWindow;
    labels?: ChooserLabels;
  }): Promise<string | undefined>;
  /** False when the system shows no notifications. */
  notify(options: { title: string; body: string; silent?: boolean; onClick?: () => void }): boolean;
  writeClipboard(text: string): Promise<void>;
  /** Opens a web address or a file with the system's program for it; answers the error text, if any. */
  openExternal(urlOrPath: string): Promise<string | undefined>;
  /** Every screen and every window of the system, the application's own too. */
  captureSources(): Promise<Capturable[]>;
  /** The framework is the browser that shows the windows, by the name of its program. */
  versions(): { framework: string; webEngine: string; scriptRuntime: string; scriptEngine: string };
}

/** What the bridge script finds in its scope as `port`; it must not leave the script's closure. */
export interface BridgePort {
  request(name: string, args: unknown[]): Promise<unknown>;
  tell(name: string, args: unknown[]): void;
  subscribe(name: string, listener: (...args: unknown[]) => void): () => void;
  /** The listener's promise is the acknowledgement: the next part of the stream waits for it. */
  stream(name: string, listener: (id: string, text: string) => Promise<void> | void): () => void;
}
