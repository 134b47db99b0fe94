/*
 * Builds one list of documents from the library's manifests and from rows that come from outside.
 * Manifests become entries first; then each well-formed outside row is laid over the entry with
 * the same id, or starts a new one. Downloads come after the server's rows, so they win. The map
 * keeps one entry for each id, at the place where that id first appeared.
 */
import { isSafeCatalogId, isSafeDocRelPath } from '../../../shared/documents/safeNames';
import { isJsonObject, textList, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { readDownloadedDocsMetaFromDisk } from '../downloads/downloadedDocuments';
import type { DocLibraryManifest, DocumentLibrary } from '../library/library';
import { isDocumentRow, type OutsideDocument, wellFormed } from '../outsideRows';
import { DOC_LAYER_ORDER, type DocCatalogEntry, type DocLayer } from '../records';
import { cachedRows } from '../source/catalogCache';

/** All documents: the library's, then those that the server offered or that were downloaded, laid over them. */
export async function get_merged_documentation_catalog(library: DocumentLibrary): Promise<DocCatalogEntry[]> {
  const documents = new Map<string, DocCatalogEntry>();
  for (const manifest of await library.manifests()) {
    if (manifest.kind !== 'doc' || !isSafeDocRelPath(manifest.install_path)) continue;
    const entry = manifestToCatalogDocEntry(manifest);
    documents.set(entry.doc_id, entry);
  }
  const added = [...cachedRows('documentation_library'), ...readDownloadedDocsMetaFromDisk()];
  for (const row of wellFormed(added, isDocumentRow)) {
    // `doc_id` goes before `id`. A row without a path may pass, since `overlay` finds one for it.
    const id = (row.doc_id || row.id || '').trim();
    if (!isSafeCatalogId(id) || (row.rel_path && !isSafeDocRelPath(row.rel_path))) continue;
    documents.set(id, overlay(id, documents.get(id), row));
  }
  return [...documents.values()];
}

/**
 * Members that are missing or in another form become empty values, so the entry is complete
 * whatever the manifest holds. Only the first board and the first module are kept. The platform is
 * set only when "kest-arm" is the sole persona: with a second one the joined text differs.
 */
export function manifestToCatalogDocEntry(manifest: DocLibraryManifest): DocCatalogEntry {
  const id = trimmed(manifest.doc_id);
  const targeting = recordOf(manifest.targeting);
  const personas = textList(targeting.personas);
  const boards = textList(targeting.boards);
  const stacks = textList(targeting.stacks);
  const modules = textList(targeting.modules);
  const layer = deriveLayerFromManifest(manifest);
  return {
    id,
    doc_id: id,
    kind: trimmed(manifest.kind),
    title: trimmed(manifest.title),
    summary: trimmed(manifest.summary),
    catalog: trimmed(manifest.catalog),
    groups: textList(manifest.groups),
    badges: Array.isArray(manifest.badges) ? manifest.badges : [],
    personas,
    tier: layer,
    layer,
    project_types: textList(targeting.project_types),
    board_id: boards[0] ?? null,
    ...(stacks.length > 0 && { stacks }),
    ...(modules.length > 0 && { module: modules[0] }),
    ...(personas.join() === 'kest-arm' && { platform: 'arm' }),
    ...(Object.hasOwn(FRONTENDS, id) && { frontend: FRONTENDS[id] }),
    version: trimmed(manifest.version),
    updated_at: trimmed(manifest.updated_at),
    section_count: Number(manifest.section_count) || 0,
    token_estimate: Number(manifest.token_estimate) || 0,
    source_file: trimmed(recordOf(manifest.origin).repo_source_file),
    rel_path: trimmed(manifest.install_path),
    source: trimmed(manifest.source),
  };
}

/** Documents about how a page is served are for projects whose page is served that way. */
const FRONTENDS: Readonly<Record<string, string>> = {
  'stack.browser-react': 'react',
  'stack.browser-static': 'static',
};

/**
 * The first name that is a known layer wins: the folder under `.agents/docs/`, then the groups in
 * their order, where "docs/stack" counts as "stack". If none is known, a document with target
 * boards belongs to "board" and any other to "common".
 */
function deriveLayerFromManifest({ install_path, groups, targeting }: DocLibraryManifest): DocLayer {
  const folder = /^\.agents\/docs\/([^/]+)\//.exec(trimmed(install_path))?.[1];
  const named = [folder, ...textList(groups).map((group) => group.replace(/^docs\//, ''))];
  const isForOneBoard = textList(recordOf(targeting).boards).length > 0;
  return named.map(layerNamed).find((layer) => layer) ?? (isForOneBoard ? 'board' : 'common');
}

/** An outside record says everything about a document but where its source lies in the application. */
function overlay(id: string, known: DocCatalogEntry | undefined, row: OutsideDocument): DocCatalogEntry {
  // A layer that the row names but the catalogs do not know becomes "board"; it does not fall back
  // to the layer of the known entry.
  const layer = layerNamed((row.layer || row.tier || known?.layer || '').trim()) ?? 'board';
  // For a new id "manual" without layer and path this gives `.agents/docs/board/manual.md`.
  const rel_path = row.rel_path?.trim() || known?.rel_path || `.agents/docs/${layer}/${id}.md`;
  // Taken out of the row so that the known entry's own value survives the spread below.
  const { source_file: _, ...facts } = row;
  // The checked values come last, because the row may hold its own `id`, `layer` or `rel_path` in
  // raw form.
  return { ...known, ...facts, id, doc_id: id, layer, rel_path };
}

const layerNamed = (name: string | undefined) => DOC_LAYER_ORDER.find((layer) => layer === name);

const recordOf = (value: JsonValue | undefined): JsonObject => (isJsonObject(value) ? value : {});
