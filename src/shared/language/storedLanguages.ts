import { isPlainObject } from '../settings/plainObjects';
import type { LanguagePack } from './messages';
import { validatePack, withoutOutdatedMessages } from './packValidation';

export const STORAGE_KEY = 'kest.language-packs.v1';
/** Read while the current key holds nothing; never written. */
export const LEGACY_STORAGE_KEY = 'varnet.language-packs.v1';
export const MAX_IMPORTED_PACKS = 30;

/** Where the choice of language outlives the window, such as a page's local storage. Both may throw. */
export interface LanguageStorage {
  getItem(key: string): string | null;
  setItem(key: string, text: string): void;
}

/** What all windows share: the chosen language and the imported packs, one a locale. */
export interface StoredLanguages {
  selected: string;
  packs: LanguagePack[];
}

/** Undefined when nothing is stored. Throws when the record cannot be used. */
export function readStoredLanguages(
  storage: LanguageStorage,
  baseline: LanguagePack,
): StoredLanguages | undefined {
  const text = storage.getItem(STORAGE_KEY) || storage.getItem(LEGACY_STORAGE_KEY);
  if (!text) return undefined;
  const stored: unknown = JSON.parse(text);
  if (!isPlainObject(stored) || !Array.isArray(stored.packs) || stored.packs.length > MAX_IMPORTED_PACKS) {
    throw new Error('The stored languages have another form.');
  }
  const packs = stored.packs
    .map((pack) => withoutOutdatedMessages(pack, baseline))
    .filter((pack) => pack !== undefined)
    .map((pack) => validatePack(pack, baseline));
  if (new Set(packs.map((pack) => pack.locale)).size < packs.length) {
    throw new Error('Two stored packs have the same locale.');
  }
  return { selected: String(stored.selected), packs };
}
