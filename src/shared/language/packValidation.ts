import { isPlainObject } from '../settings/plainObjects';
import type { LanguagePack } from './messages';
import { parameters } from './placeholders';

const LOCALE = /^[a-zA-Z]{2,8}(?:-[a-zA-Z0-9]{1,8})*$/;
const MAX_NAME_LENGTH = 100;
const MAX_TEXT_LENGTH = 20_000;

/** Why a pack or a choice of language was refused. The text for it stands under "language." and the code. */
export type LanguageErrorCode =
  | 'invalidPack'
  | 'unknownKey'
  | 'invalidMessage'
  | 'invalidPlaceholders'
  | 'emptyPack'
  | 'packTooLarge'
  | 'tooManyPacks'
  | 'storageUnavailable';

export class LanguageError extends Error {
  constructor(readonly code: LanguageErrorCode) {
    super(code);
  }
}

/** A clean copy of a pack whose texts all fit the English ones. */
export function validatePack(value: unknown, baseline: LanguagePack, allowEnglish = false): LanguagePack {
  const { locale, name, messages } = packHead(value, allowEnglish);
  const entries = Object.entries(messages).map(([key, text]): [string, string] => {
    const english = Object.hasOwn(baseline.messages, key) ? baseline.messages[key] : undefined;
    if (english === undefined) throw new LanguageError('unknownKey');
    if (typeof text !== 'string' || !text.trim() || text.length > MAX_TEXT_LENGTH) {
      throw new LanguageError('invalidMessage');
    }
    if (!hasSameParameters(text, english)) throw new LanguageError('invalidPlaceholders');
    return [key, text];
  });
  if (entries.length === 0) throw new LanguageError('emptyPack');
  return { version: 1, locale, name, messages: Object.fromEntries(entries) };
}

/** A stored pack without the texts that an update of the program has left behind; undefined when none remain. */
export function withoutOutdatedMessages(pack: unknown, baseline: LanguagePack): unknown {
  if (!isPlainObject(pack) || !isPlainObject(pack.messages)) return pack;
  const current = Object.entries(pack.messages).filter(([key, text]) => {
    const english = Object.hasOwn(baseline.messages, key) ? baseline.messages[key] : undefined;
    return english !== undefined && (typeof text !== 'string' || hasSameParameters(text, english));
  });
  return current.length > 0 ? { ...pack, messages: Object.fromEntries(current) } : undefined;
}

function packHead(value: unknown, allowEnglish: boolean) {
  if (!isPlainObject(value)) throw new LanguageError('invalidPack');
  const { version, locale, name, messages } = value;
  const isValid =
    version === 1 &&
    typeof locale === 'string' &&
    LOCALE.test(locale) &&
    (allowEnglish || locale.toLowerCase() !== 'en') &&
    typeof name === 'string' &&
    name.trim() !== '' &&
    name.length <= MAX_NAME_LENGTH &&
    isPlainObject(messages);
  if (!isValid) throw new LanguageError('invalidPack');
  return { locale: canonicalLocale(locale), name: name.trim(), messages };
}

function canonicalLocale(locale: string): string {
  try {
    const [canonical] = Intl.getCanonicalLocales(locale);
    if (canonical) return canonical;
  } catch {
    // Well formed by the pattern, yet no locale.
  }
  throw new LanguageError('invalidPack');
}

function hasSameParameters(text: string, english: string): boolean {
  // Most texts have none, and every start of a window checks thousands.
  if (!text.includes('{') && !english.includes('{')) return true;
  return parameters(text).join() === parameters(english).join();
}
