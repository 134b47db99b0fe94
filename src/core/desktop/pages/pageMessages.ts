import { errorText } from '../../../shared/errorText';
import type { PageMessage } from '../page/port';
import type { FrameRef, PageStream } from '../types';
import { Courier } from './courier';
import type { World } from './frameSessions';
import { Outbox } from './outbox';
import { RECEIVER } from './pageScripts';
import { type Receiver, takeReceiver } from './receiver';
import { type StreamLoad, TextStream } from './textStream';

type Handler = (args: unknown[], from: FrameRef) => unknown;

/** Requests, messages and events between the application and the page of one window. */
export class PageMessages {
  #handlers = new Map<string, Handler>();
  #listeners = new Map<string, Handler>();
  #document = new LoadedDocument();
  #streamLoad: StreamLoad = { parts: 0 };

  handle(name: string, handler: Handler): void {
    this.#handlers.set(name, handler);
  }

  listen(name: string, handler: Handler): void {
    this.#listeners.set(name, handler);
  }

  send(name: string, args: unknown[]): Promise<void> {
    return this.#document.outbox.send({ event: name, args });
  }

  stream(name: string, id: string): PageStream {
    return new TextStream(
      name,
      id,
      () => this.#document.receiver,
      this.#streamLoad,
      () => this.#document.courier?.receiver,
    );
  }

  receive(message: PageMessage, from: FrameRef): void {
    if ('request' in message) void this.#answer(message.request, message.name, message.args, from);
    else if ('tell' in message) this.#listeners.get(message.tell)?.(message.args, from);
  }

  /** The port of a new document is open. */
  connect(world: World): void {
    this.leaveDocument();
    this.#document.arrive(takeReceiver(world, RECEIVER));
    this.#document.courier = new Courier(world.session, this.#document.receiver);
  }

  /** What is sent before a document is ready waits for it; what an old one did not take is lost with it. */
  leaveDocument(): void {
    if (!this.#document.arrived) return;
    this.#document.leave();
    this.#document = new LoadedDocument();
  }

  close(): void {
    this.#document.leave();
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
      return { error: errorText(error) };
    }
  }
}

/** The way to the document that the window shows; another document has another one. */
class LoadedDocument {
  arrived = false;
  courier: Courier | undefined;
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
