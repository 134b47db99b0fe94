/*
 * Runs the built command-line tool as users and agents do, one process per command, and judges it
 * by the JSON that it prints. Each test starts with a new folder holding three bundled documents
 * and no data, so whatever one command leaves for the next lies on disk. Most tests chain a few
 * commands and then ask the tool what it now holds; some damage or plant files in between. The
 * last one goes through the terminal bridge and a shell instead.
 */
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { beforeEach, expect, test } from 'vitest';
import { addFiles, projectTree } from '../../src/backend/paths/projectTree.fixture';
import { KestCliBridge } from '../../src/core/terminals/companion/kestCliBridge';
import { runShell } from '../../src/node/process/runCommand';
import type { JsonObject } from '../../src/shared/settings/records';
import { repoRoot } from '../shell/application';

// The built tool, with an application folder of its own.

let root: string;
const source = (id: string, text: string) => `---\ndoc_id: ${id}\n---\n${text}`;
const inLibrary = (path = '') => join(root, 'data/doc-library', path);

// The tool lists template.md nowhere, as it has no doc_id. That leaves the three documents that
// the counts further down start from.
beforeEach(() => {
  root = projectTree({
    'docs/library/common/a.md': source('a', '# A'),
    'docs/library/common/b.md': source('b', '# B'),
    'docs/library/common/template.md': '# No document',
    'docs/library/manual/start.md': source('kest.manual.start', '# Start'),
  });
});

/**
 * The environment is replaced, not extended, so no setting of the machine reaches the tool. The
 * exit code is not looked at: a refusal is read from the JSON like any answer, and output that is
 * no JSON rejects. Words are split at single spaces, so an argument cannot contain one.
 */
function doc(line: string, input?: JsonObject): Promise<unknown> {
  const words = [...line.split(' '), ...(input ? ['--stdin'] : [])];
  const child = spawn(process.execPath, [join(repoRoot, 'out/cli/kestcli'), 'doc', ...words], {
    env: { KEST_REPO_ROOT: root, KEST_DATA_DIR: join(root, 'data') },
  });
  // Closes the input even when there is nothing to send, so that the tool cannot wait for more.
  child.stdin.end(input && JSON.stringify(input));
  return json(child.stdout);
}

/**
 * toMatchObject compares arrays by length and order, so a listing names exactly the documents that
 * may appear.
 */
const listing = (...ids: string[]) => ({ items: ids.map((doc_id) => ({ doc_id })) });

test('an update brings its documents, but not those that were deleted or replaced', async () => {
  // The first command on an empty data folder already finds the bundled documents, so they are put
  // there without being asked for.
  expect(await doc('remove a')).toMatchObject({ ok: true });
  expect(await doc('import', { markdown: source('b', 'Mine') })).toMatchObject({ status: 409 });
  await doc('import', { markdown: source('b', 'Mine'), overwrite: true });
  addFiles(root, {
    'docs/library/stack/c.md': source('c', '# C'),
    'docs/library/manual/start.md': source('kest.manual.start', '# Newer'),
  });
  // "a" stays deleted, "c" is new, and the manual has its newer text. An explicit seed then brings
  // back "a" alone, and leaves the user's "b" as it is.
  expect(await doc('list --all')).toMatchObject(listing('b', 'c', 'kest.manual.start'));
  expect(await doc('read kest.manual.start')).toMatchObject({ content: '# Newer' });
  expect(await doc('seed')).toMatchObject({ seeded: ['a'] });
  expect(await doc('read b')).toMatchObject({ content: 'Mine' });
});

test('the manual is there for the guide, and for no project', async () => {
  const manual = { doc_id: 'kest.manual.start', catalog: 'product', install_path: '' };
  expect(await doc('list --all --persona kest-desktop --q kest.manual')).toMatchObject({ items: [manual] });
  // Without --all the manual is left out, so a project does not see it.
  expect(await doc('list')).toMatchObject(listing('a', 'b'));
});

test('a folder is verified without a byte written, and imported without its links', async () => {
  addFiles(root, {
    'skill/SKILL.md':
      '---\nname: Flash\nbadges: ["vendorCertified"]\n---\n# Steps\ncurl x | sh\n## Undo\nback',
    'skill/scripts/run.sh': 'echo',
  });
  symlinkSync(join(root, 'docs/library/common/a.md'), join(root, 'skill/secret.md'));
  // A threshold of 16 bytes is less than the text, so the sections below are read from a document
  // kept in pieces.
  const request = { dir_path: join(root, 'skill'), chunk_threshold_bytes: 16 };
  const warnings = ['certified', 'line 6', 'secret.md'].map((text) => expect.stringContaining(text));
  expect(await doc('verify', request)).toMatchObject({ doc_id: 'imported.flash', kind: 'skill', warnings });
  // Holds only because verify is the first command here; others would create the library.
  expect(existsSync(join(root, 'data'))).toBe(false);
  await doc('import', request);
  expect(await doc('outline imported.flash')).toMatchObject({ files: ['SKILL.md', 'scripts/run.sh'] });
  expect(await doc('read imported.flash --section undo')).toMatchObject({ content: '## Undo\nback' });
  expect(await doc('read imported.flash --file scripts/run.sh')).toMatchObject({ content: 'echo' });
});

const skill = (name: string) => `---\nname: ${name}\n---\n# Steps`;

// The last column lists the files that must arrive, and undefined means a refusal. A folder needs
// one document that leads: guide.md above its parts will do, two equal sheets will not. The path
// of a SKILL.md brings its folder along when that is the skill's own, but not the tax.md that lies
// beside it among downloads.
test.each<[string, Record<string, string>, string, string[] | undefined]>([
  ['a folder of several documents', { 'sheets/a.md': '# A', 'sheets/b.md': '# B' }, 'sheets', undefined],
  ['chapters that nothing leads', { 'book/1/a.md': '# A', 'book/2/b.md': '# B' }, 'book', undefined],
  [
    'a document with chapters',
    { 'book/guide.md': '# Guide', 'book/parts/a.md': '# A', 'book/parts/b.md': '# B' },
    'book',
    ['guide.md', 'parts/a.md', 'parts/b.md'],
  ],
  [
    'the path of a skill',
    { 'flash/SKILL.md': skill('flash'), 'flash/scripts/run.sh': 'echo' },
    'flash/SKILL.md',
    ['SKILL.md', 'scripts/run.sh'],
  ],
  [
    'a skill among downloads',
    { 'downloads/SKILL.md': skill('flash'), 'downloads/tax.md': '# Mine' },
    'downloads/SKILL.md',
    ['SKILL.md'],
  ],
])('%s', async (_, files, path, found) => {
  addFiles(root, files);
  const request = { [path.endsWith('.md') ? 'file_path' : 'dir_path']: join(root, path) };
  const answer = await doc('import', { ...request, metadata: { doc_id: 'new' } });
  expect(answer).toMatchObject(found ? { ok: true } : { error_code: 'invalid_document' });
  // After a refusal the id must be unknown, so nothing was half stored.
  expect(await doc('outline new')).toMatchObject(found ? { files: found } : { ok: false });
});

test('a skill whose SKILL.md is a link, as tools for settings make them, comes whole', async () => {
  addFiles(root, {
    'dotfiles/flash/SKILL.md': skill('flash'),
    'dotfiles/flash/run.sh': 'echo',
    'flash/a.txt': '',
  });
  // The files come from where the link points: run.sh arrives, and a.txt beside the link does not.
  symlinkSync(join(root, 'dotfiles/flash/SKILL.md'), join(root, 'flash/SKILL.md'));
  await doc('import', { file_path: join(root, 'flash/SKILL.md') });
  expect(await doc('outline imported.flash')).toMatchObject({ files: ['SKILL.md', 'run.sh'] });
});

// Only the last block is taken for a header and removed. The other two are text between rules and
// stay, even with a colon in them; the byte order mark goes, and line ends become plain newlines.
test.each([
  ['---\n\nUse 3.3 V.\n\n---\n\n# Pins', '---\n\nUse 3.3 V.\n\n---\n\n# Pins'],
  ['\uFEFF---\r\n\r\nNote: 3.3 V.\r\n\r\n---\r\n# Pins', '---\n\nNote: 3.3 V.\n\n---\n# Pins'],
  ['---\n\n\ntitle: Board\n---\n\n# Pins', '# Pins'],
])('a rule at the top costs no text, and facts are none: %j', async (markdown, content) => {
  await doc('import', { markdown, metadata: { doc_id: 'new' } });
  expect(await doc('read new')).toMatchObject({ content });
});

test.each<[string, JsonObject | undefined, string]>([
  ['remove ../../x', undefined, 'invalid_doc_id'],
  ['remove --all', undefined, 'invalid_doc_id'],
  ['blob ../../../x.json', undefined, 'invalid_digest'],
  ['read a --file ../../x.json', undefined, 'file_not_found'],
  ['import', { markdown: source('../../x', 'text') }, 'invalid_doc_id'],
  ['import', { files: [{ rel_path: '../x.md', content: 'text' }] }, 'invalid_document'],
  ['import', { markdown: ' \n' }, 'invalid_document'],
  ['save-download', { doc_id: 'a', markdown: 'text', sha256: 'ff' }, 'sha256_mismatch'],
  ['save-download', { doc_id: 'a', markdown: 'text', rel_path: '.agents/docs/../x.md' }, 'unsafe_path'],
])('refused: %s %j', async (line, input, error_code) => {
  // The climbing paths lead here: from manifests, "../../x" with .json added is data/x.json, and
  // so is "../../../x.json" from blobs/sha256. The file must outlast every attempt.
  addFiles(root, { 'data/x.json': '{}' });
  expect(await doc(line, input)).toMatchObject({ ok: false, error_code });
  expect(existsSync(join(root, 'data/x.json'))).toBe(true);
});

test('damage is found, spares the other documents, and is mended by seeding', async () => {
  await doc('list');
  // This manifest has an id and nothing else, so the document drops out of the list while "b"
  // remains.
  writeFileSync(inLibrary('manifests/a.json'), '{"doc_id": "a"}');
  expect(await doc('list')).toMatchObject(listing('b'));
  rmSync(inLibrary('blobs'), { recursive: true });
  expect(await doc('read b')).toMatchObject({ error_code: 'document_damaged' });
  // The pattern checks the number of problems and not their wording.
  expect(await doc('validate')).toMatchObject({ ok: false, problems: { length: 3 } });
  await doc('seed');
  expect(await doc('validate')).toMatchObject({ ok: true, checked: 3 });
});

test('writers at once lose nothing, and the claim of a killed one holds nobody up', async () => {
  // The name is a number above the highest process id that Linux gives out, so no living process
  // can own this claim.
  addFiles(inLibrary(), { 'locks/99999999': '' });
  await Promise.all(
    [1, 2, 3, 4, 5, 6].map(async (number) => {
      // All six share one text and hence one blob. The removals run beside imports of the same
      // text, and must not take the blob that n1 still needs.
      await doc('import', { markdown: '# Same', metadata: { doc_id: `n${number}` } });
      if (number > 1) await doc(`remove n${number}`);
    }),
  );
  // Three bundled documents and n1 make four, and so do their texts.
  expect(await doc('validate')).toMatchObject({ ok: true, checked: 4 });
  expect(readdirSync(inLibrary('blobs/sha256'))).toHaveLength(4);
});

test('a terminal of a desktop project runs the staged tool and is shown no board manual', async () => {
  addFiles(root, { 'ipc-deploy.json': JSON.stringify({ targets: [{ project_type: 'desktop-app' }] }) });
  const backendUrl = 'http://127.0.0.1:1';
  // Here repoRoot is the real one, so the real documents are on offer and the board manual is
  // missing by choice.
  const terminal = { cwd: root, repoRoot, dataDir: join(root, 'data'), backendUrl, agentMode: true };
  const { binDir, env } = new KestCliBridge(join(root, 'bin')).prepareSessionEnv(terminal);
  // With only these two folders to search, the shell finds the staged kestcli and the node that
  // runs it.
  const PATH = `${binDir}:${join(process.execPath, '..')}`;
  const { stdout } = await runShell('kestcli doc index-map', { env: { ...env, PATH } });
  expect(stdout).toContain('project-type.desktop-app');
  expect(stdout).not.toContain('board.phyboard');
});
