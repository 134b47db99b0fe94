import { isUtf8 } from 'node:buffer';
import { readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { readFrontMatter } from '../../shared/documents/frontMatter';
import { isSafeRelativePath } from '../../shared/documents/safeNames';
import { isJsonObject, trimmed } from '../../shared/jsonValues';
import { type UiText, uiText } from '../../shared/language/authoredText';
import type { JsonObject, JsonValue } from '../../shared/settings/records';
import { fail } from '../failure';
import type { Draft, TextFile } from './describe';

const FACTS_FILE = 'kest-doc.json';
const SKILL_FILE = 'SKILL.md';
const MAX_FILES = 500;
const MAX_MIB = 64;
const MAX_BYTES = MAX_MIB * 1024 * 1024;
const MARKDOWN = /\.(md|markdown)$/i;
/** A text that was copied from a chat can begin so. Facts may stand behind an empty line, too. */
const RULE_AT_TOP = /^\uFEFF?(?=---\r?\n[ \t]*\r?\n(?!\s*[a-z_]+:\s))/;

interface Gathered {
  files: TextFile[];
  /** Links, and files that hold no text. */
  leftOut: string[];
  path?: string;
}

/** Reads what an import names: a text, a list of files, a file or a folder. */
export function gather(request: JsonObject): { draft: Draft; leftOut: string[] } {
  const found = filesOf(request);
  const { leftOut, path } = found;
  const files = found.files.map(withRuleAtTop);
  const stated = { ...factsIn(files), ...(isJsonObject(request.metadata) && request.metadata) };
  const own = ownText(files, trimmed(stated.entry), path !== undefined);
  if (!own)
    reject(uiText('No main text was found: a folder needs a SKILL.md, a README.md or a Markdown file.'));
  if (own.text.includes('\0')) reject(noTextIn(own.rel_path));
  const others = files.filter((file) => file !== own && file.rel_path !== FACTS_FILE);
  const draft: Draft = {
    facts: { ...(own.rel_path === SKILL_FILE && { kind: 'skill' }), ...readFrontMatter(own.text), ...stated },
    files: [own, ...others],
    source: 'imported',
    origin: path ? { path } : {},
    chunkBytes: chunkBytesOf(request),
  };
  return { draft, leftOut };
}

export function chunkBytesOf({ chunk_threshold_bytes: bytes }: JsonObject): number | undefined {
  return typeof bytes === 'number' && bytes > 0 ? bytes : undefined;
}

/** Ends an import with a fault of the document, which a verification shows as its result. */
export function reject(error: UiText): never {
  fail(422, 'invalid_document', error, { errors: [error], warnings: [] });
}

function filesOf({ markdown, files, file_path, dir_path }: JsonObject): Gathered {
  const listed = Array.isArray(files) ? files.map(listedFile) : [];
  if (typeof markdown === 'string') listed.unshift({ rel_path: 'index.md', text: markdown });
  if (new Set(listed.map((file) => file.rel_path)).size < listed.length) {
    fail(400, 'invalid_input', 'Two files have the same path.');
  }
  if (listed.length > 0) return { files: listed, leftOut: [] };

  const named = trimmed(file_path) || trimmed(dir_path);
  if (!named) fail(400, 'invalid_input', 'Give markdown, files, file_path or dir_path.');
  const path = resolve(named);
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found) reject(uiText('There is no file or folder at {path}.', { path }));
  if (found.isDirectory()) return readFolder(path);
  if (basename(path) === FACTS_FILE) return readFolder(dirname(path));
  if (found.size > MAX_BYTES) rejectAsTooLarge();
  const text = found.isFile() && MARKDOWN.test(path) ? readText(path) : undefined;
  if (text === undefined) reject(noTextIn(path));
  // A link may lead to it from among the user's settings.
  const real = realpathSync(path);
  const folder = dirname(real);
  // Among other downloads it comes alone: those are not for agents.
  if (basename(real) === SKILL_FILE && readFrontMatter(text).name === basename(folder))
    return readFolder(folder);
  return { files: [{ rel_path: basename(path), text }], leftOut: [], path };
}

/** What readers would take for the beginning of its facts gets a block without any before it. */
function withRuleAtTop({ rel_path, text }: TextFile): TextFile {
  return { rel_path, text: MARKDOWN.test(rel_path) ? text.replace(RULE_AT_TOP, '---\n---\n') : text };
}

function listedFile(entry: JsonValue): TextFile {
  const { rel_path, content }: JsonObject = isJsonObject(entry) ? entry : {};
  const path = trimmed(rel_path);
  if (!isSafeRelativePath(path))
    reject(
      uiText(
        "“{path}” cannot be used: a file's path must lie within the document's folder and hold no “\\” or “:”.",
        { path },
      ),
    );
  return { rel_path: path, text: typeof content === 'string' ? content : '' };
}

/** Links are not followed: a folder from elsewhere must not bring the user's own files before an agent. */
function readFolder(path: string): Gathered {
  const gathered: Gathered = { files: [], leftOut: [], path };
  const folders = [''];
  let entries = 0;
  let bytes = 0;
  for (const folder of folders) {
    for (const entry of readdirSync(join(path, folder), { withFileTypes: true })) {
      if (entry.name.startsWith('.') || entry.name === 'node_modules') continue;
      const rel_path = folder + entry.name;
      entries += 1;
      bytes += entry.isFile() ? statSync(join(path, rel_path)).size : 0;
      if (entries > MAX_FILES || bytes > MAX_BYTES) rejectAsTooLarge();
      const text = entry.isFile() ? readText(join(path, rel_path)) : undefined;
      if (text !== undefined) gathered.files.push({ rel_path, text });
      else if (entry.isDirectory()) folders.push(`${rel_path}/`);
      else gathered.leftOut.push(rel_path);
    }
  }
  return gathered;
}

function readText(path: string): string | undefined {
  const bytes = readFileSync(path);
  return isUtf8(bytes) && !bytes.includes(0) ? bytes.toString('utf8') : undefined;
}

function factsIn(files: TextFile[]): JsonObject {
  const text = files.find(({ rel_path }) => rel_path === FACTS_FILE)?.text ?? '{}';
  try {
    const facts: JsonValue = JSON.parse(text);
    if (isJsonObject(facts)) return facts;
  } catch {
    // Told below, like any other content that is no record.
  }
  return reject(uiText('{path} does not hold a JSON object.', { path: FACTS_FILE }));
}

/** Of a list of files the first leads; a folder has no first one. */
function ownText(files: TextFile[], entry: string, isFolder: boolean): TextFile | undefined {
  const named = (name: string) => files.find(({ rel_path }) => rel_path.toLowerCase() === name.toLowerCase());
  if (entry) return named(entry);
  const usual = named(SKILL_FILE) ?? named('index.md') ?? named('README.md');
  if (usual) return usual;
  const [first, second] = files.filter(({ rel_path }) => MARKDOWN.test(rel_path));
  if (isFolder && first && second && depthOf(first) === depthOf(second)) {
    reject(
      uiText(
        'This folder holds several documents. Import them one by one, or name the one that leads to the others index.md.',
      ),
    );
  }
  return first;
}

/** A folder's own files come before those of the folders in it. */
const depthOf = ({ rel_path }: TextFile) => rel_path.split('/').length;

const noTextIn = (path: string) => uiText('{path} is not a Markdown file in UTF-8.', { path });

function rejectAsTooLarge(): never {
  reject(
    uiText('A document may have {files} files and {size} MiB at most.', { files: MAX_FILES, size: MAX_MIB }),
  );
}
