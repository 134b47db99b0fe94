import { writeFileSync } from 'node:fs';
import { readIfThere } from '../../node/readIfThere';
import { replaceFile } from '../../node/replaceFile';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { copyAside, setAside } from './brokenFiles';
import { jsonPieces } from './jsonPieces';
import { RecentChanges } from './recentChanges';

export interface KeyValueFileEvents {
  /** The file made no sense; it is kept under this path and a new one begins. */
  setAside?(keptPath: string, error: unknown): void;
  /** Makes what was read fit for use, in place. Answers whether anything had to be dropped. */
  repair?(content: Record<string, unknown>): boolean;
  /** Something was dropped; the file as it was is kept under this path. */
  repaired?(keptPath: string): void;
  writeFailed?(error: unknown): void;
  wrote?(): void;
}

/**
 * Values by name, answered from memory and written to one JSON file behind the caller's back: one write at a
 * time, then the newest state. Values must not be changed after they were set.
 *
 * While a file exists that cannot be read, every call throws: nobody may take it for empty and write over it.
 */
export class KeyValueFile {
  #values: Map<string, unknown> | undefined;
  #unwritten = false;
  #running: Promise<void> = Promise.resolve();
  #next: Promise<void> | undefined;
  readonly #recent: RecentChanges;

  constructor(
    readonly path: string,
    private readonly events: KeyValueFileEvents = {},
    private readonly textOf: (content: object) => Iterable<string> = jsonPieces,
  ) {
    this.#recent = new RecentChanges(path);
  }

  get(name: string): unknown {
    return this.#open().get(name);
  }

  set(name: string, value: unknown): void {
    this.#open().set(name, value);
    this.#unwritten = true;
    this.written().catch(() => {});
  }

  /** Resolves when everything set so far is on disk. What could not be written before is tried again. */
  written(): Promise<void> {
    if (!this.#unwritten) return this.#running;
    this.#next ??= this.#running.catch(() => {}).then(() => this.#write());
    return this.#next;
  }

  /** The same, with everything in this one file. */
  async writtenWhole(): Promise<void> {
    await this.written();
    if (!this.#recent.fold()) return;
    this.#unwritten = true;
    await this.written();
  }

  /** Keeps what is on the disk under another name, which it answers; it is whole there. */
  copyAside(reason?: Parameters<typeof copyAside>[1]): string {
    const kept = copyAside(this.path, reason);
    if (this.#recent.isThere) writeFileSync(kept, JSON.stringify(this.#read()));
    return kept;
  }

  #open(): Map<string, unknown> {
    this.#values ??= new Map(Object.entries(this.#repaired(this.#read())));
    return this.#values;
  }

  #repaired(content: Record<string, unknown>): Record<string, unknown> {
    if (!this.events.repair?.(content)) return content;
    const kept = this.copyAside();
    this.events.repaired?.(kept);
    // Else every start would make another copy.
    this.#unwritten = true;
    this.written().catch(() => {});
    return content;
  }

  #read(): Record<string, unknown> {
    const text = readIfThere(this.path);
    if (text === undefined) return {};
    let content: unknown;
    try {
      content = JSON.parse(text);
      if (!isPlainObject(content)) throw new Error('Not a JSON object');
    } catch (error) {
      const kept = setAside(this.path);
      this.#recent.setAside();
      this.events.setAside?.(kept, error);
      return {};
    }
    return this.#recent.read(content, (kept, error) => this.events.setAside?.(kept, error));
  }

  async #write(): Promise<void> {
    this.#running = this.#next ?? this.#running;
    this.#next = undefined;
    this.#unwritten = false;
    try {
      const content = Object.fromEntries(this.#open());
      if (!(await this.#recent.write(content))) {
        await replaceFile(this.path, this.textOf(content), { mode: 0o600 });
        this.#recent.wroteLarge(content);
      }
      this.events.wrote?.();
    } catch (error) {
      this.#unwritten = true;
      this.events.writeFailed?.(error);
      throw error;
    }
  }
}
