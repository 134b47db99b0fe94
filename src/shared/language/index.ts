import { english, keyOfText, traditionalChinese } from './catalogues';
import { createLanguageManager, type LanguageManager } from './languageManager';
import { localizePayload } from './localizePayload';
import type { MessageValues } from './messages';
import type { LanguageStorage } from './storedLanguages';

/** This process's languages. English, until a page says where the user's choice is stored. */
export let languages: LanguageManager = createLanguageManager(english);

/**
 * Takes up the language that was chosen in this storage. A page does this before it loads anything else:
 * tables that look up their texts while they load would stay English otherwise.
 */
export function openLanguages(reachStorage: () => LanguageStorage): LanguageManager {
  languages = createLanguageManager(english, unlessBlocked(reachStorage), [traditionalChinese]);
  return languages;
}

/** An English text in the reader's language. Its key is needed only where several keys have this text. */
export function say(text: string, values: MessageValues = {}, key = keyOfText(text)): string {
  return languages.t(key, values);
}

/** The text of a named key in the reader's language. */
export function t(key: string, values: MessageValues = {}): string {
  return languages.t(key, values);
}

/** Puts the keyed texts of another process's answer into the reader's language, in place. */
export function localizeApiPayload<T>(payload: T): T {
  return localizePayload(payload, t);
}

/** A browser may keep its storage from a page: already the mention of it fails then. */
function unlessBlocked(reachStorage: () => LanguageStorage): LanguageStorage | undefined {
  try {
    return reachStorage();
  } catch {
    return undefined;
  }
}
