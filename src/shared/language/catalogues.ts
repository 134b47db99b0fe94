import en from './locales/en.json';
import zhTW from './locales/zh-TW.json';
import type { LanguagePack } from './messages';

/** Every text of the program. Each lookup falls back to it. */
export const english: LanguagePack = { ...en, version: 1 };

export const traditionalChinese: LanguagePack = { ...zhTW, version: 1 };

let hashKeys: Map<string, string> | undefined;

/** The key of an English text that has no name of its own. */
export function keyOfText(text: string): string {
  hashKeys ??= readHashKeys();
  const key = hashKeys.get(text);
  if (key === undefined) throw new Error(`No catalogue has the text: ${text}`);
  return key;
}

/** In one pass, for every window's first text waits for it. */
function readHashKeys(): Map<string, string> {
  const keys = new Map<string, string>();
  for (const [key, message] of Object.entries(english.messages)) {
    if (/^ui\.[0-9a-f]{12}$/.test(key)) keys.set(message, key);
  }
  return keys;
}
