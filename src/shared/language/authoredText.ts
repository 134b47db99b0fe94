import { isPlainObject } from '../settings/plainObjects';
import { english, keyOfText } from './catalogues';
import type { MessagePlace, MessageValues } from './messages';
import { fillPlaceholders } from './placeholders';

/** An English text that remembers its key and values, so that the process that shows it can translate it. */
export class AuthoredText extends String {
  constructor(
    readonly key: string,
    readonly values: Record<string, string>,
    text: string,
  ) {
    super(text);
  }
}

/** A text in an answer that another process shows. */
export type UiText = string | AuthoredText;

/** What an answer becomes on its way out: authored texts are plain, and a list says where they stood. */
export type WithPlainTexts<T> = T extends AuthoredText
  ? string
  : T extends readonly unknown[]
    ? { [K in keyof T]: WithPlainTexts<T[K]> }
    : T extends object
      ? { [K in keyof T]: WithPlainTexts<T[K]> } & { _kestMessages?: MessagePlace[] }
      : T;

/** Writes an English text for a window of any language. Its key is needed only where several keys have this text. */
export function uiText(text: string, values: MessageValues = {}, key = keyOfText(text)): AuthoredText {
  return uiMessage(key, values);
}

/** The same for the text of a named key. */
export function uiMessage(key: string, values: MessageValues = {}): AuthoredText {
  const text = Object.hasOwn(english.messages, key) ? english.messages[key] : undefined;
  if (text === undefined) throw new Error(`Unknown language key: ${key}`);
  const texts = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]));
  return new AuthoredText(key, texts, fillPlaceholders(text, texts));
}

/** Makes every authored text of an answer plain and lists their places in `_kestMessages`. */
export function withLanguageMetadata<T>(answer: T): WithPlainTexts<T>;
export function withLanguageMetadata(answer: unknown): unknown {
  if (answer instanceof AuthoredText) return String(answer);
  if (!isDataRecord(answer)) return answer;
  const messages: MessagePlace[] = [];
  const plain = plainRecord(answer, [], messages);
  return messages.length > 0 ? { ...plain, _kestMessages: messages } : plain;
}

type Path = MessagePlace['path'];

/** Most of an answer holds no authored text, and is passed on as it is. `path` leads to the value and is lent only. */
function plainValue(value: unknown, path: Path, messages: MessagePlace[]): unknown {
  if (value instanceof AuthoredText) {
    messages.push({ path: [...path], key: value.key, values: value.values });
    return String(value);
  }
  if (Array.isArray(value)) {
    const items = value.map((item, index) => plainMember(item, index, path, messages));
    return items.some((item, index) => item !== value[index]) ? items : value;
  }
  return isDataRecord(value) ? plainRecord(value, path, messages) : value;
}

function plainMember(value: unknown, name: string | number, path: Path, messages: MessagePlace[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  path.push(name);
  const plain = plainValue(value, path, messages);
  path.pop();
  return plain;
}

/** An earlier list inside the record is taken over first, its places now seen from the answer's top. */
function plainRecord(record: Record<string, unknown>, path: Path, messages: MessagePlace[]) {
  let plain = record;
  if (Array.isArray(record._kestMessages)) {
    for (const place of record._kestMessages) {
      if (Array.isArray(place?.path)) messages.push({ ...place, path: [...path, ...place.path] });
    }
  }
  if ('_kestMessages' in record) {
    const { _kestMessages: _, ...members } = record;
    plain = members;
  }
  for (const [name, value] of Object.entries(plain)) {
    const member = plainMember(value, name, path, messages);
    if (member === value) continue;
    if (plain === record) plain = { ...record };
    plain[name] = member;
  }
  return plain;
}

/** A record of an answer's data, unlike a date, a buffer or another object with a class. */
function isDataRecord(value: unknown): value is Record<string, unknown> {
  if (!isPlainObject(value)) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}
