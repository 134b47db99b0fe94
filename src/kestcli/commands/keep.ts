/*
 * Takes documents into the library and checks those it holds. Imports and downloads differ in how
 * they make a draft; both then pass through admit, which describes the draft, refuses what cannot
 * be kept, and either reports or stores. A download brings its own id and may replace a document,
 * while an import needs leave for that.
 */
import { sha256Text } from '../../node/digest';
import { readFrontMatter } from '../../shared/documents/frontMatter';
import { SERVER_PLACEHOLDER_DOC_RE } from '../../shared/documents/placeholder';
import { isSafeDocRelPath } from '../../shared/documents/safeNames';
import { isJsonObject, textList, trimmed, word } from '../../shared/jsonValues';
import { type UiText, uiText } from '../../shared/language/authoredText';
import type { JsonObject } from '../../shared/settings/records';
import { fail } from '../failure';
import { type Draft, describe } from '../intake/describe';
import { chunkBytesOf, gather, reject } from '../intake/gather';
import { warningsAbout } from '../intake/warnings';
import { damagedText, invalidIdText, isDocumentId } from '../store/store';
import type { Call } from './call';

export function importDocument(call: Call, request: JsonObject) {
  const { draft, leftOut } = gather(request);
  return admit(call, draft, warningsAbout(draft, leftOut), request);
}

/** A download takes the place of whatever has its id. */
export function saveDownload(call: Call) {
  const request = call.input();
  const text = typeof request.markdown === 'string' ? request.markdown : '';
  const row = isJsonObject(request.doc) ? request.doc : {};
  const id = trimmed(request.doc_id) || trimmed(request.id);
  const kept = call.store.find(id);
  const [expected, computed] = [word(request.sha256), sha256Text(text)];
  // The digest is compared only when the request has one.
  if (expected && expected !== computed) {
    fail(
      422,
      'sha256_mismatch',
      `Document SHA-256 verification failed: expected ${expected}, got ${computed}.`,
    );
  }
  const installPath = trimmed(request.rel_path) || trimmed(row.rel_path) || `.agents/docs/board/${id}.md`;
  // The default path is checked as well, since it contains the id from the request.
  if (!isSafeDocRelPath(installPath)) fail(400, 'unsafe_path', `Unsafe document rel_path '${installPath}'.`);
  // A placeholder is refused only where it would replace a document; under a new id it is taken
  // in.
  if (kept && SERVER_PLACEHOLDER_DOC_RE.test(text.trim())) {
    reject(uiText('The server has only a placeholder for {id}. The library keeps its own text.', { id }));
  }
  const version = trimmed(request.version) || trimmed(row.version);
  // Later facts win: the catalog row over the text's front matter, and over both the id and
  // version settled above. An empty version adds nothing, so that one from the front matter can
  // stand.
  const draft: Draft = {
    facts: { ...readFrontMatter(text), ...row, doc_id: id, ...(version && { version }) },
    files: [{ rel_path: 'index.md', text }],
    source: 'downloaded',
    badges: textList(row.badges),
    origin: { repo_source_file: kept?.origin.repo_source_file, server_url: trimmed(request.server_url) },
    installPath,
    chunkBytes: chunkBytesOf(request),
  };
  // Replaces whatever the request says about overwriting. Its dry_run still counts.
  return admit(call, draft, warningsAbout(draft, []), { ...request, overwrite: true });
}

export function validate({ store }: Call) {
  // Listing and checking share one call, so that a document removed in between is not counted as
  // lost.
  const { ids, lost } = store.withoutWriters(() => {
    const ids = store.ids();
    return { ids, lost: ids.filter((id) => store.isLost(id)) };
  });
  const found = {
    checked: ids.length,
    problems: lost.map((doc_id) => ({ doc_id, error: damagedText(doc_id) })),
  };
  const [first] = found.problems;
  // The first problem gives the error its text; the answer still lists them all. An empty library
  // passes with 0 checked.
  return first ? fail(500, 'document_damaged', first.error, found) : found;
}

function admit({ store, seeds }: Call, draft: Draft, warnings: UiText[], { overwrite, dry_run }: JsonObject) {
  const document = describe(draft);
  const { doc_id: id, title, version, kind, section_count, token_estimate } = document.manifest;
  if (section_count === 0) reject(uiText('The document has no text.'));
  // Without either, the id would be made from an empty title. It would be the same for all such
  // documents, and they would take each other's place.
  if (!title && !draft.facts.doc_id) reject(uiText('The document needs a title or a heading.'));
  if (!isDocumentId(id)) fail(400, 'invalid_doc_id', invalidIdText(id), { errors: [invalidIdText(id)] });
  // A function, because it has to look up the existing document afresh: keepUp may add one with
  // this id after the checks above.
  const report = () => {
    const kept = store.find(id);
    const existing = kept ? { version: kept.version, source: kept.source } : null;
    return {
      doc_id: id,
      title,
      version,
      kind,
      section_count,
      token_estimate,
      errors: [],
      warnings,
      existing,
    };
  };
  // Leaves before anything is written, keepUp included. Only the boolean true counts, not the text
  // "true".
  if (dry_run === true) return { ...report(), dry_run };
  seeds.keepUp();
  // The look-up and the put belong in one change: apart, another run could store the same id
  // between them. The answer's "existing" therefore tells what stood there just before.
  return store.change(() => {
    const before = report();
    if (before.existing && overwrite !== true) {
      fail(409, 'already_exists', uiText('The library already has a document {id}.', { id }), before);
    }
    store.put(document);
    return { ...before, stored_at: store.manifestPath(id) };
  });
}
