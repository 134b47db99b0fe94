import { within } from '../timeLimit';
import type { PageStream } from '../types';
import { cutText } from './cutText';
import type { Receiver } from './receiver';

/** A page with less at hand would run dry between two pictures. */
const PARTS_UNDER_WAY = 16;
/** With so many parts to come, the page is spared their compiling, at the price of a detour. */
const MANY_PARTS = 4;
/**
 * The browser compiles each part in the page's own thread: a longer one makes keys and pictures wait, and from 16 KB
 * on it costs out of proportion (`bench/terminal-file.mjs`).
 */
const PART_LENGTH = 12 * 1024;
/** A listener that went away without an answer must not hold up the source for good. */
const TAKE_LIMIT_MS = 15_000;

/** What the streams to one page have under way together. */
export interface StreamLoad {
  parts: number;
}

/**
 * Text for one listener in the page, which has to take a part before the next one follows. A stream that is alone
 * goes ahead with more; many at a time leave the page room for everything else.
 */
export class TextStream implements PageStream {
  waiting = 0;
  #parts: string[] = [];
  #underWay = 0;
  /** Takes all parts that are under way together, so that they keep their order. */
  #byCourier: Receiver | undefined;
  #closed = false;
  #drained: (() => void)[] = [];

  constructor(
    private readonly name: string,
    private readonly id: string,
    private readonly receiver: () => Promise<Receiver>,
    private readonly load: StreamLoad,
    /** Another way into the same page, once it is open. */
    private readonly courier: () => Receiver | undefined,
  ) {}

  write(text: string): void {
    if (this.#closed) return;
    for (const part of cutText(text, PART_LENGTH)) this.#append(part);
    this.waiting += text.length;
    this.#send();
  }

  onDrain(listener: () => void): void {
    this.#drained.push(listener);
  }

  close(): void {
    this.#closed = true;
    this.#parts = [];
    this.waiting = 0;
  }

  /** Terminals print in small pieces, each of which would cost the page as much as a whole part. */
  #append(text: string): void {
    const last = this.#parts.at(-1);
    if (last === undefined || last.length + text.length > PART_LENGTH) this.#parts.push(text);
    else this.#parts[this.#parts.length - 1] = last + text;
  }

  #send(): void {
    while (this.#hasRoom()) {
      const courier = this.#parts.length >= MANY_PARTS ? this.courier() : undefined;
      if (this.#underWay === 0) this.#byCourier = courier;
      // It would overtake what is on its way directly.
      else if (courier && !this.#byCourier) return;
      const part = this.#parts.shift();
      if (part === undefined) return;
      this.#underWay += 1;
      this.load.parts += 1;
      void this.#deliver(part);
    }
  }

  /** The courier's detour takes time, which a stream that is alone fills with more parts. */
  #hasRoom(): boolean {
    const isAlone = this.load.parts === this.#underWay;
    const most = this.#byCourier && isAlone ? 2 * PARTS_UNDER_WAY : PARTS_UNDER_WAY;
    return this.#underWay === 0 || this.load.parts < most;
  }

  async #deliver(part: string): Promise<void> {
    try {
      const receiver = this.#byCourier ?? (await this.receiver());
      const taken = receiver.call('stream', [this.name, this.id, part]);
      await within(TAKE_LIMIT_MS, taken, 'Taking the text');
    } catch {
      // A page that is gone or that failed on this part gets no second try: a new page asks for the whole text.
    }
    this.#underWay -= 1;
    this.load.parts -= 1;
    if (this.#closed) return;
    this.waiting -= part.length;
    this.#send();
    for (const listener of this.#drained) listener();
  }
}
