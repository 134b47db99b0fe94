import { within } from '../timeLimit';
import type { PageStream } from '../types';
import { cutText } from './cutText';
import type { Receiver } from './receiver';

const PARTS_UNDER_WAY = 4;
/** The browser compiles each part in the page's own thread: a longer one would make keys and pictures wait. */
const PART_LENGTH = 16 * 1024;
/** A listener that went away without an answer must not hold up the source for good. */
const TAKE_LIMIT_MS = 15_000;

/** Text for one listener in the page. Each part waits until the page has taken one of those before it. */
export class TextStream implements PageStream {
  waiting = 0;
  #text = '';
  #underWay = 0;
  #closed = false;
  #drained: (() => void)[] = [];

  constructor(
    private readonly name: string,
    private readonly id: string,
    private readonly receiver: () => Promise<Receiver>,
  ) {}

  write(text: string): void {
    if (this.#closed) return;
    this.#text += text;
    this.waiting += text.length;
    this.#send();
  }

  onDrain(listener: () => void): void {
    this.#drained.push(listener);
  }

  close(): void {
    this.#closed = true;
    this.#text = '';
    this.waiting = 0;
  }

  #send(): void {
    while (this.#text && this.#underWay < PARTS_UNDER_WAY) {
      const part: string = cutText(this.#text, PART_LENGTH).next().value ?? '';
      this.#text = this.#text.slice(part.length);
      this.#underWay += 1;
      void this.#deliver(part);
    }
  }

  async #deliver(part: string): Promise<void> {
    try {
      const receiver = await this.receiver();
      const taken = receiver.call('stream', [this.name, this.id, part]);
      await within(TAKE_LIMIT_MS, taken, 'Taking the text');
    } catch {
      // A page that is gone or that failed on this part gets no second try: a new page asks for the whole text.
    }
    this.#underWay -= 1;
    if (this.#closed) return;
    this.waiting -= part.length;
    this.#send();
    for (const listener of this.#drained) listener();
  }
}
