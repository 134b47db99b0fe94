import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import { Listeners } from '../listeners';

type Commands = ProtocolMapping.Commands;
type Events = { [K in keyof ProtocolMapping.Events]: ProtocolMapping.Events[K][0] };

interface Pending {
  session: Session;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The browser's debugging protocol over a pair of pipes. */
export class Connection {
  /** Speaks to the browser itself; the sessions of pages and frames are `session(id)`. */
  readonly browser: Session;
  #sessions = new Map<string, Session>();
  #pending = new Map<number, Pending>();
  #nextId = 1;
  hasEnded = false;
  #output: Writable;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    this.browser = new Session(this, undefined);
    const reader = new MessageReader((text) => this.#receive(text));
    input.on('data', (chunk: Buffer) => reader.push(chunk));
    input.on('close', () => this.end());
    // What a broken pipe means is told by `close`; without a listener the error would end the process.
    input.on('error', () => {});
    output.on('error', () => {});
  }

  session(id: string): Session {
    const known = this.#sessions.get(id);
    if (known) return known;
    const session = new Session(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  /** The page or frame of this session is gone: nothing that was asked of it will be answered. */
  drop(id: string): void {
    const session = this.#sessions.get(id);
    if (!session) return;
    this.#sessions.delete(id);
    this.#rejectPending((pending) => pending.session === session);
  }

  end(): void {
    this.hasEnded = true;
    this.#rejectPending(() => true);
  }

  command(session: Session, method: string, params: unknown): Promise<unknown> {
    if (this.hasEnded) return Promise.reject(new Error('The browser is gone'));
    const id = this.#nextId++;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { session, resolve, reject });
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId: session.id })}\0`);
    });
  }

  #receive(text: string): void {
    const message = JSON.parse(text);
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser;
      session?.events.emit(message.method, message.params);
      return;
    }
    const pending = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if (message.error) pending?.reject(new Error(message.error.message));
    else pending?.resolve(message.result);
  }

  #rejectPending(chosen: (pending: Pending) => boolean): void {
    for (const [id, pending] of this.#pending) {
      if (!chosen(pending)) continue;
      this.#pending.delete(id);
      pending.reject(new Error('The page is gone'));
    }
  }
}

export class Session {
  readonly events = new Listeners<Events>();

  constructor(
    readonly connection: Connection,
    readonly id: string | undefined,
  ) {}

  send<M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']> {
    // What the wire brings has no type; the browser's own description of its protocol gives it one.
    return this.connection.command(this, method, params[0]) as Promise<Commands[M]['returnType']>;
  }

  on<E extends keyof Events>(event: E, listener: (info: Events[E]) => void): () => void {
    return this.events.add(event, listener);
  }
}

/** Cuts a stream of bytes into the texts that a NUL byte ends. */
class MessageReader {
  #parts: Buffer[] = [];
  #receive: (text: string) => void;

  constructor(receive: (text: string) => void) {
    this.#receive = receive;
  }

  push(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.#parts).toString();
      this.#parts = [];
      start = end + 1;
      try {
        this.#receive(text);
      } catch (error) {
        // Thrown on its own, it does not take along the messages that came with this one.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start));
  }
}
