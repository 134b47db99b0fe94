import { join } from 'node:path';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import type { StoredDocument } from '../source/records';

/** What the library knows about one of its documents. */
export type DocLibraryManifest = JsonObject;

/** The store of documents that all projects share, as catalogs and downloads know it. */
export interface DocumentLibrary {
  /** What is known about each document; an empty list when the library cannot be asked. */
  manifests(): Promise<readonly DocLibraryManifest[]>;
  /** The text of a document as the library keeps it. */
  text(id: string): Promise<string | undefined>;
  save(document: JsonObject): Promise<StoredDocument>;
}

/** The library keeps one file here for each of its documents. Only the tool writes there. */
export function docLibraryManifestsDir(): string {
  return join(backendState.DATA_DIR, 'doc-library', 'manifests');
}
