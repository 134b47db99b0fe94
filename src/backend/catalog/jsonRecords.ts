import { type Dirent, readdirSync, readFileSync } from 'node:fs';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { rememberPerFile } from '../paths/fileMemory';
import { isJsonObject } from '../requestValues';

/** The record in a JSON file; nothing when there is none. Windows ask for the catalogs all the time. */
export const readJsonRecord = rememberPerFile((path): JsonObject | undefined => {
  try {
    const content: JsonValue = JSON.parse(readFileSync(path, 'utf8'));
    return isJsonObject(content) ? content : undefined;
  } catch {
    return undefined;
  }
});

/** What a folder holds, in the order in which the system lists it; nothing when there is no such folder. */
export function listFolder(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}
