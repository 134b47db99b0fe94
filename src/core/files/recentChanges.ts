import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync } from 'node:fs';
import { readIfThere } from '../../node/readIfThere';
import { replaceFile } from '../../node/replaceFile';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { setAside } from './brokenFiles';
import { jsonPieces } from './jsonPieces';

type Content = Record<string, unknown>;

/** Shorter texts are written each time. */
const LONG = 4096;
/** A file with less in long texts is simply written whole. */
const WORTH_IT = 500_000;
/** So old the large file may become, for programs that know of no other. */
const WHOLE_EVERY_MS = 10 * 60_000;
/** Begins the number of a text that stands in the large file. Other texts that begin so get another one. */
const MARK = '\0';

/**
 * A small file beside a large one. It holds the whole present content, but only the numbers of those long texts that
 * stand in the large file: a change then costs no more than what has changed. It counts only beside the content that
 * it was made for, so whoever writes something else there has the last word, and both may be copied.
 */
export class RecentChanges {
  readonly #path: string;
  /** The numbers of the large file's long texts. */
  readonly #texts = new Map<string, number>();
  #textLength = 0;
  /** The sum of the large file that they stand in; empty when it is not worth it. */
  #of = '';
  /** Tells without reading it that somebody has replaced that file. */
  #facts = '';
  /** By a clock that nobody sets. */
  #wholeUntil = 0;

  constructor(private readonly largePath: string) {
    this.#path = largePath.replace(/(\.json)?$/, '.recent$1');
  }

  /** The present content, given that of the large file. */
  read(large: Content, wasSetAside: (keptPath: string, error: unknown) => void): Content {
    this.#adopt(large);
    const text = this.#of ? readIfThere(this.#path) : undefined;
    if (text === undefined) return large;
    let recent: unknown;
    try {
      recent = JSON.parse(text);
    } catch (error) {
      wasSetAside(setAside(this.#path), error);
      return large;
    }
    if (!isPlainObject(recent) || recent.of !== this.#of || !isPlainObject(recent.content)) return large;
    const texts = [...this.#texts.keys()];
    return withTexts(recent.content, (stored) => {
      if (!stored.startsWith(MARK)) return stored;
      const rest = stored.slice(MARK.length);
      return rest.startsWith(MARK) ? rest : texts[Number(rest)];
    });
  }

  /** Answers false, having written nothing, when it is time for the large file. */
  async write(content: Content): Promise<boolean> {
    if (!this.#of || performance.now() > this.#wholeUntil || this.#facts !== factsOf(this.largePath))
      return false;
    let added = 0;
    const short = withTexts(content, (text) => {
      const number = text.length < LONG ? undefined : this.#texts.get(text);
      if (number !== undefined) return `${MARK}${number}`;
      if (text.length >= LONG) added += text.length;
      return text.startsWith(MARK) ? `${MARK}${text}` : text;
    });
    if (added > this.#textLength / 2) return false;
    await replaceFile(this.#path, jsonPieces({ of: this.#of, content: short }), { mode: 0o600 });
    return true;
  }

  /** The large file has been written with this content. */
  wroteLarge(content: Content): void {
    this.#adopt(content);
    try {
      rmSync(this.#path, { force: true });
    } catch {
      // It counts no more.
    }
  }

  /** Has the next write be that of the large file. Answers whether that one lacks anything. */
  fold(): boolean {
    this.#wholeUntil = 0;
    return this.isThere;
  }

  get isThere(): boolean {
    return existsSync(this.#path);
  }

  /** The large file made no sense: what this one holds may still be wanted. */
  setAside(): void {
    if (this.isThere) setAside(this.#path);
  }

  #adopt(large: Content): void {
    this.#texts.clear();
    this.#textLength = 0;
    withTexts(large, (text) => {
      if (text.length < LONG || this.#texts.has(text)) return text;
      this.#texts.set(text, this.#texts.size);
      this.#textLength += text.length;
      return text;
    });
    this.#of = this.#textLength < WORTH_IT ? '' : sumOf(this.largePath);
    this.#facts = factsOf(this.largePath);
    this.#wholeUntil = performance.now() + WHOLE_EVERY_MS;
  }
}

const sumOf = (path: string) => createHash('sha256').update(readFileSync(path)).digest('hex');

function factsOf(path: string): string {
  const facts = statSync(path, { throwIfNoEntry: false });
  return facts ? `${facts.size} ${facts.mtimeMs}` : '';
}

/** The same content with each of its texts changed. */
function withTexts(content: Content, change: (text: string) => string | undefined): Content {
  const changed = (value: unknown): unknown => {
    if (typeof value === 'string') return change(value);
    if (Array.isArray(value)) return value.map(changed);
    return isPlainObject(value) ? withTexts(value, change) : value;
  };
  return Object.fromEntries(Object.entries(content).map(([name, value]) => [name, changed(value)]));
}
