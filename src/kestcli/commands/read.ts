/*
 * Gives out what the library holds: the sections of a document, its text, or raw bytes by digest.
 * Outline and read both get their text from open, which takes the front matter off Markdown, so
 * sizes and section bounds refer to the same body. Both answer in pages; blob gives a byte range
 * on request instead.
 */
import { stripYamlFrontmatter } from '../../shared/documents/frontMatter';
import { fail } from '../failure';
import { pageOf, textPageOf } from '../reading/pages';
import { estimateTokens, sectionsOf, slugOf } from '../reading/sections';
import type { Call } from './call';

export function outline(call: Call) {
  const { manifest, body } = open(call);
  // Without "--q" this is a list with one empty word, which every title includes, so all sections
  // stay.
  const words = call.text('q').toLowerCase().split(/\s+/);
  const entries = sectionsOf(body)
    .filter(({ title }) => words.every((word) => title.toLowerCase().includes(word)))
    .map(({ section_id, title, level, start, end }) => {
      // The bounds count characters of the string, while sizes are told in bytes of UTF-8: an "ü"
      // is one of the former and two of the latter.
      const byte_size = Buffer.byteLength(body.slice(start, end));
      return { section_id, title, level, byte_size, token_estimate: estimateTokens(byte_size) };
    });
  const { items: sections, ...page } = pageOf(entries, call.page());
  const { etag, doc_id, title, summary, version, guide } = manifest;
  const files = manifest.files.map(({ rel_path }) => rel_path);
  // When next_cursor is null, spreading it adds no hint.
  const hint = page.next_cursor && { hint: 'Find a heading with --q <words>, or go on with --cursor.' };
  return { etag, doc_id, title, summary, version, guide, files, ...page, ...hint, sections };
}

export function read(call: Call) {
  const { manifest, file, body } = open(call);
  const { etag, doc_id } = manifest;
  const wanted = call.text('section');
  // A heading serves as well as its id.
  const id = slugOf(wanted);
  // The text as given is tried as an id first and its slug second, so an exact id wins over a
  // heading that merely leads to another section.
  const sections = wanted ? sectionsOf(body) : [];
  const section = [wanted, id]
    .map((name) => sections.find(({ section_id }) => section_id === name))
    .find(Boolean);
  if (wanted && !section) {
    fail(404, 'section_not_found', `No section '${wanted}'. "kestcli doc outline ${doc_id}" lists them.`);
  }
  // Without a section both bounds are undefined, and slice gives the whole body.
  const page = textPageOf(body.slice(section?.start, section?.end), call.page());
  return { etag, doc_id, file: file.rel_path, section_id: section?.section_id, ...page };
}

export function blob(call: Call) {
  const digest = call.subject.toLowerCase();
  const bytes = call.store.blob(digest) ?? fail(404, 'not_found', `The library has no blob ${digest}.`);
  const whole = { digest, total_size: bytes.length };
  if (!call.has('range')) return { ...whole, base64: bytes.toString('base64') };
  const [, from, to] = /^(\d+)-(\d*)$/.exec(call.text('range')) ?? [];
  const first = Number(from);
  // Both ends are inclusive and stop at the last byte. Of 10 bytes, "4-" and "4-99" both give 4 to
  // 9.
  const last = Math.min(to ? Number(to) : bytes.length, bytes.length - 1);
  // Written as a negation to catch NaN too, which is what a range that does not match the pattern
  // leaves in first. A start behind the end fails here as well: of 10 bytes, "10-" compares 10
  // with 9. An empty blob has no valid range.
  if (!(first <= last))
    fail(416, 'invalid_range', `The range lies outside the blob's ${bytes.length} bytes.`);
  const content_range = `bytes ${first}-${last}/${bytes.length}`;
  // The end of toString is exclusive, hence the 1 added: "0-2" gives three bytes.
  return { ...whole, content_range, base64: bytes.toString('base64', first, last + 1) };
}

/** Scripts and data beside a document's text are given as they are. */
function open(call: Call) {
  // The first file is the document's own text and counts as Markdown whatever its name. It is
  // recognised by identity, so file has to be the very object from the manifest's list.
  const { manifest, file, text } = call.store.open(call.subject, call.text('file'));
  const isMarkdown = file === manifest.files[0] || /\.(md|markdown)$/i.test(file.rel_path);
  return { manifest, file, body: isMarkdown ? stripYamlFrontmatter(text) : text };
}
