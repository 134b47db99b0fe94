import type { AppMessage } from '../page/port';
import { cutText, PART_LENGTH } from './cutText';
import type { Receiver } from './receiver';

const PARTS_UNDER_WAY = 4;

interface Letter {
  json: string;
  resolve(): void;
  reject(error: unknown): void;
}

/**
 * Brings messages to one document in the order sent. Many small ones travel together, big ones in parts, so that
 * neither keeps the pipe from the others for long.
 */
export class Outbox {
  #letters: Letter[] = [];
  #underWay = new Set<Promise<void>>();
  #sending = false;
  #receiver: Promise<Receiver>;

  /** `receiver` and every call of it reject when the document is gone. */
  constructor(receiver: Promise<Receiver>) {
    this.#receiver = receiver;
  }

  send(message: AppMessage): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#letters.push({ json: JSON.stringify(message), resolve, reject });
      if (!this.#sending) void this.#sendAll();
    });
  }

  async #sendAll(): Promise<void> {
    this.#sending = true;
    // Messages of the same moment travel together.
    await Promise.resolve();
    while (this.#letters.length > 0) {
      const batch = this.#takeBatch();
      const settle = (outcome: 'resolve' | 'reject') => (error: unknown) => {
        for (const letter of batch) letter[outcome](error);
      };
      try {
        const { arrived } = await this.#handOver(`[${batch.map((letter) => letter.json).join()}]`);
        arrived.then(settle('resolve'), settle('reject'));
      } catch (error) {
        settle('reject')(error);
      }
    }
    this.#sending = false;
  }

  #takeBatch(): Letter[] {
    let length = 0;
    const end = this.#letters.findIndex((letter) => {
      length += letter.json.length;
      return length > PART_LENGTH;
    });
    return this.#letters.splice(0, end < 0 ? this.#letters.length : Math.max(1, end));
  }

  /** Ends when the last part is on its way, so that the next batch can follow before this one has arrived. */
  async #handOver(json: string): Promise<{ arrived: Promise<void> }> {
    const receiver = await this.#receiver;
    let arrived = Promise.resolve();
    let sent = 0;
    for (const part of cutText(json)) {
      while (this.#underWay.size >= PARTS_UNDER_WAY) await Promise.race(this.#underWay);
      sent += part.length;
      arrived = receiver.call('receive', [part, sent === json.length]);
      const done: Promise<void> = arrived.catch(() => {}).then(() => void this.#underWay.delete(done));
      this.#underWay.add(done);
    }
    return { arrived };
  }
}
