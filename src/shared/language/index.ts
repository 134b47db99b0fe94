import en from './locales/en.json';
import type { MessageValues } from './messages';

const english: Record<string, string> = en.messages;

/** The text of a message key in the reader's language. */
export function t(key: string, values: MessageValues = {}): string {
  const text = english[key];
  if (text === undefined) throw new Error(`Unknown language key: ${key}`);
  return text.replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole));
}
