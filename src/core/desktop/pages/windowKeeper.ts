import type { Connection } from '../protocol/connection';
import { within } from '../timeLimit';
import type { WindowOptions } from '../types';
import { FrameTree } from './frameTree';
import { PageWindow, type WindowHost } from './pageWindow';

/** Long, since a slow machine under load may need most of it, and giving up can end the application. */
const OPEN_LIMIT_MS = 120_000;
const FRAME_LIMIT_MS = 2_000;
/** The developer tools are a page too. */
const TOOLS = 'devtools://';

interface BlankWindow {
  sessionId: string;
  targetId: string;
}

export interface KeeperHost extends WindowHost {
  opened(window: PageWindow): void;
  closed(window: PageWindow): void;
}

/**
 * Knows the windows that the application asked for, and closes every other. A window comes up with a blank page, is
 * prepared and only then shows its own: so nothing in it runs too early.
 */
export class WindowKeeper {
  #windows = new Map<string, PageWindow>();
  #idOfSession = new Map<string, string>();
  #frames = new FrameTree();
  #blank: BlankWindow[] = [];
  #waiting = new Set<(window: BlankWindow) => void>();

  /** `onTheWay`: the browser comes up with a blank window of its own. */
  constructor(
    private readonly connection: Connection,
    private readonly blankPage: string,
    private onTheWay: boolean,
    private readonly host: KeeperHost,
  ) {}

  get windows(): PageWindow[] {
    return [...this.#windows.values()];
  }

  async start(): Promise<void> {
    const { browser } = this.connection;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, url } }) => {
      if (url === this.blankPage) this.#blankOpened({ sessionId, targetId });
      else if (!url.startsWith(TOOLS)) this.#refuse(sessionId, targetId, url).catch(() => {});
    });
    browser.on('Target.detachedFromTarget', ({ sessionId }) => this.#closed(sessionId));
    await browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  /** `openBlank` makes the browser show a window with the blank page. */
  async open(options: WindowOptions, openBlank: () => Promise<void>): Promise<PageWindow> {
    const { sessionId, targetId } = this.#blank.shift() ?? (await this.#nextBlank(openBlank));
    const window = new PageWindow({
      id: targetId,
      session: this.connection.session(sessionId),
      browser: this.connection.browser,
      frames: this.#frames,
      blankPage: this.blankPage,
      options,
      host: this.host,
    });
    this.#windows.set(targetId, window);
    this.#idOfSession.set(sessionId, targetId);
    this.host.opened(window);
    return window;
  }

  async windowOfFrame(frameId: string): Promise<PageWindow | undefined> {
    if (!frameId) return;
    await within(FRAME_LIMIT_MS, this.#frames.known(frameId), 'The frame').catch(() => {});
    return this.#windows.get(this.#frames.path(frameId).at(-1) ?? '');
  }

  async #nextBlank(openBlank: () => Promise<void>): Promise<BlankWindow> {
    let take: (window: BlankWindow) => void = () => {};
    const next = new Promise<BlankWindow>((resolve) => {
      take = resolve;
    });
    this.#waiting.add(take);
    try {
      if (!this.onTheWay) await openBlank();
      this.onTheWay = false;
      return await within(OPEN_LIMIT_MS, next, 'Opening the window');
    } finally {
      // One that comes too late serves whoever asks next.
      this.#waiting.delete(take);
    }
  }

  #blankOpened(window: BlankWindow): void {
    this.connection
      .session(window.sessionId)
      .send('Runtime.runIfWaitingForDebugger')
      .catch(() => {});
    this.onTheWay = false;
    const [take] = this.#waiting;
    if (!take) {
      this.#blank.push(window);
      return;
    }
    this.#waiting.delete(take);
    take(window);
  }

  /** A window that still waits for the debugger must not be closed: its opener would hang for good. */
  async #refuse(sessionId: string, targetId: string, url: string): Promise<void> {
    this.host.newWindow(url, undefined);
    await this.connection.session(sessionId).send('Runtime.runIfWaitingForDebugger');
    await this.connection.browser.send('Target.closeTarget', { targetId });
  }

  #closed(sessionId: string): void {
    this.connection.drop(sessionId);
    this.#blank = this.#blank.filter((blank) => blank.sessionId !== sessionId);
    const id = this.#idOfSession.get(sessionId) ?? '';
    this.#idOfSession.delete(sessionId);
    const window = this.#windows.get(id);
    if (!window) return;
    this.#windows.delete(id);
    window.end();
    this.#frames.removeWindow(id);
    this.host.closed(window);
  }
}
