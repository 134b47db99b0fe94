import { type Dirent, readdirSync } from 'node:fs';

/** What a folder holds, in the order in which the system lists it; nothing when it cannot be read. */
export function listFolder(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}
