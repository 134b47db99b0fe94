import type { MessageValues } from './messages';

/** "{name}". Any other text in braces is plain text. */
const PLACEHOLDER = /\{([A-Za-z][A-Za-z0-9_]*)\}/g;

/** The distinct placeholders of a text, braces included, sorted. */
export function parameters(text: string): string[] {
  return [...new Set(text.match(PLACEHOLDER))].sort();
}

/** Puts the values into a text. A placeholder without a value stays as it is written. */
export function fillPlaceholders(text: string, values: MessageValues): string {
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
