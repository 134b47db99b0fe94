import { t } from '.';
import { english } from './catalogues';

/** What a table holds in English, in the reader's language. A text that no catalogue knows stays as it is. */
export function translateEnglish(text: string): string {
  const key = KEY_OF_TEXT.get(text);
  return key === undefined ? text : t(key);
}

/** Several keys may have one text; the last of them counts. */
const KEY_OF_TEXT = new Map(Object.entries(english.messages).map(([key, text]) => [text, key]));
