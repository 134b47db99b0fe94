/*
 * Turns a catalog entry into a complete Markdown file. The text is picked first, from the library,
 * the bundled source or a download, together with the version that belongs to it. It is then
 * cleaned into a body, hashed, and wrapped in a heading and a block of facts. The digest needs the
 * final body and the block needs the digest, so these steps cannot change places.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Text } from '../../../node/digest';
import { stripYamlFrontmatter } from '../../../shared/documents/frontMatter';
import { SERVER_PLACEHOLDER_DOC_RE } from '../../../shared/documents/placeholder';
import { trimmed } from '../../../shared/jsonValues';
import { backendState } from '../../context';
import { resolveContainedPath } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import {
  readDownloadedDocRawMarkdown,
  readDownloadedDocsMetaFromDisk,
} from '../downloads/downloadedDocuments';
import type { DocumentLibrary } from '../library/library';
import type { DocCatalogEntry } from '../records';
import { _rewrite_repo_relative_links } from './links';
import { _compare_doc_versions } from './versions';

export interface RenderedDocument {
  text: string;
  /** Covers the id, the version and the body, not what is written around them. */
  sha256: string;
  version: string;
}

/** Writes a document as a file of its own: its best text with a title and the facts about it. */
export async function _render_versioned_doc_markdown(
  document: DocCatalogEntry,
  library: DocumentLibrary,
): Promise<RenderedDocument> {
  const { doc_id, title = '' } = document;
  const { text, version } = await bestText(document, library);
  const body = bodyOf(document, text);
  const sha256 = sha256Text(`${doc_id}:${version}:${body}`);
  // A body with its own first-level title keeps it; one that starts with ## still gets this
  // heading.
  const heading = body.startsWith('# ') ? '' : `# ${title} (v${version})\n\n`;
  return { text: `${frontMatterOf(document, version, sha256)}${heading}${body}\n`, sha256, version };
}

/** The library's text or the application's own, unless a newer one was downloaded. */
async function bestText(
  { doc_id, version = '', source_file = '' }: DocCatalogEntry,
  library: DocumentLibrary,
): Promise<{ text: string; version: string }> {
  // A blank text from the library counts as none, and only then is the bundled file read.
  const text = (await library.text(doc_id))?.trim() || (await readBundledDocSource(source_file));
  const downloaded = (await readDownloadedDocRawMarkdown(doc_id, library))?.trim();
  if (!downloaded || SERVER_PLACEHOLDER_DOC_RE.test(downloaded)) return { text, version };
  const record = readDownloadedDocsMetaFromDisk().find((row) => (row.doc_id || row.id) === doc_id);
  // A download without a known version is given the document's own, so it wins only when there is
  // no other text. Equal versions, such as 2 and 2.0, also keep the text at hand.
  const downloadedVersion = trimmed(record?.version) || version;
  const isBetter = text === '' || _compare_doc_versions(downloadedVersion, version) > 0;
  return isBetter ? { text: downloaded, version: downloadedVersion } : { text, version };
}

/** The text of a file below the application's "docs" folder; empty for any other path. */
export async function readBundledDocSource(srcRel: string): Promise<string> {
  if (srcRel.trim() === '') return '';
  const { ROOT } = backendState;
  // The path counts from the root but must end up below docs: docs/a.md passes, package.json does
  // not.
  const file = resolveContainedPath(join(ROOT, 'docs'), join(ROOT, srcRel), { rejectSymlinks: false });
  return file && isFile(file) ? (await readFile(file, 'utf8')).trim() : '';
}

/**
 * Facts are stripped before the test for emptiness, so a text made of facts alone falls back to
 * the markdown and then to the summary. Links are rewritten only in a picked text with a
 * source_file, because they are relative to that file's folder.
 */
function bodyOf({ source_file = '', markdown = '', summary = '' }: DocCatalogEntry, text: string): string {
  const body = stripYamlFrontmatter(text).trim();
  if (body === '') return stripYamlFrontmatter(markdown).trim() || summary.trim();
  return source_file.trim() === '' ? body : _rewrite_repo_relative_links(body, source_file.trim()).trim();
}

function frontMatterOf(document: DocCatalogEntry, version: string, sha256: string): string {
  const facts = {
    doc_id: document.doc_id,
    title: document.title ?? '',
    layer: document.layer,
    project_types: document.project_types ?? [],
    board_id: document.board_id ?? null,
    version,
    updated_at: document.updated_at ?? '',
    source_file: document.source_file ?? '',
    sha256,
  };
  const lines = Object.entries(facts).map(([name, value]) => `${name}: ${notation(value)}\n`);
  return `---\n${lines.join('')}---\n\n`;
}

/**
 * JSON notation keeps a value with quotes or line breaks on one line. Lists are joined by hand to
 * get a blank after each comma.
 */
function notation(value: string | readonly string[] | null): string {
  return Array.isArray(value)
    ? `[${value.map((item) => JSON.stringify(item)).join(', ')}]`
    : JSON.stringify(value);
}
