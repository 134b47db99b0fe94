/*
 * Loads the library's manifest files in the order of their names and hands out the same array
 * again while the folder's state stays the same.
 */
import { join } from 'node:path';
import { readJsonRecord } from '../../paths/jsonRecords';
import { listFolder } from '../../paths/listFolder';
import { type DocLibraryManifest, docLibraryManifestsDir } from './library';
import { libraryState } from './libraryState';

let remembered: { state: string; manifests: readonly DocLibraryManifest[] } | undefined;

/** The manifests as they lie in their folder. */
export function storedManifests(): readonly DocLibraryManifest[] {
  // Taken before the files are read, so a change during the reading makes the next state differ.
  const state = libraryState();
  if (state && remembered?.state === state) return remembered.manifests;
  const folder = docLibraryManifestsDir();
  const manifests = listFolder(folder)
    .map(({ name }) => name)
    .filter((name) => name.endsWith('.json'))
    .sort()
    .map((name) => readJsonRecord(join(folder, name)))
    .filter((manifest) => manifest !== undefined);
  // Without a state, nothing is remembered and the next call reads again.
  remembered = state ? { state, manifests } : undefined;
  return manifests;
}
