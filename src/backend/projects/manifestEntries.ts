import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isPlainObject } from '../../shared/settings/plainObjects';
import { rememberPerFile } from '../paths/fileMemory';

/** The targets of a folder's deploy manifest as they are written there; none when it cannot be read. */
export function manifestEntries(folder: string): readonly unknown[] {
  return entriesOf(join(folder, 'ipc-deploy.json')) ?? [];
}

const entriesOf = rememberPerFile((path): unknown[] => {
  try {
    const manifest: unknown = JSON.parse(readFileSync(path, 'utf8'));
    if (!isPlainObject(manifest)) return [];
    return [manifest.targets, manifest.applications].find(Array.isArray) ?? [];
  } catch {
    return [];
  }
});
