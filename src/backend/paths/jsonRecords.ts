import { readFileSync } from 'node:fs';
import { parseJsonObject } from '../../shared/jsonValues';
import type { JsonObject } from '../../shared/settings/records';
import { rememberPerFile } from './fileMemory';

/** The record in a JSON file; nothing when there is none. It is parsed only when the file changes. */
export const readJsonRecord = rememberPerFile((path): JsonObject | undefined => {
  try {
    return parseJsonObject(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
});
