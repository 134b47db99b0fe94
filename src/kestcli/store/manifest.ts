import { isJsonObject } from '../../shared/jsonValues';
import type { JsonValue } from '../../shared/settings/records';

/** All that is known of a document without reading it. */
export type DocLibraryManifest = {
  doc_id: string;
  kind: 'doc' | 'skill';
  title: string;
  summary: string;
  /** The shelf that it stands on in the hub. */
  catalog: string;
  groups: string[];
  tags: string[];
  badges: string[];
  targeting: Targeting;
  guide: { when_to_use: string; intents: string[]; concepts: string[] };
  /** The first of its headings, for searching. */
  headings: string[];
  version: string;
  updated_at: string;
  section_count: number;
  token_estimate: number;
  origin: { repo_source_file?: string; server_url?: string; path?: string };
  /** Where a copy goes in a project; empty for what is never copied into one. */
  install_path: string;
  source: 'bundled' | 'downloaded' | 'imported';
  /** The first is the document's own text. */
  files: StoredFile[];
  etag: string;
};

/** Whom a document is for. An empty list leaves nobody out. */
export type Targeting = Record<(typeof TARGETS)[number], string[]>;

const TARGETS = ['personas', 'project_types', 'boards', 'stacks', 'modules'] as const;

/** A small file is the blob of its digest; a large one is its chunks in their order. */
export type StoredFile = { rel_path: string; digest: string; size: number; chunks: { digest: string }[] };

/** The shelf of the manuals of the application itself, which are for its guide and not for projects. */
export const PRODUCT_CATALOG = 'product';

export function blobsOf({ digest, chunks }: StoredFile): string[] {
  return chunks.length > 0 ? chunks.map((chunk) => chunk.digest) : [digest];
}

export const isDigest = (text: unknown): text is string =>
  typeof text === 'string' && /^[0-9a-f]{64}$/.test(text);

/** One file that somebody has edited by hand must not take the lists down with it. */
export function isManifest(value: JsonValue): value is DocLibraryManifest {
  if (!isJsonObject(value)) return false;
  const { targeting, guide, files } = value;
  if (!isJsonObject(targeting) || !isJsonObject(guide) || !isJsonObject(value.origin)) return false;
  const lists = [value.groups, value.tags, value.badges, value.headings, guide.intents, guide.concepts];
  return (
    [value.doc_id, value.title, value.summary, value.etag].every((text) => typeof text === 'string') &&
    [...lists, ...TARGETS.map((name) => targeting[name])].every(Array.isArray) &&
    Array.isArray(files) &&
    files.length > 0 &&
    files.every((file) => hasDigest(file) && Array.isArray(file.chunks) && file.chunks.every(hasDigest))
  );
}

function hasDigest(value: JsonValue): value is { digest: string; chunks: JsonValue } {
  return isJsonObject(value) && isDigest(value.digest);
}
