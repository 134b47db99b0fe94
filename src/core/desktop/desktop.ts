import { BrowserProcess } from './browser/browserProcess';
import { findBrowser } from './browser/machine';
import { Listeners } from './listeners';
import { openRequestGate } from './pages/requestGate';
import { WindowKeeper } from './pages/windowKeeper';
import type {
  AppWindow,
  CaptureSourceInfo,
  Desktop,
  DesktopEvents,
  DesktopOptions,
  FrameRef,
  MenuItem,
  RequestInfo,
  Screen,
  WindowOptions,
} from './types';

/** The desktop on the user's installed browser. */
export function createDesktop(): Desktop {
  return new BrowserDesktop();
}

class BrowserDesktop implements Desktop {
  #events = new Listeners<DesktopEvents>();
  #running: { browser: BrowserProcess; keeper: WindowKeeper; options: DesktopOptions } | undefined;
  #quitting = false;
  #headers: (request: RequestInfo) => Record<string, string | null> | undefined = () => undefined;
  #newWindow: (url: string, from: FrameRef | undefined) => void = () => {};
  #mayNavigate: (url: string, window: AppWindow) => boolean = () => true;

  async start(options: DesktopOptions): Promise<void> {
    const program = options.browser ?? findBrowser();
    if (!program) throw new Error('No Chromium, Chrome or Edge is installed');
    const browser = await BrowserProcess.start(program, options);
    const keeper = new WindowKeeper(browser.connection, {
      newWindow: (url, from) => this.#newWindow(url, from),
      closed: () => {
        if (keeper.windows.length === 0) this.#events.emit('all-closed', undefined);
      },
    });
    this.#running = { browser, keeper, options };
    void browser.exited.then(() => this.#browserEnded(keeper));
    await Promise.all([
      keeper.start(),
      openRequestGate(browser.connection.browser, {
        windowOfFrame: (frameId) => keeper.windowOfFrame(frameId),
        headers: (request) => this.#headers(request),
        mayNavigate: (url, window) => this.#mayNavigate(url, window),
      }),
    ]);
  }

  async open(options: WindowOptions): Promise<AppWindow> {
    const { keeper, browser } = this.#started();
    return keeper.expect(options, (url) => browser.openAppWindow(url));
  }

  windows(): AppWindow[] {
    return this.#running?.keeper.windows ?? [];
  }

  focused(): AppWindow | undefined {
    return this.windows().find((window) => window.focused);
  }

  async screens(): Promise<Screen[]> {
    return [];
  }

  async quit(): Promise<void> {
    if (!this.#running) return;
    const { browser } = this.#running;
    this.#quitting = true;
    await Promise.all(this.windows().map((window) => window.close()));
    await browser.connection.browser.send('Browser.close').catch(() => {});
    await browser.exited;
  }

  setMenu(_menu: MenuItem[]): void {}

  onRequestHeaders(decide: (request: RequestInfo) => Record<string, string | null> | undefined): void {
    this.#headers = decide;
  }

  onNewWindow(listener: (url: string, from: FrameRef | undefined) => void): void {
    this.#newWindow = listener;
  }

  onNavigate(decide: (url: string, window: AppWindow) => boolean): void {
    this.#mayNavigate = decide;
  }

  on<K extends keyof DesktopEvents>(event: K, listener: (info: DesktopEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }

  async chooseFolder(): Promise<string | undefined> {
    return undefined;
  }

  async chooseFile(): Promise<string | undefined> {
    return undefined;
  }

  notify(): boolean {
    return false;
  }

  async writeClipboard(): Promise<void> {}

  async openExternal(): Promise<string | undefined> {
    return 'Not available';
  }

  async captureSources(): Promise<CaptureSourceInfo[]> {
    return [];
  }

  versions() {
    return {
      framework: 'unknown',
      webEngine: this.#running?.browser.product.replace(/^\w+\//, '') ?? 'unknown',
      scriptRuntime: process.versions.node,
      scriptEngine: this.#running?.browser.scriptEngine ?? 'unknown',
    };
  }

  #started() {
    if (!this.#running) throw new Error('The desktop has not been started');
    return this.#running;
  }

  #browserEnded(keeper: WindowKeeper): void {
    for (const window of keeper.windows) window.end();
    if (!this.#quitting) this.#events.emit('browser-gone', undefined);
  }
}
