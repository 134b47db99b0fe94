/*
 * Finds downloaded documents in two places: the document library and the docs folder below the
 * downloads folder. Records and texts come from the library where its manifest marks the document
 * as downloaded, and otherwise from that folder. Library manifests are flattened on the way, so
 * that callers find the path, board and project types at the top level.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isSafeCatalogId } from '../../../shared/documents/safeNames';
import { isJsonObject, textList, trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { listFolder } from '../../paths/listFolder';
import { type DocLibraryManifest, type DocumentLibrary, docLibraryManifestsDir } from '../library/library';
import { storedManifests } from '../library/storedManifests';

/** The records of downloaded documents: those that the library keeps, then those that only an older version left. */
export function readDownloadedDocsMetaFromDisk(): JsonObject[] {
  const documents = new Map<string, JsonObject>();
  for (const manifest of storedManifests()) {
    const id = idOf(manifest);
    // Manifests from other sources are passed over, so a record in the former folder can still
    // stand for the same id.
    if (id && manifest.source === 'downloaded') documents.set(id, fromLibrary(id, manifest));
  }
  for (const record of recordsIn(formerFolder(), '.meta.json')) {
    const id = idOf(record);
    if (id && !documents.has(id)) documents.set(id, record);
  }
  return [...documents.values()];
}

/** The text of a downloaded document as the server sent it. */
export async function readDownloadedDocRawMarkdown(
  id: string,
  library: DocumentLibrary,
): Promise<string | undefined> {
  const name = id.trim();
  // The id becomes part of the file names below, so an unsafe one ends here.
  if (!isSafeCatalogId(name)) return undefined;
  const isInLibrary = readJsonRecord(join(docLibraryManifestsDir(), `${name}.json`))?.source === 'downloaded';
  // Without a downloaded manifest this is false; that and an empty text both lead on to the file
  // in the former folder.
  const text = isInLibrary && (await library.text(name));
  if (text) return text;
  const file = resolveContainedPath(backendState.DOWNLOADS_DIR, join('docs', `${name}.raw.md`));
  // A file that cannot be read counts as missing instead of failing the caller.
  return file && isFile(file) ? readFile(file, 'utf8').catch(() => undefined) : undefined;
}

const formerFolder = () => join(backendState.DOWNLOADS_DIR, 'docs');

const idOf = (record: JsonObject) => trimmed(record.doc_id) || trimmed(record.id);

function recordsIn(folder: string, ending: string): JsonObject[] {
  return listFolder(folder)
    .filter(({ name }) => name.endsWith(ending))
    .map(({ name }) => readJsonRecord(join(folder, name)))
    .filter((record) => record !== undefined);
}

function fromLibrary(id: string, manifest: DocLibraryManifest): JsonObject {
  const targeting = isJsonObject(manifest.targeting) ? manifest.targeting : {};
  // The fields after the spread win over the manifest's own. board_id holds a single board: a list
  // of x and y gives x, an empty list null.
  return {
    ...manifest,
    id,
    doc_id: id,
    rel_path: trimmed(manifest.install_path) || trimmed(manifest.rel_path),
    board_id: textList(targeting.boards)[0] ?? null,
    project_types: textList(targeting.project_types),
  };
}
