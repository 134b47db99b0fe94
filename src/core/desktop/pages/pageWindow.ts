import { Listeners } from '../listeners';
import type { LayerMessage } from '../page/layer';
import type { PageMessage } from '../page/port';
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
import type { FrameTree } from './frameTree';
import { Outbox } from './outbox';
import { installScripts, LAYER_BINDING, PORT_BINDING, RECEIVER } from './pageScripts';
import { type Receiver, takeReceiver } from './receiver';
import { TextStream } from './textStream';
import { WindowFrame } from './windowFrame';

const PICTURE_LIMIT_MS = 10_000;

type Handler = (args: unknown[], from: FrameRef) => unknown;

export interface PageWindowOptions {
  id: string;
  session: Session;
  browser: Session;
  frames: FrameTree;
  options: WindowOptions;
  onNewWindow(url: string, from: FrameRef): void;
}

/** One application window and the page in it. */
export class PageWindow implements AppWindow {
  readonly id: string;
  /** The page may load: its scripts are installed and the window has its place. */
  readonly prepared: Promise<void>;
  /** The first document is on its way; every later one is a navigation. */
  loading = false;
  closed = false;
  focused = false;
  title: string;

  #session: Session;
  #frames: FrameTree;
  #options: WindowOptions;
  #onNewWindow: (url: string, from: FrameRef) => void;
  #place: WindowFrame;
  #events = new Listeners<WindowEvents>();
  #handlers = new Map<string, Handler>();
  #listeners = new Map<string, Handler>();
  #document = new LoadedDocument();

  constructor({ id, session, browser, frames, options, onNewWindow }: PageWindowOptions) {
    this.id = id;
    this.title = options.title ?? '';
    this.#frames = frames;
    this.#session = session;
    this.#options = options;
    this.#onNewWindow = onNewWindow;
    this.#place = new WindowFrame(browser, id);
    this.#followPage();
    this.prepared = this.#prepare();
  }

  get url(): string {
    return this.#frames.url(this.id);
  }

  handle(name: string, handler: Handler): void {
    this.#handlers.set(name, handler);
  }

  listen(name: string, handler: Handler): void {
    this.#listeners.set(name, handler);
  }

  send(name: string, ...args: unknown[]): Promise<void> {
    return this.#document.outbox.send({ event: name, args });
  }

  stream(name: string, id: string): PageStream {
    return new TextStream(name, id, () => this.#document.receiver);
  }

  bounds(): Promise<Bounds> {
    return this.#place.bounds();
  }

  setBounds(bounds: Partial<Bounds>): Promise<void> {
    return this.#place.setBounds(bounds);
  }

  async contentSize(): Promise<{ width: number; height: number }> {
    const { cssVisualViewport } = await this.#session.send('Page.getLayoutMetrics');
    return { width: cssVisualViewport.clientWidth, height: cssVisualViewport.clientHeight };
  }

  state(): Promise<WindowState> {
    return this.#place.state();
  }

  async show(): Promise<void> {
    if ((await this.state()) === 'minimized') await this.#place.setState('normal');
    await this.#session.send('Page.bringToFront');
  }

  minimize(): Promise<void> {
    return this.#place.setState('minimized');
  }

  setFullscreen(on: boolean): Promise<void> {
    return this.#place.setState(on ? 'fullscreen' : 'normal');
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setIcon(_dataUrl: string): void {}

  async reload(): Promise<void> {
    await this.#session.send('Page.reload');
  }

  async openTools(): Promise<void> {}

  async zoom(_step: -1 | 0 | 1): Promise<void> {}

  async capture(
    area: Bounds,
    maxWidth = Number.POSITIVE_INFINITY,
  ): Promise<{ png: Uint8Array; width: number; height: number }> {
    if ((await this.state()) === 'minimized') throw new Error('The window is minimised and shows nothing');
    const scale = Math.min(1, maxWidth / area.width);
    const picture = this.#session.send('Page.captureScreenshot', { clip: { ...area, scale } });
    const png = Buffer.from((await within(PICTURE_LIMIT_MS, picture, 'The picture')).data, 'base64');
    return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
  }

  suppressAccelerators(_on: boolean): void {}

  async close(): Promise<void> {
    if (this.closed) return;
    const closed = new Promise<void>((resolve) => this.on('closed', () => resolve()));
    await this.#session.send('Page.close').catch(() => {});
    await closed;
  }

  on<K extends keyof WindowEvents>(event: K, listener: (info: WindowEvents[K]) => void): () => void {
    return this.#events.add(event, listener);
  }

  /** The browser has closed the window; everything that its page sent has arrived. */
  end(): void {
    this.closed = true;
    this.#setFocused(false);
    this.#document.leave();
    this.#events.emit('closed', undefined);
  }

  frame(frameId: string): FrameRef {
    const depth = this.#frames.path(frameId).length - 1;
    return { window: this, frameId, isMain: depth === 0, depth, url: this.#frames.url(frameId) };
  }

  async #prepare(): Promise<void> {
    const { bounds = {}, startMinimized, bridge } = this.#options;
    const placed = async () => {
      if (Object.keys(bounds).length > 0) await this.#place.setBounds(bounds);
      if (startMinimized) await this.#place.setState('minimized');
    };
    await Promise.all([installScripts(this.#session, bridge), placed()]);
  }

  #followPage(): void {
    const session = this.#session;
    this.#followFrames(session);
    session.on('Runtime.executionContextsCleared', () => this.#leaveDocument());
    session.on('Page.loadEventFired', () => this.#events.emit('loaded', undefined));
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== this.id) return;
      if (frame.unreachableUrl) this.#events.emit('load-failed', { url: frame.unreachableUrl });
      this.#events.emit('navigated', { url: frame.url });
    });
    session.on('Inspector.targetCrashed', () => this.#events.emit('crashed', undefined));
  }

  /** Frames from other addresses live in other processes and have sessions of their own. */
  #followFrames(session: Session): void {
    const frameOfContext = new Map<number, string>();
    this.#frames.follow(session);
    session.on('Runtime.executionContextCreated', ({ context }) => {
      frameOfContext.set(context.id, context.auxData.frameId);
    });
    session.on('Runtime.executionContextsCleared', () => frameOfContext.clear());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      const from = this.frame(frameOfContext.get(executionContextId) ?? '');
      if (name === PORT_BINDING) this.#receive(JSON.parse(payload), from, executionContextId);
      if (name === LAYER_BINDING) this.#receiveFromLayer(JSON.parse(payload), from);
    });
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = session.connection.session(sessionId);
      this.#followFrames(frame);
      installScripts(frame, this.#options.bridge).catch(() => {});
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => session.connection.drop(sessionId));
  }

  #receive(message: PageMessage, from: FrameRef, contextId: number): void {
    if ('ready' in message) {
      this.#leaveDocument();
      this.#document.arrive(takeReceiver(this.#session, contextId, RECEIVER));
    } else if ('request' in message) {
      void this.#answer(message.request, message.name, message.args, from);
    } else if ('tell' in message) {
      this.#listeners.get(message.tell)?.(message.args, from);
    } else {
      this.#onNewWindow(message.newWindow, from);
    }
  }

  /** What is sent before a document is ready waits for it; what an old one did not take is lost with it. */
  #leaveDocument(): void {
    if (!this.#document.arrived) return;
    this.#document.leave();
    this.#document = new LoadedDocument();
  }

  async #answer(id: number, name: string, args: unknown[], from: FrameRef): Promise<void> {
    const { outbox } = this.#document;
    const answer = await this.#ask(name, args, from);
    await outbox.send({ answer: id, ...answer }).catch(() => {});
  }

  async #ask(name: string, args: unknown[], from: FrameRef): Promise<{ value?: unknown; error?: string }> {
    const handler = this.#handlers.get(name);
    if (!handler) return { error: `No handler for "${name}"` };
    try {
      return { value: await handler(args, from) };
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) };
    }
  }

  #receiveFromLayer(message: LayerMessage, from: FrameRef): void {
    if ('focus' in message) this.#setFocused(message.focus);
    else this.#onNewWindow(message.newWindow, from);
  }

  #setFocused(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.#events.emit(focused ? 'focus' : 'blur', undefined);
  }
}

/** The way to the document that the window shows; another document has another one. */
class LoadedDocument {
  arrived = false;
  readonly receiver: Promise<Receiver>;
  readonly outbox: Outbox;
  #settle: { resolve(receiver: Promise<Receiver>): void; reject(error: Error): void } | undefined;

  constructor() {
    this.receiver = new Promise((resolve, reject) => {
      this.#settle = { resolve, reject };
    });
    this.receiver.catch(() => {});
    this.outbox = new Outbox(this.receiver);
  }

  arrive(receiver: Promise<Receiver>): void {
    this.arrived = true;
    this.#settle?.resolve(receiver);
  }

  /** Calls that are under way fail by themselves. */
  leave(): void {
    this.#settle?.reject(new Error('The page is gone'));
  }
}
