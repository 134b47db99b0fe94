import { isPlainObject } from './settings/plainObjects';
import type { JsonObject, JsonValue } from './settings/records';

/** A text that came from outside; empty when something else came. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** The same without the blanks around it. */
export function trimmed(value: unknown): string {
  return textOf(value).trim();
}

/** A word of a settled vocabulary: trimmed, in lower case. */
export function word(value: JsonValue | undefined): string {
  return trimmed(value).toLowerCase();
}

export function textList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}

export function isJsonObject(value: JsonValue | undefined): value is JsonObject {
  return isPlainObject(value);
}

/** The content of a file that people write: some editors put a byte-order mark before it. */
export function parseJsonFile(text: string): JsonValue {
  return JSON.parse(text.replace(/^\uFEFF/, ''));
}

/** The record that a JSON text holds; nothing for any other text. */
export function parseJsonObject(text: string): JsonObject | undefined {
  try {
    const value = parseJsonFile(text);
    return isJsonObject(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** For records that are made the same way, so that their members stand in the same order. */
export const isSameJson = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);
