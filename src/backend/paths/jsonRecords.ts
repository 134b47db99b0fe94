import { readFileSync } from 'node:fs';
import { isJsonObject } from '../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { rememberPerFile } from './fileMemory';

/** The record in a JSON file; nothing when there is none. It is parsed only when the file changes. */
export const readJsonRecord = rememberPerFile((path): JsonObject | undefined => {
  try {
    const content: JsonValue = JSON.parse(readFileSync(path, 'utf8'));
    return isJsonObject(content) ? content : undefined;
  } catch {
    return undefined;
  }
});
