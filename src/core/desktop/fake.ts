/*
 * Keeps a desktop and its windows in memory, with no browser behind them. `open` makes a
 * `FakeWindow` and ties its focus to that of the others, so that one window at a time holds it.
 * Application code registers functions with `handle` and `listen`; a test then runs them through
 * `request`, `requestFrom` and `tell`, which have to come after the registration. What goes the
 * other way gathers in `sent` and `streamed`, and state changes such as focus or closing reach the
 * listeners added with `on`.
 */
import { Listeners } from './listeners';
import type {
  AppWindow,
  Bounds,
  Capturable,
  Desktop,
  FrameRef,
  MenuItem,
  PageStream,
  Picture,
  Screen,
  WindowEvents,
  WindowOptions,
  WindowState,
} from './types';

/** A desktop without a browser, for tests: it records what it is told and plays the pages' part on demand. */
export function createFakeDesktop(): FakeDesktop {
  return new FakeDesktop();
}

const BOUNDS = { x: 0, y: 0, width: 1920, height: 1080 };
const SCREEN: Screen = { id: '1', primary: true, bounds: BOUNDS, workArea: BOUNDS, scaleFactor: 1 };

export class FakeDesktop implements Desktop {
  menu: MenuItem[] = [];
  clipboard = '';
  /** What `openExternal` was asked to open. */
  opened: string[] = [];
  notifications: Parameters<Desktop['notify']>[0][] = [];
  /** What can be captured. */
  sources: Capturable[] = [];
  /**
   * Closed windows stay in here, so the length only grows and no id is given twice: after "page-1"
   * is closed, the next window is "page-2".
   */
  #windows: FakeWindow[] = [];

  async start(): Promise<void> {}

  async open(options: WindowOptions): Promise<FakeWindow> {
    const window = new FakeWindow(`page-${this.#windows.length + 1}`, options);
    this.#windows.push(window);
    // Must be in place before the first `focus()` below, or a new window would take the focus
    // while the former one still claimed it.
    window.on('focus', () => {
      for (const other of this.windows()) if (other !== window) other.blur();
    });
    window.focus();
    return window;
  }

  /**
   * Gives a new array of the open windows, in the order in which they were opened.
   */
  windows(): FakeWindow[] {
    return this.#windows.filter((window) => !window.closed);
  }

  focused(): FakeWindow | undefined {
    return this.windows().find((window) => window.focused);
  }

  async screens(): Promise<Screen[]> {
    return [SCREEN];
  }

  async quit(): Promise<void> {
    // One after the other: each window has told its listeners of the closing before the next one
    // begins.
    for (const window of this.windows()) await window.close();
  }

  setMenu(menu: MenuItem[]): void {
    this.menu = menu;
  }

  onRequestHeaders(): void {}

  onNewWindow(): void {}

  onNavigate(): void {}

  on(): () => void {
    return () => {};
  }

  async chooseFolder(): Promise<undefined> {}

  async chooseFile(): Promise<undefined> {}

  notify(notification: Parameters<Desktop['notify']>[0]): boolean {
    this.notifications.push(notification);
    return true;
  }

  async writeClipboard(text: string): Promise<void> {
    this.clipboard = text;
  }

  async openExternal(urlOrPath: string): Promise<undefined> {
    this.opened.push(urlOrPath);
  }

  async captureSources(): Promise<Capturable[]> {
    return this.sources;
  }

  versions() {
    return { framework: '1', webEngine: '2', scriptRuntime: '3', scriptEngine: '4' };
  }
}

export class FakeWindow implements AppWindow {
  closed = false;
  readonly url: string;
  title: string;
  focused = false;
  currentBounds: Bounds;
  /** Events told to the page, in order. */
  sent: { name: string; args: unknown[] }[] = [];
  /** Text that streams brought to the page, by "name id". */
  streamed = new Map<string, string>();

  #requests = new Map<string, (args: unknown[], from: FrameRef) => unknown>();
  #messages = new Map<string, (args: unknown[], from: FrameRef) => void>();
  #events = new Listeners<WindowEvents>();

  constructor(
    readonly id: string,
    options: WindowOptions,
  ) {
    this.url = options.url;
    this.title = options.title ?? '';
    // Given bounds win over the defaults one by one: `{ width: 800 }` leads to 0, 0, 800, 800.
    this.currentBounds = { x: 0, y: 0, width: 1280, height: 800, ...options.bounds };
  }

  /** The window's own page, or with `changes` a frame that pretends or differs. */
  frame(changes: Partial<FrameRef> = {}): FrameRef {
    return { window: this, frameId: this.id, isMain: true, depth: 0, url: this.url, ...changes };
  }

  /** The page asks the application, as it would through its bridge. */
  async request(name: string, ...args: unknown[]): Promise<unknown> {
    return this.requestFrom(this.frame(), name, ...args);
  }

  /**
   * Being async, it turns a missing handler and a handler that throws alike into a rejected
   * promise.
   */
  async requestFrom(from: FrameRef, name: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.#requests.get(name);
    if (!handler) throw new Error(`No handler for "${name}"`);
    return handler(args, from);
  }

  /**
   * Unlike a request, a message that nobody listens for is dropped in silence. The handler runs
   * before this returns, and what it throws reaches the caller.
   */
  tell(name: string, ...args: unknown[]): void {
    this.#messages.get(name)?.(args, this.frame());
  }

  focus(): void {
    // A window that has the focus already tells nothing, so listeners hear of changes only.
    if (this.focused) return;
    this.focused = true;
    this.#events.emit('focus', undefined);
  }

  blur(): void {
    if (!this.focused) return;
    this.focused = false;
    this.#events.emit('blur', undefined);
  }

  /**
   * There is one handler for each name: a later one replaces the earlier.
   */
  handle(name: string, handler: (args: unknown[], from: FrameRef) => unknown): void {
    this.#requests.set(name, handler);
  }

  listen(name: string, handler: (args: unknown[], from: FrameRef) => void): void {
    this.#messages.set(name, handler);
  }

  async send(name: string, ...args: unknown[]): Promise<void> {
    if (this.closed) throw new Error('The window is closed');
    this.sent.push({ name, args });
  }

  stream(name: string, id: string): PageStream {
    const key = `${name} ${id}`;
    return {
      waiting: 0,
      // Pieces are joined in order: writing "a" and then "b" leaves "ab". Streams with the same
      // name and id add to the same text.
      write: (text) => void this.streamed.set(key, (this.streamed.get(key) ?? '') + text),
      onDrain: () => {},
      close: () => {},
    };
  }

  get lastBounds(): Bounds {
    return this.currentBounds;
  }

  async bounds(): Promise<Bounds> {
    return this.currentBounds;
  }

  async setBounds(bounds: Partial<Bounds>): Promise<void> {
    // Makes a new object, so bounds that were handed out earlier keep their values.
    this.currentBounds = { ...this.currentBounds, ...bounds };
  }

  async contentSize(): Promise<{ width: number; height: number }> {
    return { width: this.currentBounds.width, height: this.currentBounds.height };
  }

  async state(): Promise<WindowState> {
    return 'normal';
  }

  async show(): Promise<void> {
    this.focus();
  }

  async minimize(): Promise<void> {
    this.blur();
  }

  async setFullscreen(): Promise<void> {}

  setTitle(title: string): void {
    this.title = title;
  }

  async reload(): Promise<void> {
    // Only the event is played: `url`, `sent` and `streamed` stay as they were.
    this.#events.emit('navigated', { url: this.url });
  }

  async openTools(): Promise<void> {}

  async zoom(): Promise<void> {}

  async capture(area: Bounds): Promise<Picture> {
    return { png: Uint8Array.of(1), width: area.width, height: area.height };
  }

  suppressAccelerators(): void {}

  async close(): Promise<void> {
    if (this.closed) return;
    // Before `closed` is set, so that a focused window tells "blur" first and "closed" last. No
    // other window gets the focus in its place.
    this.blur();
    // Set before the event, so that listeners no longer find this window in `windows()`.
    this.closed = true;
    this.#events.emit('closed', undefined);
  }

  on<K extends keyof WindowEvents>(event: K, listener: (info: WindowEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }
}
