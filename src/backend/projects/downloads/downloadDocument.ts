/*
 * Turns a fetched document bundle into a library record, stores it and then syncs the projects.
 * The reading step is separate from the storing step so that a board profile's download can use it
 * for its own documents. It refuses empty text, a wrong digest and an unsafe id or path before
 * anything is stored.
 */
import { isSafeCatalogId, isSafeDocRelPath } from '../../../shared/documents/safeNames';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import type { ResourceBundle } from '../../catalog/source/records';
import { refuse } from '../../refusal';
import { syncAllProjects } from '../operations/syncProjects';
import { checkDigest } from './digests';
import type { DownloadServices } from './syncCatalog';

/** Puts a fetched document into the document library and into every project that uses it. */
export async function installDocument(itemId: string, bundle: ResourceBundle, services: DownloadServices) {
  const id = trimmed(bundle.doc_id) || trimmed(bundle.id) || itemId;
  // The empty catalog row means that facts such as version and path come from the bundle alone, or
  // from the defaults.
  const { record, digest } = readDocument(id, bundle, {});
  const stored = await services.resources.saveDocument(record);
  if (!stored.ok) {
    refuse(stored.error || 'The document library refused the document.', {
      status: stored.status ?? 502,
      error_code: stored.error_code,
    });
  }
  const answer = await syncAllProjects(services);
  const { doc_id, version } = record;
  return { ...answer, downloaded_doc: { doc_id, version, ...digest, saved_to: stored.stored_at } };
}

/** Checks a document bundle and makes of it what the document library stores under this id. */
export function readDocument(id: string, bundle: ResourceBundle, catalogRow: JsonObject) {
  const markdown = typeof bundle.markdown === 'string' ? bundle.markdown : '';
  if (markdown.trim() === '') {
    refuse(`The server sent no text for document '${id}'.`, {
      status: 502,
      error_code: 'empty_document',
    });
  }
  // Taken over the markdown exactly as it was sent; trimming it first would change the digest.
  const digest = checkDigest('Document', markdown, bundle.sha256);
  const row = isJsonObject(bundle.doc) ? bundle.doc : catalogRow;
  // The id is checked before the path because the default path is built from it.
  if (!isSafeCatalogId(id)) refuseUnsafe(`Unsafe document ID '${id}' in server bundle.`);
  const path = trimmed(bundle.rel_path) || trimmed(row.rel_path) || `.agents/docs/board/${id}.md`;
  if (!isSafeDocRelPath(path)) {
    refuseUnsafe(`Unsafe document rel_path '${path}' in server bundle.`);
  }
  const version = trimmed(bundle.version) || trimmed(row.version) || '1.0.0';
  // Drops source_file from the stored facts. The spread below comes first, so the checked id,
  // version and path replace whatever the row says of them.
  const { source_file: _, ...facts } = row;
  const doc = { ...facts, id, doc_id: id, version, rel_path: path };
  return { digest, record: { doc_id: id, version, markdown, sha256: digest.sha256, rel_path: path, doc } };
}

/** Refuses what would be written to another place than it is meant for. */
export function refuseUnsafe(error: string): never {
  refuse(error, { status: 502, error_code: 'unsafe_path' });
}
