/*
 * Drives one browser window and its page through a session of the browser's debugging protocol.
 * The constructor subscribes to the page's events first, then installs the scripts while the blank
 * page is up, and only then puts the wanted address in its place. While `isBlank` holds, what the
 * page and the layer send is dropped; afterwards it goes to the application's handlers, to the
 * layer's worlds or to the host. Closing is a round trip: `close` asks the browser, and `end`,
 * called from outside, marks the window closed and emits the event that `close` waits for.
 */
import { Listeners } from '../listeners';
import type { PageMessage } from '../page/port';
import type { KeyRule, LayerCommands, LayerMessage } from '../page/types';
import type { Session } from '../protocol/connection';
import { within } from '../timeLimit';
import type {
  AppWindow,
  Bounds,
  FrameRef,
  PageStream,
  WindowEvents,
  WindowOptions,
  WindowState,
} from '../types';
import { followConsole } from './consoleMessages';
import { followFrames, type World } from './frameSessions';
import type { FrameTree } from './frameTree';
import { LayerWorlds } from './layerWorlds';
import { PageKeys } from './pageKeys';
import { PageMessages } from './pageMessages';
import { capturePage } from './pagePicture';
import { installPageScripts } from './pageScripts';
import { WindowFrame } from './windowFrame';

/**
 * With CLOSE_LIMIT_MS spent twice, a page that hangs can hold `close` for 3 + 10 + 10 = 23
 * seconds, besides the time the browser takes to answer Target.closeTarget.
 */
const REST_LIMIT_MS = 3_000;
const CLOSE_LIMIT_MS = 10_000;
const CLIPBOARD_LIMIT_MS = 5_000;
/**
 * Adds an entry only where there is just one: length 1 becomes 2, and a reload then finds 2 and
 * adds none.
 */
const HISTORY = `if (history.length === 1) history.pushState(null, '')`;

/** What a window tells of itself to the desktop. */
export interface WindowHost {
  /**
   * Comes only on a change, when `window.focused` already has its new value and before the
   * window's own focus or blur event.
   */
  focusChanged(window: PageWindow): void;
  newWindow(url: string, from: FrameRef | undefined): void;
  layerMessage(message: LayerMessage, window: PageWindow): void;
}

export interface PageWindowParts {
  id: string;
  session: Session;
  browser: Session;
  frames: FrameTree;
  /** What the window shows until it is ready for its own page. */
  blankPage: string;
  options: WindowOptions;
  host: WindowHost;
}

/** One application window and the page in it. */
export class PageWindow implements AppWindow {
  readonly id: string;
  closed = false;
  focused = false;
  title: string;

  #parts: PageWindowParts;
  #session: Session;
  #place: WindowFrame;
  #keys: PageKeys;
  #suppressed = false;
  #keyRules: KeyRule[] = [];
  #closing = false;
  #events = new Listeners<WindowEvents>();
  #messages = new PageMessages();
  #layer = new LayerWorlds();

  constructor(parts: PageWindowParts) {
    const { id, session, browser, frames, options } = parts;
    this.id = id;
    this.title = options.title ?? '';
    this.#parts = parts;
    this.#session = session;
    this.#place = new WindowFrame(browser, id, options.minSize);
    this.#keys = new PageKeys(session, this.#layer);
    // The window's id is also the id of its main frame; `url` and `isBlank` read this entry, so it
    // has to be there before events arrive.
    frames.add(id, { parentId: undefined, url: '' });
    this.#followPage();
    // A window that is closed meanwhile needs no page.
    this.#load().catch(() => {});
  }

  get url(): string {
    return this.#parts.frames.url(this.id);
  }

  /** The page that was asked for has not begun yet. */
  get isBlank(): boolean {
    return this.url === '' || this.url === this.#parts.blankPage;
  }

  handle(name: string, handler: (args: unknown[], from: FrameRef) => unknown): void {
    this.#messages.handle(name, handler);
  }

  listen(name: string, handler: (args: unknown[], from: FrameRef) => void): void {
    this.#messages.listen(name, handler);
  }

  async send(name: string, ...args: unknown[]): Promise<void> {
    if (this.closed) throw new Error('The window is closed');
    await this.#messages.send(name, args);
  }

  stream(name: string, id: string): PageStream {
    return this.#messages.stream(name, id);
  }

  bounds(): Promise<Bounds> {
    return this.#place.bounds();
  }

  /**
   * The place as last read, not as last asked for: `setBounds` leaves it alone, and it is empty
   * until a first reading.
   */
  get lastBounds(): Partial<Bounds> {
    return this.#place.lastBounds;
  }

  setBounds(bounds: Partial<Bounds>): Promise<void> {
    return this.#place.setBounds(bounds);
  }

  async contentSize(): Promise<{ width: number; height: number }> {
    const { cssLayoutViewport } = await this.#session.send('Page.getLayoutMetrics');
    return { width: cssLayoutViewport.clientWidth, height: cssLayoutViewport.clientHeight };
  }

  state(): Promise<WindowState> {
    return this.#place.state();
  }

  async show(): Promise<void> {
    await this.#place.restore();
    await this.#session.send('Page.bringToFront');
  }

  minimize(): Promise<void> {
    return this.#place.setState('minimized');
  }

  setFullscreen(on: boolean): Promise<void> {
    return this.#place.setState(on ? 'fullscreen' : 'normal');
  }

  setTitle(title: string): void {
    // Kept, because each new document of the page starts without it and gets it again when its
    // layer reports ready.
    this.title = title;
    this.command('setTitle', title);
  }

  async reload({ ignoreCache = false } = {}): Promise<void> {
    await this.#session.send('Page.reload', { ignoreCache });
  }

  async openTools(): Promise<void> {
    await this.#parts.browser.send('Target.openDevTools', { targetId: this.id });
  }

  zoom(step: -1 | 0 | 1): Promise<void> {
    return this.#keys.zoom(step);
  }

  /** Carries out an editing command where the focus is. */
  edit(command: string): Promise<void> {
    return this.#keys.edit(command);
  }

  async capture(area: Bounds, maxWidth?: number) {
    if ((await this.state()) === 'minimized')
      throw new Error('The window is minimized. Restore it, then capture again.');
    return capturePage(this.#session, area, maxWidth);
  }

  setKeyRules(rules: KeyRule[]): void {
    this.#keyRules = rules;
    this.#layer.setKeys(this.#suppressed ? [] : rules);
  }

  suppressAccelerators(on: boolean): void {
    this.#suppressed = on;
    // Passes the same rules through again, so that `setKeyRules` sends an empty list or the full
    // one, as the switch now stands.
    this.setKeyRules(this.#keyRules);
  }

  /** Has the layer's script do something in the page; a page that is just going away need not. */
  command<K extends keyof LayerCommands>(name: K, ...args: Parameters<LayerCommands[K]>): void {
    this.#layer.call(name, ...args).catch(() => {});
  }

  /** Works without the focus too, which the browser otherwise asks for. */
  async writeClipboard(text: string): Promise<void> {
    await this.#session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    const written = this.#layer.call('writeClipboard', text);
    // The emulation is switched off after a failure or the time limit too, or the page would go on
    // behaving as if it had the focus.
    await within(CLIPBOARD_LIMIT_MS, written, 'The clipboard').finally(() =>
      this.#session.send('Emulation.setFocusEmulationEnabled', { enabled: false }),
    );
  }

  async close(): Promise<void> {
    if (this.closed) return;
    this.#closing = true;
    // Listens before anything is sent, so that an end during the waits below is not missed.
    const closed = new Promise<void>((resolve) => this.on('closed', () => resolve()));
    // An open question of the page would hold it up.
    this.#answerDialog(false);
    // The browser gives a page half a second for its last messages: not enough for one that is busy.
    const atRest = this.#session.send('Runtime.evaluate', { expression: '0' });
    await within(REST_LIMIT_MS, atRest, 'The page').catch(() => {});
    // Not awaited: only the 'closed' event tells that the window is gone, and a busy page may hold
    // up the answer.
    this.#session.send('Page.close').catch(() => {});
    await within(CLOSE_LIMIT_MS, closed, 'Closing the window').catch(async () => {
      // The page hangs: without its consent, and without its last messages.
      await this.#parts.browser.send('Target.closeTarget', { targetId: this.id }).catch(() => {});
      // Gives up quietly: `close` resolves even if the window has not ended by then.
      await within(CLOSE_LIMIT_MS, closed, 'Closing the window').catch(() => {});
    });
  }

  on<K extends keyof WindowEvents>(event: K, listener: (info: WindowEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }

  /** The browser has closed the window, or lost it; everything that its page sent has arrived. */
  end({ isLost = false } = {}): void {
    if (this.closed) return;
    // Set before any listener runs, so a second `end` returns at once and `send` already refuses.
    // A blur, if due, comes before 'closed', and 'lost' after it.
    this.closed = true;
    this.setFocused(false);
    this.#messages.close();
    this.#events.emit('closed', undefined);
    if (isLost) this.#events.emit('lost', undefined);
  }

  setFocused(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.#parts.host.focusChanged(this);
    this.#events.emit(focused ? 'focus' : 'blur', undefined);
  }

  frame(frameId: string): FrameRef {
    const { frames } = this.#parts;
    // A path of one id gives depth 0, the main frame; a frame directly inside it has a path of two
    // and depth 1.
    const depth = frames.path(frameId).length - 1;
    return { window: this, frameId, isMain: depth === 0, depth, url: frames.url(frameId) };
  }

  async #load(): Promise<void> {
    const { url, bounds = {}, startMinimized, bridge } = this.#parts.options;
    const place = async () => {
      if (Object.keys(bounds).length > 0) await this.#place.setBounds(bounds);
      if (startMinimized) await this.#place.setState('minimized');
    };
    // Both must be done before the wanted page is asked for: the installed scripts run only in
    // documents that begin after them.
    await Promise.all([installPageScripts(this.#session, bridge), place()]);
    await this.#blankShown();
    // The blank page leaves no entry to go back to.
    const expression = `location.replace(${JSON.stringify(url)})`;
    await this.#session.send('Runtime.evaluate', { expression });
  }

  async #blankShown(): Promise<void> {
    // Subscribed before the tree is asked for; the other way round, a navigation between the two
    // would go unseen and the wait might never end.
    const shown = new Promise<void>((resolve) => {
      this.#session.on('Page.frameNavigated', () => resolve());
    });
    const { frameTree } = await this.#session.send('Page.getFrameTree');
    if (frameTree.frame.url !== this.#parts.blankPage) await shown;
  }

  #followPage(): void {
    const session = this.#session;
    followFrames(session, this.#parts.frames, {
      fromPage: (message, frameId, world) => this.#receiveFromPage(message, this.frame(frameId), world),
      fromLayer: (message, frameId, world) => this.#receiveFromLayer(message, this.frame(frameId), world),
    });
    followConsole(session, (message) => this.#events.emit('console', message));
    session.on('Runtime.executionContextsCleared', () => this.#messages.leaveDocument());
    session.on('Page.loadEventFired', () => {
      if (this.isBlank) return;
      // From now on the console's messages name their line.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 1 }).catch(() => {});
      // A window with nothing to go back to can be closed by any script, also of a page in a frame.
      session.send('Runtime.evaluate', { expression: HISTORY }).catch(() => {});
      this.#events.emit('loaded', undefined);
    });
    // With a minimum of 800 by 600, a window in the normal state that is dragged to 700 by 650
    // grows back to 800 by 650.
    session.on('Page.frameResized', () => this.#place.keepMinimum());
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.id || this.isBlank) return;
      // A failed load gives both events, 'load-failed' first; frames inside the page give neither.
      if (frame.unreachableUrl) this.#events.emit('load-failed', { url: frame.unreachableUrl });
      this.#events.emit('navigated', { url: frame.url });
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // Accepting a beforeunload question lets the page go; any other dialog is dismissed. Outside
      // of closing, dialogs are left alone here.
      if (this.#closing) this.#answerDialog(type === 'beforeunload');
    });
    session.on('Inspector.targetCrashed', () => this.#events.emit('crashed', undefined));
  }

  #receiveFromPage(message: PageMessage, from: FrameRef, world: World): void {
    if (this.isBlank) return;
    if ('ready' in message) this.#messages.connect(world);
    else this.#messages.receive(message, from);
  }

  #receiveFromLayer(message: LayerMessage, from: FrameRef, world: World): void {
    if (this.isBlank) return;
    if ('ready' in message) {
      this.#layer.add(world, from.isMain);
      // Each frame's world is added, but title and icon belong to the main page, so frames inside
      // it stop here.
      if (!from.isMain) return;
      const { icon } = this.#parts.options;
      if (this.title) this.command('setTitle', this.title);
      if (icon) this.command('setIcon', icon);
    } else if ('entered' in message) {
      this.#noteBounds();
    } else if ('focus' in message) {
      this.#noteBounds();
      // A frame may have given the focus back to the page that holds it.
      if (from.isMain || message.focus) this.setFocused(message.focus);
      else this.command('reportFocus');
    } else if ('newWindow' in message) {
      this.#parts.host.newWindow(message.newWindow, from);
    } else {
      this.#parts.host.layerMessage(message, this);
    }
  }

  /** Whoever moved the window has come back to its page. */
  #noteBounds(): void {
    // Reading the bounds stores them in `lastBounds`, which is all that is wanted here; if the
    // window has gone, the failed reading is dropped.
    this.bounds().catch(() => {});
  }

  #answerDialog(accept: boolean): void {
    this.#session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
  }
}
