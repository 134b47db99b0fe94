import { join } from 'node:path';
import { replaceJsonFile } from '../../../node/replaceFile';
import { backendState } from '../../context';
import { readJsonRecord } from '../../paths/jsonRecords';
import type { ResourceCatalog } from './records';

/** Where the answer of the last successful catalog sync is kept. */
export function remoteCatalogCachePath(): string {
  return join(backendState.DATA_DIR, 'remote-catalog.json');
}

export function saveRemoteCatalogCache(catalog: ResourceCatalog): Promise<void> {
  return replaceJsonFile(remoteCatalogCachePath(), catalog);
}

export function loadRemoteCatalogCache(): ResourceCatalog | undefined {
  return readJsonRecord(remoteCatalogCachePath());
}

type CatalogList = 'hardware_profiles' | 'documentation_library' | 'skills_and_tools';

/** The rows of one list of that answer. */
export function cachedRows(list: CatalogList) {
  const rows = loadRemoteCatalogCache()?.[list];
  return Array.isArray(rows) ? rows : [];
}
