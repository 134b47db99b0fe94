/*
 * Reads the backend's document library over HTTP and turns its loosely shaped JSON into the
 * guide's own types. Requests take one path: get asks for the base address, addressOf builds the
 * URL, and ask fetches it and throws on a refusal. Search and index share one list query. Missing
 * fields and lists become empty values instead of errors.
 */
import { isJsonObject, parseJsonObject, trimmed } from '../../../shared/jsonValues';
import type { WorkbenchPersona } from '../../../shared/persona';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';

const MAX_HITS = 8;
const MAX_CONTENT_BYTES = 16_384;
const MAX_MANUAL_ENTRIES = 50;
const MANUAL_PREFIX = 'kest.manual.';
const TIMEOUT_MS = 15_000;

export type GuideDocKind = 'doc' | 'skill';

export interface GuideDocHit {
  docId: string;
  kind: GuideDocKind;
  title: string;
  summary: string;
  whenToUse: string;
}

export type GuideManualEntry = Omit<GuideDocHit, 'summary'>;

/** The document library as the guide reads it. Each operation throws when the backend refuses or is not there. */
export interface GuideDocClient {
  search(persona: WorkbenchPersona, query: string, kind?: GuideDocKind): Promise<GuideDocHit[]>;
  /** A section's text; without a section the outline, as JSON. */
  read(docId: string, section?: string): Promise<string>;
  /** The chapters of the manual. */
  index(persona: WorkbenchPersona): Promise<GuideManualEntry[]>;
}

type Query = Record<string, string | number | undefined>;

/** `getBaseUrl` starts the backend when none runs. */
export function createGuideDocClient(getBaseUrl: () => Promise<string>): GuideDocClient {
  // The base address is asked for on every request and not kept, so a change of port between two
  // calls does no harm.
  const get = async (path: string, query: Query = {}) => ask(addressOf(await getBaseUrl(), path, query));
  // Records without an id are dropped, because read would have nothing to ask for.
  const list = async (query: Query) =>
    recordsOf((await get('resources', query)).items)
      .map(toHit)
      .filter(({ docId }) => docId);
  return {
    // The slice holds the limit even if the backend answers with more.
    search: async (persona, q, kind) =>
      (await list({ persona, q, kind, limit: MAX_HITS })).slice(0, MAX_HITS),
    read: async (docId, section) => {
      // Encoding keeps an id in one path segment: "a/b" becomes "a%2Fb".
      const path = `resources/${encodeURIComponent(docId)}`;
      if (!section) return outlineOf(await get(`${path}/outline`));
      const text = String(
        (await get(`${path}/content`, { section, max_bytes: MAX_CONTENT_BYTES })).content ?? '',
      );
      // UTF-8 text never has more UTF-16 units than bytes, so an answer that keeps to max_bytes
      // passes uncut.
      return text.length > MAX_CONTENT_BYTES ? `${text.slice(0, MAX_CONTENT_BYTES)}\n[truncated]` : text;
    },
    // The index is a search narrowed by id prefix. The limit of 50 counts before the filter, so
    // other documents that match use up places.
    index: async (persona) =>
      (await list({ persona, q: 'kest.manual', limit: MAX_MANUAL_ENTRIES }))
        .filter(({ docId }) => docId.startsWith(MANUAL_PREFIX))
        .map(({ docId, kind, title, whenToUse }) => ({ docId, kind, title, whenToUse })),
  };
}

function addressOf(base: string, path: string, query: Query): string {
  // Without this an unset kind would be sent as the word "undefined". A zero is kept.
  const given = Object.entries(query).filter(([, value]) => value !== undefined && value !== '');
  const search = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
  return `${base.replace(/\/+$/, '')}/api/doc-library/${path}${search && `?${search}`}`;
}

async function ask(address: string): Promise<JsonObject> {
  const response = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT_MS) });
  // The body is read before the status is judged, so that a failed response can supply its own
  // error text.
  const body = parseJsonObject(await response.text()) ?? {};
  // A body with ok false is a refusal even under HTTP 200. A body without ok counts as success.
  if (response.ok && body.ok !== false) return body;
  throw new Error(trimmed(body.error) || `Doc library request failed (HTTP ${response.status}).`);
}

function recordsOf(list: JsonValue | undefined): JsonObject[] {
  return Array.isArray(list) ? list.filter(isJsonObject) : [];
}

/**
 * Each field has a fallback: id for doc_id, "doc" for an unknown kind, and the nested guide for
 * when_to_use.
 */
function toHit(item: JsonObject): GuideDocHit {
  return {
    docId: trimmed(item.doc_id) || trimmed(item.id),
    kind: item.kind === 'skill' ? 'skill' : 'doc',
    title: trimmed(item.title),
    summary: trimmed(item.summary),
    whenToUse: trimmed(item.when_to_use) || (isJsonObject(item.guide) ? trimmed(item.guide.when_to_use) : ''),
  };
}

function outlineOf({ doc_id, title, summary, guide, sections }: JsonObject): string {
  const brief = ({ section_id, title, level, byte_size }: JsonObject) => ({
    section_id,
    title,
    level,
    byte_size,
  });
  return JSON.stringify({ doc_id, title, summary, guide, sections: recordsOf(sections).map(brief) });
}
