import en from './locales/en.json';
import zhTW from './locales/zh-TW.json';
import type { LanguagePack } from './messages';

/** Every text of the program. Each lookup falls back to it. */
export const english: LanguagePack = { ...en, version: 1 };

export const traditionalChinese: LanguagePack = { ...zhTW, version: 1 };
