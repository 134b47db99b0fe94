import type { BridgePort } from '../types';

/**
 * Runs in every frame before its first script. It takes the raw way to the application out of the page's reach
 * and gives the window's own page a port; other frames get none.
 */
export function openPort(names: {
  binding: string;
  receiver: string;
  courier: string;
}): BridgePort | undefined {
  const raw = takeBinding(names.binding);
  if (!raw) return;
  // Page code may replace these later.
  const { stringify, parse } = JSON;
  const post = (message: PageMessage) => raw(stringify(message));
  if (window !== window.top) return;

  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const subscribers = new Map<string, Set<(...args: unknown[]) => void>>();
  const streams = new Map<string, (id: string, text: string) => Promise<void> | void>();
  let nextId = 1;
  let received = '';

  const take = (message: AppMessage) => {
    if ('event' in message) {
      for (const listener of [...(subscribers.get(message.event) ?? [])]) callSafely(listener, message.args);
      return;
    }
    const request = waiting.get(message.answer);
    waiting.delete(message.answer);
    if (message.error === undefined) request?.resolve(message.value);
    else request?.reject(new Error(message.error));
  };

  const receiver: PageReceiver = {
    receive(part, last) {
      received += part;
      if (!last) return;
      const messages: AppMessage[] = parse(received);
      received = '';
      for (const message of messages) take(message);
    },
    stream: (name, id, text) => streams.get(name)?.(id, text),
    startCourier() {
      const courier = new Worker('data:text/javascript,', { name: names.courier });
      courier.onmessage = async ({ data: { id, text } }: MessageEvent<Parcel>) => {
        try {
          await receiver.stream(...text);
        } finally {
          courier.postMessage(id);
        }
      };
    },
  };
  Object.defineProperty(window, names.receiver, { value: receiver, configurable: true });
  post({ ready: true });

  return {
    request(name, args) {
      const id = nextId++;
      return new Promise((resolve, reject) => {
        waiting.set(id, { resolve, reject });
        post({ request: id, name, args: withoutTrailingGaps(args) });
      });
    },
    tell: (name, args) => post({ tell: name, args: withoutTrailingGaps(args) }),
    subscribe(name, listener) {
      const listeners = subscribers.get(name) ?? new Set();
      subscribers.set(name, listeners);
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    stream(name, listener) {
      streams.set(name, listener);
      return () => streams.delete(name);
    },
  };
}

/** From a page to the application. */
export type PageMessage =
  { ready: true } | { request: number; name: string; args: unknown[] } | { tell: string; args: unknown[] };

/** From the application to a page. */
export type AppMessage =
  { event: string; args: unknown[] } | { answer: number; value?: unknown; error?: string };

/** What the application calls in the page. */
export interface PageReceiver {
  /** A list of messages as JSON, cut into parts. */
  receive(part: string, last: boolean): void;
  stream(name: string, id: string, text: string): Promise<void> | void;
  /** Starts the worker that takes long texts off the page's own thread. */
  startCourier(): void;
}

/** A long text on its way through the worker; the page answers with the id once it has taken it. */
export interface Parcel {
  id: number;
  text: Parameters<PageReceiver['stream']>;
}

function takeBinding(name: string): ((text: string) => void) | undefined {
  const binding: unknown = Reflect.get(window, name);
  Reflect.deleteProperty(window, name);
  return typeof binding === 'function' ? (text) => binding(text) : undefined;
}

/** One listener's fault must not keep the event from the others; the page's console shows it. */
function callSafely(listener: (...args: unknown[]) => void, args: unknown[]): void {
  try {
    listener(...args);
  } catch (error) {
    reportError(error);
  }
}

function withoutTrailingGaps(args: unknown[]): unknown[] {
  const end = args.findLastIndex((arg) => arg !== undefined) + 1;
  return args.slice(0, end);
}
