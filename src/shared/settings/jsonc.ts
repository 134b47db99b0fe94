import { isPlainObject } from './plainObjects';
import type { JsonObject, JsonValue } from './records';

/** Reads JSON that people edit: comments, trailing commas and a byte-order mark are allowed. */
export function parseJsonc(raw: string, fileName = 'settings.json'): JsonObject {
  const value: JsonValue = JSON.parse(withoutTrailingCommas(withoutComments(raw.replace(/^\uFEFF/, ''))));
  if (!isPlainObject(value)) throw new Error(`Root of ${fileName} must be a JSON object.`);
  return value;
}

/** The form in which the workbench writes the JSON files that people may edit. */
export function formatJson(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

// Each pattern begins with a whole string, so that what looks like a comment or a comma inside one is passed over.
const STRING = /"(?:[^"\\]|\\[\s\S])*(?:"|$)/.source;
const COMMENTS = new RegExp(`${STRING}|//[^\\n\\r]*|/\\*(?:[\\s\\S]*?\\*/|[\\s\\S]*$)`, 'g');
const TRAILING_COMMAS = new RegExp(`${STRING}|,(?=\\s*[}\\]])`, 'g');

function withoutComments(text: string): string {
  return text.replace(COMMENTS, (part) => {
    if (part.startsWith('"')) return part;
    if (part.startsWith('/*') && !/^\/\*[\s\S]*\*\/$/.test(part))
      throw new Error('Unterminated JSON comment.');
    return ' ';
  });
}

function withoutTrailingCommas(text: string): string {
  return text.replace(TRAILING_COMMAS, (part) => (part === ',' ? '' : part));
}
