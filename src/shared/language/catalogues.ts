import en from './locales/en.json';
import zhTW from './locales/zh-TW.json';
import type { LanguagePack } from './messages';

/** Every text of the program. Each lookup falls back to it. */
export const english: LanguagePack = { ...en, version: 1 };

export const traditionalChinese: LanguagePack = { ...zhTW, version: 1 };

let hashKeys: Map<string, string> | undefined;

/** The key of an English text that has no name of its own. */
export function keyOfText(text: string): string {
  hashKeys ??= new Map(
    Object.entries(english.messages)
      .filter(([key]) => /^ui\.[0-9a-f]{12}$/.test(key))
      .map(([key, message]) => [message, key]),
  );
  const key = hashKeys.get(text);
  if (key === undefined) throw new Error(`No catalogue has the text: ${text}`);
  return key;
}
