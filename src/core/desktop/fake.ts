import { Listeners } from './listeners';
import type {
  AppWindow,
  Bounds,
  Capturable,
  Desktop,
  DesktopEvents,
  DesktopOptions,
  FrameRef,
  MenuItem,
  PageStream,
  Picture,
  RequestInfo,
  Screen,
  WindowEvents,
  WindowOptions,
  WindowState,
} from './types';

/** A desktop without a browser, for tests: it records what it is told and plays the pages' part on demand. */
export function createFakeDesktop(): FakeDesktop {
  return new FakeDesktop();
}

export class FakeDesktop implements Desktop {
  started: DesktopOptions | undefined;
  menu: MenuItem[] = [];
  clipboard = '';
  /** What `openExternal` was asked to open; `openError` is its answer. */
  opened: string[] = [];
  openError: string | undefined;
  notifications: { title: string; body: string; silent?: boolean; onClick?: () => void }[] = [];
  /** What the next choosers and queries answer. */
  chosenFolder: string | undefined;
  chosenFile: string | undefined;
  sources: Capturable[] = [];
  screenList: Screen[] = [
    {
      id: '1',
      primary: true,
      bounds: { x: 0, y: 0, width: 1920, height: 1080 },
      workArea: { x: 0, y: 0, width: 1920, height: 1040 },
      scaleFactor: 1,
    },
  ];

  #windows: FakeWindow[] = [];
  #events = new Listeners<DesktopEvents>();
  #headers: (request: RequestInfo) => Record<string, string | null> | undefined = () => undefined;
  #newWindow: (url: string, from: FrameRef | undefined) => void = () => {};
  #navigate: (url: string, window: AppWindow) => boolean = () => true;

  async start(options: DesktopOptions): Promise<void> {
    this.started = options;
  }

  async open(options: WindowOptions): Promise<FakeWindow> {
    const window = new FakeWindow(`page-${this.#windows.length + 1}`, options);
    this.#windows.push(window);
    window.on('focus', () => {
      for (const other of this.windows()) if (other !== window) other.blur();
    });
    window.on('closed', () => {
      if (this.windows().length === 0) this.#events.emit('all-closed', undefined);
    });
    window.focus();
    return window;
  }

  windows(): FakeWindow[] {
    return this.#windows.filter((window) => !window.closed);
  }

  focused(): FakeWindow | undefined {
    return this.windows().find((window) => window.focused);
  }

  async screens(): Promise<Screen[]> {
    return this.screenList;
  }

  async quit(): Promise<void> {
    for (const window of this.windows()) await window.close();
  }

  setMenu(menu: MenuItem[]): void {
    this.menu = menu;
  }

  /** Chooses the menu item with this id, as a user would. */
  clickMenu(id: string, window = this.focused()): void {
    const find = (items: MenuItem[]): MenuItem | undefined =>
      items.flatMap((item) => [item, find(item.submenu ?? [])]).find((item) => item?.id === id);
    const item = find(this.menu);
    if (!item?.click) throw new Error(`No menu item to click: ${id}`);
    item.click(window);
  }

  onRequestHeaders(decide: (request: RequestInfo) => Record<string, string | null> | undefined): void {
    this.#headers = decide;
  }

  /** What the application answers for a request of a page. */
  requestHeaders(request: RequestInfo): Record<string, string | null> | undefined {
    return this.#headers(request);
  }

  onNewWindow(listener: (url: string, from: FrameRef | undefined) => void): void {
    this.#newWindow = listener;
  }

  tryNewWindow(url: string, from?: FrameRef): void {
    this.#newWindow(url, from);
  }

  onNavigate(decide: (url: string, window: AppWindow) => boolean): void {
    this.#navigate = decide;
  }

  /** A page tries to leave for another address; answers whether it went. */
  tryNavigate(url: string, window: FakeWindow): boolean {
    const allowed = this.#navigate(url, window);
    if (allowed) window.navigate(url);
    return allowed;
  }

  on<K extends keyof DesktopEvents>(event: K, listener: (info: DesktopEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }

  emit<K extends keyof DesktopEvents>(event: K): void {
    this.#events.emit(event, undefined);
  }

  async chooseFolder(): Promise<string | undefined> {
    return this.chosenFolder;
  }

  async chooseFile(): Promise<string | undefined> {
    return this.chosenFile;
  }

  notify(options: { title: string; body: string; silent?: boolean; onClick?: () => void }): boolean {
    this.notifications.push(options);
    return true;
  }

  async writeClipboard(text: string): Promise<void> {
    this.clipboard = text;
  }

  async openExternal(urlOrPath: string): Promise<string | undefined> {
    this.opened.push(urlOrPath);
    return this.openError;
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
  url: string;
  title: string;
  icon: string | undefined;
  focused = false;
  currentState: WindowState;
  currentBounds: Bounds;
  acceleratorsSuppressed = false;
  /** Events told to the page, in order. */
  sent: { name: string; args: unknown[] }[] = [];
  /** Text that streams brought to the page, by "name id". */
  streamed = new Map<string, string>();

  #requests = new Map<string, (args: unknown[], from: FrameRef) => unknown>();
  #messages = new Map<string, (args: unknown[], from: FrameRef) => void>();
  #events = new Listeners<WindowEvents>();

  constructor(
    readonly id: string,
    readonly options: WindowOptions,
  ) {
    this.url = options.url;
    this.title = options.title ?? '';
    this.icon = options.icon;
    this.currentState = options.startMinimized ? 'minimized' : 'normal';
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

  async requestFrom(from: FrameRef, name: string, ...args: unknown[]): Promise<unknown> {
    const handler = this.#requests.get(name);
    if (!handler) throw new Error(`No handler for "${name}"`);
    return handler(args, from);
  }

  tell(name: string, ...args: unknown[]): void {
    this.#messages.get(name)?.(args, this.frame());
  }

  tellFrom(from: FrameRef, name: string, ...args: unknown[]): void {
    this.#messages.get(name)?.(args, from);
  }

  navigate(url: string): void {
    this.url = url;
    this.#events.emit('navigated', { url });
  }

  emit<K extends keyof WindowEvents>(event: K, info: WindowEvents[K]): void {
    this.#events.emit(event, info);
  }

  focus(): void {
    if (this.focused) return;
    this.focused = true;
    this.#events.emit('focus', undefined);
  }

  blur(): void {
    if (!this.focused) return;
    this.focused = false;
    this.#events.emit('blur', undefined);
  }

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
      write: (text) => void this.streamed.set(key, (this.streamed.get(key) ?? '') + text),
      onDrain: () => {},
      close: () => {},
    };
  }

  async bounds(): Promise<Bounds> {
    return this.currentBounds;
  }

  async setBounds(bounds: Partial<Bounds>): Promise<void> {
    this.currentBounds = { ...this.currentBounds, ...bounds };
  }

  async contentSize(): Promise<{ width: number; height: number }> {
    return { width: this.currentBounds.width, height: this.currentBounds.height };
  }

  async state(): Promise<WindowState> {
    return this.currentState;
  }

  async show(): Promise<void> {
    if (this.currentState === 'minimized') this.currentState = 'normal';
    this.focus();
  }

  async minimize(): Promise<void> {
    this.currentState = 'minimized';
    this.blur();
  }

  async setFullscreen(on: boolean): Promise<void> {
    this.currentState = on ? 'fullscreen' : 'normal';
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setIcon(dataUrl: string): void {
    this.icon = dataUrl;
  }

  async reload(): Promise<void> {
    this.navigate(this.url);
  }

  async openTools(): Promise<void> {}

  async zoom(): Promise<void> {}

  async capture(area: Bounds): Promise<Picture> {
    return { png: Uint8Array.of(1), width: area.width, height: area.height };
  }

  suppressAccelerators(on: boolean): void {
    this.acceleratorsSuppressed = on;
  }

  async close(): Promise<void> {
    if (this.closed) return;
    this.blur();
    this.closed = true;
    this.#events.emit('closed', undefined);
  }

  on<K extends keyof WindowEvents>(event: K, listener: (info: WindowEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }
}
