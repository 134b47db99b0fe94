import { join } from 'node:path';
import { statOf } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { listFolder } from '../../paths/listFolder';
import { type DocLibraryManifest, docLibraryManifestsDir } from './library';

/** A file system's clock moves by steps: a second change within one step would not show. */
const CLOCK_STEP_MS = 2000;

let remembered: { state: string; manifests: readonly DocLibraryManifest[] } | undefined;

/** The manifests as they lie in their folder. Each is replaced whole, so the folder's time tells of any change. */
export function storedManifests(): readonly DocLibraryManifest[] {
  const folder = docLibraryManifestsDir();
  const status = statOf(folder);
  if (!status) return [];
  const state = `${folder} ${status.ino} ${status.mtimeMs}`;
  if (remembered?.state === state) return remembered.manifests;
  const isSettled = Math.abs(Date.now() - status.mtimeMs) > CLOCK_STEP_MS;
  const manifests = listFolder(folder)
    .map(({ name }) => name)
    .filter((name) => name.endsWith('.json'))
    .sort()
    .map((name) => readJsonRecord(join(folder, name)))
    .filter((manifest) => manifest !== undefined);
  remembered = isSettled ? { state, manifests } : undefined;
  return manifests;
}
