/*
 * Turns requests about library documents into argument lists for the command-line tool and hands
 * back what it answers. Query fields become flags, while larger inputs travel as JSON through the
 * tool's standard input. Answers that are passed on as they are include failures, so callers have
 * to look at `ok`. Lists are kept in memory for as long as the library's state stays the same, and
 * a document's raw text is put together from its manifest and the blobs named there.
 */
import { resolve } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { expandHome } from '../../paths/expandHome';
import { libraryState } from './libraryState';
import { type DocToolAnswer, runKestCliDoc } from './runTool';

/** The value of a field of a query, by its name. */
export type Query = (field: string) => string | undefined;

const FACETS = [
  'persona',
  'project_type',
  'board',
  'stack',
  'module',
  'kind',
  'catalog',
  'group',
  'tag',
  'source',
];

export const getDocLibraryGuide = () => runKestCliDoc(['guide']);
export const validateAllLibraryDocuments = () => runKestCliDoc(['validate']);
export const getDocOutline = (id: string) => runKestCliDoc(['outline', id]);
export const getDocManifest = (id: string) => runKestCliDoc(['manifest', id]);
export const removeLibraryDocument = (id: string) => runKestCliDoc(['remove', id]);

export const getDocIndexMap = (query: Query) =>
  runKestCliDoc([
    'index-map',
    '--all',
    ...flags([...FACETS, 'intent', 'concept', 'q', 'cursor', 'max_bytes'], query),
  ]);

const MOST_LISTS = 20;
/**
 * Holds answers for one state at a time. The empty starting state matches no real one, because a
 * call without a state never gets as far as the comparison.
 */
let known = { state: '', lists: new Map<string, DocToolAnswer>() };

/** The guide asks for its manual with every question, so a list is read again only after a change. */
export async function listDocResources(query: Query): Promise<DocToolAnswer> {
  const words = ['list', '--all', ...flags([...FACETS, 'q', 'limit', 'cursor', 'max_bytes'], query)];
  const state = libraryState();
  if (!state) return runKestCliDoc(words);
  if (known.state !== state) known = { state, lists: new Map() };
  // Held across the wait below: if another call moves on to a newer state meanwhile, this answer
  // lands in the old map and is not served for the new state.
  const { lists } = known;
  const name = words.join('\n');
  const answer = lists.get(name) ?? (await runKestCliDoc(words));
  // Failures are not kept, so the next call tries again. With 20 lists in the map, further ones
  // are run each time until the state changes.
  if (answer.ok === true && lists.size < MOST_LISTS) lists.set(name, answer);
  return answer;
}

export const getDocContent = (id: string, query: Query) =>
  runKestCliDoc(['read', id, ...flags(['section', 'file', 'cursor', 'max_bytes'], query)]);

export const recommendLibraryDocuments = (context: JsonObject) =>
  runKestCliDoc(['recommend', '--stdin'], context);

export const saveDownloadedDocumentToLibrary = (document: JsonObject) =>
  runKestCliDoc(['save-download', '--stdin'], document);

export const seedLibraryDocuments = (overwrite: boolean) =>
  runKestCliDoc(['seed', ...(overwrite ? ['--overwrite'] : [])]);

/**
 * `dry_run` comes after the spread, so the caller's own value cannot turn the check into a real
 * import.
 */
export const verifyLocalDocument = (options: JsonObject) =>
  importLocalDocument({ ...options, dry_run: true });

export function importLocalDocument(options: JsonObject): Promise<DocToolAnswer> {
  const { markdown, metadata, files, chunk_threshold_bytes: chunkBytes } = options;
  const isDryRun = Boolean(options.dry_run);
  // Relative paths are resolved against this process's working folder. An empty path is falsy, and
  // spreading that adds no member.
  const absolute = (name: string) =>
    trimmed(options[name]) && { [name]: resolve(expandHome(trimmed(options[name]))) };
  // Members in an unexpected form are dropped without a word: a `chunk_threshold_bytes` of 0 or
  // "4096" does not reach the tool.
  return runKestCliDoc([isDryRun ? 'verify' : 'import', '--stdin'], {
    ...absolute('file_path'),
    ...absolute('dir_path'),
    ...(typeof markdown === 'string' && { markdown }),
    ...(isJsonObject(metadata) && { metadata }),
    ...(Array.isArray(files) && { files: files.map(withTextContent) }),
    overwrite: Boolean(options.overwrite),
    ...(isDryRun && { dry_run: true }),
    ...(typeof chunkBytes === 'number' && chunkBytes > 0 && { chunk_threshold_bytes: chunkBytes }),
  });
}

export type BlobResult =
  | { ok: true; bytes: Buffer; totalSize: number; digest: string; contentRange?: string }
  | { ok: false; failure: DocToolAnswer };

/** The range is "first-last" or "first-". */
export async function readLibraryBlob(digest: string, range?: string): Promise<BlobResult> {
  const answer = await runKestCliDoc(['blob', digest, ...(range ? ['--range', range] : [])]);
  if (answer.ok !== true) return { ok: false, failure: answer };
  return {
    ok: true,
    bytes: Buffer.from(trimmed(answer.base64), 'base64'),
    totalSize: Number(answer.total_size) || 0,
    digest: trimmed(answer.digest) || digest,
    contentRange: trimmed(answer.content_range) || undefined,
  };
}

/** A document's own text with its front matter; nothing when it cannot be had whole. */
export async function readLibraryDocumentRawText(id: string): Promise<string | undefined> {
  const { manifest } = await getDocManifest(id);
  // Only the first file of the manifest is read.
  const [file] = recordsOf(isJsonObject(manifest) ? manifest.files : undefined);
  if (!file) return undefined;
  const chunks = recordsOf(file.chunks);
  const pieces: Buffer[] = [];
  // A file without chunks is fetched by its own digest. One blob that fails gives up the whole
  // text, so no caller gets a part of it.
  for (const { digest } of chunks.length > 0 ? chunks : [file]) {
    const blob = await readLibraryBlob(trimmed(digest));
    if (!blob.ok) return undefined;
    pieces.push(blob.bytes);
  }
  // Decoded only after joining, because a chunk may end in the middle of a character that takes
  // several bytes.
  return Buffer.concat(pieces).toString('utf8');
}

/**
 * A blank value gives no flag, and other values are passed on untrimmed. Only the first underscore
 * is replaced, which is enough for names such as `max_bytes`, which becomes `--max-bytes`.
 */
function flags(fields: string[], query: Query): string[] {
  return fields.flatMap((field) => {
    const value = query(field);
    return value?.trim() ? [`--${field.replace('_', '-')}`, value] : [];
  });
}

/**
 * An entry that is no record becomes an empty path with empty content, and a content of 5 becomes
 * "5".
 */
function withTextContent(file: JsonValue): JsonObject {
  const { rel_path = '', content }: JsonObject = isJsonObject(file) ? file : {};
  return { rel_path, content: String(content ?? '') };
}

const recordsOf = (list: JsonValue | undefined) => (Array.isArray(list) ? list.filter(isJsonObject) : []);
