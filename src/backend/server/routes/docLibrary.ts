import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import type { DocToolAnswer } from '../../catalog/library/runTool';
import {
  getDocContent,
  getDocIndexMap,
  getDocLibraryGuide,
  getDocManifest,
  getDocOutline,
  importLocalDocument,
  listDocResources,
  readLibraryBlob,
  recommendLibraryDocuments,
  removeLibraryDocument,
  saveDownloadedDocumentToLibrary,
  seedLibraryDocuments,
  validateAllLibraryDocuments,
  verifyLocalDocument,
} from '../../catalog/library/toolCalls';
import { type Answer, failure, json, jsonWithStatus, notFound } from '../answers';
import type { RouteRequest, RouteTable } from '../router';

/** The document library. Each route is one run of its tool, whose answer it passes on. */
export const docLibraryRoutes = {
  'GET /api/doc-library': async () => json(await getDocLibraryGuide()),
  'GET /api/doc-library/guide': async () => json(await getDocLibraryGuide()),
  'GET /api/doc-library/validate': async () => json(await validateAllLibraryDocuments()),
  'GET /api/doc-library/index-map': indexMap,
  'GET /api/doc-library/resources': async ({ query }) => jsonWithStatus(await listDocResources(query)),
  'GET /api/doc-library/resources/*': partOfDocument,
  'GET /api/doc-library/blobs/*': blob,
  'POST /api/doc-library/recommendations': async ({ body }) =>
    jsonWithStatus(await recommendLibraryDocuments(body)),
  'POST /api/doc-library/verify': async ({ body }) => jsonWithStatus(await verify(body)),
  'POST /api/doc-library/import': async ({ body }) => jsonWithStatus(await importLocalDocument(body)),
  'POST /api/doc-library/delete': async ({ body }) =>
    jsonWithStatus(await removeLibraryDocument(trimmed(body.doc_id) || trimmed(body.id))),
  'POST /api/doc-library/seed': async ({ body }) =>
    jsonWithStatus(await seedLibraryDocuments(Boolean(body.overwrite))),
} satisfies RouteTable;

async function indexMap({ query, headers }: RouteRequest): Promise<Answer> {
  const answer = await getDocIndexMap(query);
  const etag = trimmed(answer.etag);
  const isKnown = answer.ok === true && etag !== '' && headers['if-none-match']?.trim() === etag;
  return isKnown ? { status: 304, body: '', headers: { ETag: etag } } : tagged(answer);
}

async function partOfDocument({ rest, query }: RouteRequest): Promise<Answer> {
  const [encodedId = '', part, ...more] = rest.split('/').filter(Boolean);
  if (part === undefined || more.length > 0) return notFound();
  const id = decoded(encodedId);
  if (id === undefined) return failure(400, 'Malformed doc_id encoding.', 'invalid_doc_id');
  if (part === 'outline') return tagged(await getDocOutline(id));
  if (part === 'content') return tagged(await getDocContent(id, query));
  if (part !== 'manifest') return notFound();
  const answer = await getDocManifest(id);
  return tagged(answer, isJsonObject(answer.manifest) ? answer.manifest.etag : undefined);
}

async function blob({ rest, headers }: RouteRequest): Promise<Answer> {
  const digest = decoded(rest);
  if (digest === undefined) return failure(400, 'Malformed digest encoding.', 'invalid_digest');
  const found = await readLibraryBlob(digest, /^bytes=(\d+-\d*)$/i.exec(headers.range?.trim() ?? '')?.[1]);
  if (!found.ok) return jsonWithStatus(found.failure);
  return {
    status: found.contentRange ? 206 : 200,
    body: found.bytes,
    headers: {
      'Content-Type': 'application/octet-stream',
      'Accept-Ranges': 'bytes',
      ETag: `"${found.digest}"`,
      'Cache-Control': 'public, max-age=31536000, immutable',
      ...(found.contentRange && { 'Content-Range': found.contentRange }),
    },
  };
}

function verify(body: JsonObject): Promise<DocToolAnswer> {
  const isDownload =
    body.mode === 'download' || (typeof body.sha256 === 'string' && typeof body.markdown === 'string');
  return isDownload ? saveDownloadedDocumentToLibrary({ ...body, dry_run: true }) : verifyLocalDocument(body);
}

function tagged(answer: DocToolAnswer, etag: JsonValue | undefined = answer.etag): Answer {
  return jsonWithStatus(answer, answer.ok === true && trimmed(etag) ? { ETag: trimmed(etag) } : undefined);
}

/** No program can be given a word with a NUL in it. */
function decoded(piece: string): string | undefined {
  try {
    return piece.includes('%00') ? undefined : decodeURIComponent(piece);
  } catch {
    return undefined;
  }
}
