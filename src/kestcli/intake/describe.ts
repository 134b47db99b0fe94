import { sha256Text } from '../../node/digest';
import { stripYamlFrontmatter } from '../../shared/documents/frontMatter';
import { isJsonObject, textList, trimmed } from '../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { isForBoards } from '../reading/scope';
import { estimateTokens, sectionsOf, slugOf } from '../reading/sections';
import { type DocLibraryManifest, PRODUCT_CATALOG, type StoredFile, type Targeting } from '../store/manifest';
import type { NewDocument } from '../store/store';

export interface TextFile {
  rel_path: string;
  text: string;
}

/** A document as it arrives. */
export interface Draft extends Pick<DocLibraryManifest, 'source' | 'origin'> {
  /** What it says of itself, or others say of it. */
  facts: JsonObject;
  /** Its own text first. */
  files: [TextFile, ...TextFile[]];
  /** Who vouches for it; never its own word. */
  badges?: string[];
  installPath?: string;
  /** A larger file is kept in pieces of this size. */
  chunkBytes?: number;
}

const MIB = 1024 * 1024;
const MAX_CHUNKS = 64;
const MAX_HEADINGS = 40;
const CATALOGS = ['armBoards', 'core', 'desktop', PRODUCT_CATALOG];

/** Makes the manifest and the blobs of a document. What its facts leave open is taken from its text. */
export function describe({ facts, files, source, origin, badges = [], ...wishes }: Draft): NewDocument {
  const body = stripYamlFrontmatter(files[0].text);
  const sections = sectionsOf(body);
  const headings = sections.filter(({ isHeaded }) => isHeaded).map(({ title }) => title);
  const title = short(trimmed(facts.title) || trimmed(facts.name) || headings[0] || firstProse(body), 160);
  const doc_id = trimmed(facts.doc_id) || idFor(title);
  const summary = short(trimmed(facts.summary) || trimmed(facts.description) || firstProse(body), 400);
  const targeting = targetingOf(facts);
  const catalog = CATALOGS.find((name) => name === facts.catalog) ?? catalogFor(targeting);
  const guide = { ...facts, ...(isJsonObject(facts.guide) && facts.guide) };
  const layer = targeting.boards.length > 0 ? 'board' : 'common';
  const blobs = new Map<string, Buffer>();
  const content = {
    doc_id,
    kind: facts.kind === 'skill' ? ('skill' as const) : ('doc' as const),
    title,
    summary,
    catalog,
    groups: names(facts.groups),
    tags: names(facts.tags),
    badges,
    targeting,
    guide: {
      when_to_use: short(trimmed(guide.when_to_use), 600) || summary,
      intents: names(guide.intents),
      concepts: names(guide.concepts),
    },
    headings: headings.slice(0, MAX_HEADINGS).map((heading) => short(heading, 80)),
    version: trimmed(facts.version) || '1.0.0',
    updated_at: trimmed(facts.updated_at) || new Date().toISOString().slice(0, 10),
    section_count: sections.length,
    token_estimate: estimateTokens(Buffer.byteLength(body)),
    origin,
    install_path:
      catalog === PRODUCT_CATALOG ? '' : (wishes.installPath ?? `.agents/docs/${layer}/${doc_id}.md`),
    source,
    files: files.map((file) => cutIntoBlobs(file, wishes.chunkBytes, blobs)),
  };
  return { manifest: { ...content, etag: etagOf(content) }, blobs };
}

export const etagOf = (content: unknown): string => `"${sha256Text(JSON.stringify(content)).slice(0, 32)}"`;

/** The same title gives the same id, so that a new edition takes the place of the old one. */
function idFor(title: string): string {
  const slug = slugOf(title);
  const latin = slug.match(/[a-z0-9]+/g)?.join('-');
  const parts = latin === slug ? [slug] : [latin, sha256Text(title).slice(0, 8)];
  return `imported.${parts.filter(Boolean).join('-')}`;
}

/** The first paragraph that is neither a heading, a table, a picture nor code. */
function firstProse(body: string): string {
  const paragraphs = body.slice(0, 8192).split(/\n\s*\n/);
  const withoutHeadings = paragraphs.map((text) => text.replace(/^#.*$/gm, '').trim());
  return withoutHeadings.find((text) => /^[\p{L}\p{N}*_]/u.test(text) && !/\n[=-]+$/.test(text)) ?? '';
}

function short(text: string, most: number): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > most ? `${line.slice(0, most - 1)}…` : line;
}

/** Rows of a server's catalog name one board, one module and a platform where documents have lists. */
function targetingOf(facts: JsonObject): Targeting {
  const said = { ...facts, ...(isJsonObject(facts.targeting) && facts.targeting) };
  return {
    personas: names(said.personas ?? (said.platform === 'arm' ? 'kest-arm' : undefined)),
    project_types: names(said.project_types),
    boards: names(said.boards ?? said.board_id).filter((board) => board !== 'null'),
    stacks: names(said.stacks),
    modules: names(said.modules ?? said.module),
  };
}

/** A list, or one text with commas. */
export function names(value: JsonValue | undefined): string[] {
  const all = typeof value === 'string' ? value.split(',') : textList(value);
  return [...new Set(all.map((name) => name.trim()).filter(Boolean))];
}

function catalogFor(targeting: Targeting): string {
  if (isForBoards(targeting) || targeting.modules.length > 0) return 'armBoards';
  const { personas, project_types } = targeting;
  return personas.join() === 'kest-desktop' || project_types.join() === 'desktop-app' ? 'desktop' : 'core';
}

function cutIntoBlobs({ rel_path, text }: TextFile, wish = MIB, blobs: Map<string, Buffer>): StoredFile {
  const bytes = Buffer.from(text);
  // A blob has to fit into one answer, and each chunk costs its reader a run of the tool.
  const size = Math.ceil(Math.min(Math.max(wish, bytes.length / MAX_CHUNKS, 1), 16 * MIB));
  const chunks = Array.from({ length: Math.ceil(bytes.length / size) || 1 }, (_, index) => {
    const piece = bytes.subarray(index * size, (index + 1) * size);
    const digest = sha256Text(piece);
    blobs.set(digest, piece);
    return { digest };
  });
  return { rel_path, digest: sha256Text(bytes), size: bytes.length, chunks: chunks.length > 1 ? chunks : [] };
}
