import type { Connection } from '../protocol/connection';
import { within } from '../timeLimit';
import type { WindowOptions } from '../types';
import { FrameTree } from './frameTree';
import { PageWindow, type WindowHost } from './pageWindow';

const OPEN_LIMIT_MS = 20_000;
const FRAME_LIMIT_MS = 2_000;

interface Wanted {
  url: string;
  options: WindowOptions;
  found(window: PageWindow): void;
}

export interface KeeperHost extends WindowHost {
  opened(window: PageWindow): void;
  closed(window: PageWindow): void;
}

/** Knows the windows that the application asked for, and closes every other. */
export class WindowKeeper {
  #windows = new Map<string, PageWindow>();
  #idOfSession = new Map<string, string>();
  #wanted: Wanted[] = [];
  #frames = new FrameTree();

  constructor(
    private readonly connection: Connection,
    private readonly host: KeeperHost,
  ) {}

  get windows(): PageWindow[] {
    return [...this.#windows.values()];
  }

  async start(): Promise<void> {
    const { browser } = this.connection;
    browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const wanted = this.#takeWanted(targetInfo.url);
      if (wanted) this.#add(sessionId, targetInfo.targetId, wanted);
      else void this.#refuse(sessionId, targetInfo.targetId, targetInfo.url).catch(() => {});
    });
    browser.on('Target.detachedFromTarget', ({ sessionId }) => this.#remove(sessionId));
    await browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  /** `open` makes the browser show a window with this address. */
  async expect(options: WindowOptions, open: (url: string) => Promise<unknown>): Promise<PageWindow> {
    const url = new URL(options.url).href;
    const { promise, wanted } = want(url, options);
    this.#wanted.push(wanted);
    // The caller needs its window before the page in it asks for anything, so only a failure is waited for.
    const failure = open(url).then(() => new Promise<never>(() => {}));
    try {
      return await within(OPEN_LIMIT_MS, Promise.race([promise, failure]), 'Opening the window');
    } finally {
      this.#wanted = this.#wanted.filter((other) => other !== wanted);
    }
  }

  async windowOfFrame(frameId: string): Promise<PageWindow | undefined> {
    if (!frameId) return;
    await within(FRAME_LIMIT_MS, this.#frames.known(frameId), 'The frame').catch(() => {});
    return this.#windows.get(this.#frames.path(frameId).at(-1) ?? '');
  }

  #takeWanted(url: string): Wanted | undefined {
    const index = this.#wanted.findIndex((wanted) => wanted.url === url);
    return index < 0 ? undefined : this.#wanted.splice(index, 1)[0];
  }

  #add(sessionId: string, id: string, { options, found }: Wanted): void {
    this.#frames.add(id, { parentId: undefined, url: 'about:blank' });
    const window = new PageWindow({
      id,
      session: this.connection.session(sessionId),
      browser: this.connection.browser,
      frames: this.#frames,
      options,
      host: this.host,
    });
    this.#windows.set(id, window);
    this.#idOfSession.set(sessionId, id);
    this.host.opened(window);
    found(window);
  }

  /** A window that still waits for the debugger must not be closed: its opener would hang for good. */
  async #refuse(sessionId: string, targetId: string, url: string): Promise<void> {
    this.host.newWindow(url, undefined);
    await this.connection.session(sessionId).send('Runtime.runIfWaitingForDebugger');
    await this.connection.browser.send('Target.closeTarget', { targetId });
  }

  #remove(sessionId: string): void {
    this.connection.drop(sessionId);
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

function want(url: string, options: WindowOptions): { promise: Promise<PageWindow>; wanted: Wanted } {
  const wanted: Wanted = { url, options, found: () => {} };
  const promise = new Promise<PageWindow>((resolve) => {
    wanted.found = resolve;
  });
  return { promise, wanted };
}
