import { existsSync } from 'node:fs';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFile } from '../../../node/replaceFile';
import { emptyGuideMemory, type GuideMemoryState } from '../../../shared/guide/memory';
import { parseJsonObject } from '../../../shared/jsonValues';
import { copyAside } from '../../files/brokenFiles';
import { readStoredMemory } from './storedMemory';

type Change = (state: GuideMemoryState) => void;

/**
 * The guide's memory, read at its first use and written behind each change. A file that cannot be read is never
 * written over: the changes wait, and are made to its content once it can be.
 */
export class MemoryFile {
  #state = emptyGuideMemory();
  /** Until the file has been read. */
  #waiting: Change[] | undefined = [];
  #isDamaged = false;
  #written: Promise<void> = Promise.resolve();

  constructor(private readonly path: string) {}

  get state(): GuideMemoryState {
    this.#load();
    return this.#state;
  }

  change(change: Change): void {
    change(this.state);
    if (this.#waiting) this.#waiting.push(change);
    else this.#write();
  }

  written(): Promise<void> {
    return this.#written;
  }

  #load(): void {
    const waiting = this.#waiting;
    if (!waiting) return;
    let text: string | undefined;
    try {
      text = readIfThere(this.path);
    } catch {
      return;
    }
    const stored = text === undefined ? {} : parseJsonObject(text);
    this.#isDamaged = !stored;
    this.#state = readStoredMemory(stored ?? {});
    this.#waiting = undefined;
    for (const change of waiting) change(this.#state);
    if (waiting.length > 0) this.#write();
  }

  #write(): void {
    this.#written = this.#replace().catch((error: unknown) => {
      console.warn('[GuideMemoryStore] Failed to persist guide-memory.json:', error);
    });
  }

  async #replace(): Promise<void> {
    if (this.#isDamaged && existsSync(this.path)) copyAside(this.path);
    this.#isDamaged = false;
    await replaceFile(this.path, `${JSON.stringify(this.#state, null, 2)}\n`, { mode: 0o600 });
  }
}
