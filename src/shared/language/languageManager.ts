import type { LanguagePack, MessageValues } from './messages';
import { LanguageError, validatePack } from './packValidation';
import { fillPlaceholders } from './placeholders';
import {
  type LanguageStorage,
  MAX_IMPORTED_PACKS,
  readStoredLanguages,
  STORAGE_KEY,
  type StoredLanguages,
} from './storedLanguages';

/** The largest pack file that can be imported, in bytes. */
export const MAX_PACK_BYTES = 1_048_576;

export function createLanguageManager(
  baseline: LanguagePack,
  storage?: LanguageStorage,
  builtInPacks: LanguagePack[] = [],
): LanguageManager {
  return new LanguageManager(baseline, storage, builtInPacks);
}

/**
 * Turns message keys into texts of the active language, and keeps the user's language and imported packs.
 * A new choice is only stored: it becomes active when the next window creates its manager.
 */
export class LanguageManager {
  readonly warning: '' | 'storageRecovery' = '';
  #stored: StoredLanguages;
  #active: LanguagePack;

  constructor(
    readonly baseline: LanguagePack,
    private readonly storage: LanguageStorage | undefined,
    private readonly builtInPacks: LanguagePack[],
  ) {
    this.#stored = { selected: baseline.locale, packs: [] };
    try {
      this.#stored = this.#read();
    } catch {
      this.warning = 'storageRecovery';
    }
    this.#active = this.packs.find((pack) => pack.locale === this.selected) ?? baseline;
  }

  get active(): LanguagePack {
    return this.#active;
  }

  get selected(): string {
    return this.#stored.selected;
  }

  /** English, then every other language that can be selected. */
  get packs(): LanguagePack[] {
    return this.#packsWith(this.#stored.packs);
  }

  canRemove(locale: string): boolean {
    return this.#stored.packs.some((pack) => pack.locale === locale);
  }

  t(key: string, values: MessageValues = {}): string {
    const text = textOf(this.#active, key) ?? textOf(this.baseline, key);
    if (text === undefined) throw new Error(`Unknown language key: ${key}`);
    return fillPlaceholders(text, values);
  }

  /** Takes the text of a pack file. Like `select` and `remove`, it fails with a `LanguageError`. */
  importPack(raw: string): LanguagePack {
    if (new TextEncoder().encode(raw).length > MAX_PACK_BYTES) throw new LanguageError('packTooLarge');
    const pack = validatePack(parseJson(raw), this.baseline);
    this.#change((stored) => {
      const packs = [...withoutLocale(stored.packs, pack.locale), pack];
      if (packs.length > MAX_IMPORTED_PACKS) throw new LanguageError('tooManyPacks');
      return { ...stored, packs };
    });
    return pack;
  }

  select(locale: string): void {
    this.#change((stored) => {
      if (!hasLocale(this.#packsWith(stored.packs), locale)) throw new LanguageError('invalidPack');
      return { ...stored, selected: locale };
    });
  }

  remove(locale: string): void {
    this.#change((stored) => this.#selectable({ ...stored, packs: withoutLocale(stored.packs, locale) }));
  }

  /** Follows the window that hosts this page or menu: its pack becomes active, and nothing is stored. */
  useParentPack(pack: unknown): void {
    this.#active = validatePack(pack, this.baseline, true);
  }

  /** An imported pack takes the place of the built-in one of its locale. */
  #packsWith(imported: LanguagePack[]): LanguagePack[] {
    return [
      this.baseline,
      ...this.builtInPacks.map((pack) => imported.find(({ locale }) => locale === pack.locale) ?? pack),
      ...imported.filter(({ locale }) => !hasLocale(this.builtInPacks, locale)),
    ];
  }

  #read(): StoredLanguages {
    const stored = this.storage && readStoredLanguages(this.storage, this.baseline);
    return stored ? this.#selectable(stored) : { selected: this.baseline.locale, packs: [] };
  }

  /** Goes back to English when the selected language is not there. */
  #selectable(stored: StoredLanguages): StoredLanguages {
    const isThere = hasLocale(this.#packsWith(stored.packs), stored.selected);
    return isThere ? stored : { ...stored, selected: this.baseline.locale };
  }

  /** Reads the record again first: another window may have stored a pack or a choice since. */
  #change(edit: (stored: StoredLanguages) => StoredLanguages): void {
    const changed = edit(this.#readAgain());
    try {
      if (!this.storage) throw new Error('This process keeps no languages.');
      this.storage.setItem(STORAGE_KEY, JSON.stringify({ selected: changed.selected, packs: changed.packs }));
    } catch {
      throw new LanguageError('storageUnavailable');
    }
    this.#stored = changed;
  }

  #readAgain(): StoredLanguages {
    try {
      return this.#read();
    } catch {
      return this.#stored;
    }
  }
}

function textOf(pack: LanguagePack, key: string): string | undefined {
  return Object.hasOwn(pack.messages, key) ? pack.messages[key] : undefined;
}

function hasLocale(packs: LanguagePack[], locale: string): boolean {
  return packs.some((pack) => pack.locale === locale);
}

function withoutLocale(packs: LanguagePack[], locale: string): LanguagePack[] {
  return packs.filter((pack) => pack.locale !== locale);
}

function parseJson(raw: string): unknown {
  try {
    return JSON.parse(raw);
  } catch {
    throw new LanguageError('invalidPack');
  }
}
