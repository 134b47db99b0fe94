/*
 * Checks how documents are chosen for a project, written out with their facts and placed in its
 * folder, along with the link and version rules underneath. The rendering tests first set up a
 * resources root with catalogWorld, and some add a download to its data folder. bundledLibrary
 * supplies no text, so a document's own text comes from its source_file. The choice, link and
 * version tests need no such world.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { sha256Text } from '../../../node/digest';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import { projectTree } from '../../paths/projectTree.fixture';
import { addToData, catalogWorld } from '../catalogWorld.fixture';
import type { DocCatalogEntry, DocumentChoice } from '../records';
import { bundledLibrary } from './bundledLibrary.fixture';
import { resolveContainedDocDestination } from './documentPlace';
import { _rewrite_repo_relative_links } from './links';
import { _render_versioned_doc_markdown } from './renderDocument';
import { selected_documents } from './selectDocuments';
import { _compare_doc_versions } from './versions';

/**
 * The extra fields are spread last, so a test can replace any default, for example project_types.
 */
const document = (id: string, more: Partial<DocCatalogEntry> = {}): DocCatalogEntry => ({
  id,
  doc_id: id,
  layer: 'common',
  rel_path: `.agents/docs/common/${id}.md`,
  project_types: ['desktop-app', 'arm-embedded-app'],
  ...more,
});

/**
 * The list runs against the layer order, so the expected ids also show the sorting; arm and all
 * share a layer and keep the order they have here.
 */
const CATALOG = [
  document('module', { layer: 'module', module: 'gpio' }),
  document('board', { layer: 'board', board_id: REFERENCE_BOARD_PROFILE }),
  document('arm', { platform: 'arm' }),
  document('react', { layer: 'stack', frontend: 'react' }),
  document('rust', { layer: 'stack', stacks: ['rust'] }),
  document('service', { project_types: ['backend-service'] }),
  document('all'),
];

test.each<[string, Partial<DocumentChoice>, string]>([
  ['a board project', {}, 'arm all rust board'],
  ['with a module', { modules: ['gpio'] }, 'arm all rust board module'],
  ['another board', { target_profile: 'other', lang: '' }, 'arm all'],
  ['a desktop project', { project_type: 'desktop-app', is_desktop: true }, 'all rust'],
  [
    'a page',
    { project_type: 'desktop-app', is_desktop: true, lang: 'web', stack_config: { frontend: 'react' } },
    'all react',
  ],
])('the documents for %s', (_, choice, ids) => {
  // With no target profile the reference board applies, and each choice overrides these defaults.
  // The service document fits neither project type used here, so no row expects it.
  const project = { project_type: 'arm-embedded-app', is_desktop: false, target_profile: '', lang: 'rust' };
  const chosen = selected_documents(CATALOG, { ...project, modules: [], ...choice });
  expect(chosen.map(({ id }) => id).join(' ')).toBe(ids);
});

test('a document is written with its facts, its title and links that can be read elsewhere', async () => {
  // The byte order mark, the CRLF line ends and the old facts must all be gone from the body
  // before it is hashed.
  catalogWorld({ 'docs/library/a.md': '\uFEFF---\r\nold: 1\r\n---\r\n\r\nSee [b](../b.md#x).' });
  const entry = document('a', { title: 'A "1"', version: '1.0', source_file: 'docs/library/a.md' });
  // Counted from docs/library, ../b.md#x is docs/b.md; the part from # on is dropped.
  const body = 'See b (`docs/b.md` in the Kest repository).';
  const sha256 = sha256Text(`a:1.0:${body}`);
  expect(await _render_versioned_doc_markdown(entry, bundledLibrary)).toEqual({
    sha256,
    version: '1.0',
    text: [
      '---',
      'doc_id: "a"',
      'title: "A \\"1\\""',
      'layer: "common"',
      'project_types: ["desktop-app", "arm-embedded-app"]',
      'board_id: null',
      'version: "1.0"',
      'updated_at: ""',
      'source_file: "docs/library/a.md"',
      `sha256: "${sha256}"`,
      '---',
      '',
      '# A "1" (v1.0)',
      '',
      body,
      '',
    ].join('\n'),
  });
});

// The own text has version 1.9. 1.10 beats it because 10 is more than 9, and 1.9.0 is merely
// equal. The last text loses although 2 is higher, since a placeholder is sorted out before
// versions are compared.
test.each([
  ['a newer download', '1.10', 'new', 'new'],
  ['a download that is not newer', '1.9.0', 'new', 'own'],
  ['what a server sends for a text that it lacks', '2', '# A\n\nDocument ID: `a`\n', 'own'],
])('of two texts the better one is used: %s', async (_, version, text, used) => {
  catalogWorld({ 'docs/a.md': 'own' });
  addToData({ 'downloads/docs/a.meta.json': { doc_id: 'a', version }, 'downloads/docs/a.raw.md': text });
  const entry = document('a', { version: '1.9', source_file: 'docs/a.md' });
  expect((await _render_versioned_doc_markdown(entry, bundledLibrary)).text).toContain(`\n${used}\n`);
});

test('without a text the summary stands in; files outside the documents are no source', async () => {
  // docs/../package.json resolves to a file beside docs, not below it, so its text counts as
  // empty. The entry has no markdown either, which leaves the summary.
  catalogWorld({ 'package.json': '{"secret": 1}' });
  const entry = document('a', { summary: 'short', source_file: 'docs/../package.json' });
  expect((await _render_versioned_doc_markdown(entry, bundledLibrary)).text).toMatch(/\nshort\n$/);
});

// Counted from docs, img/x.png becomes docs/img/x.png, while ../../x.md climbs out to ../x.md and
// leaves only its text. A link with no text shows the path instead.
test.each([
  ['![ a ](img/x.png)', 'a (`docs/img/x.png` in the Kest repository)'],
  ['[](x.md)', '`docs/x.md` in the Kest repository'],
  ['[out](../../x.md)', 'out'],
  ['[w](https://a/b) [h](#h) [r](/r)', '[w](https://a/b) [h](#h) [r](/r)'],
  ['~~~\n[x](x.md)\n~~~', '~~~\n[x](x.md)\n~~~'],
])('the link %j', (text, readable) => {
  expect(_rewrite_repo_relative_links(text, 'docs\\a.md')).toContain(readable);
});

// Missing parts count as 0, so 1.2 equals 1.2.0 and an empty version equals 0, while 2a counts as
// 2. Only the sign is checked, as the function returns a plain difference.
test('versions are compared part by part', () => {
  const signs = [
    ['1.2', '1.2.0'],
    ['1.10', '1.9'],
    ['', '0'],
    ['2a', '3'],
  ].map(([a = '', b = '']) => Math.sign(_compare_doc_versions(a, b)));
  expect(signs).toEqual([0, 1, 0, -1]);
});

test('documents go only below the documents of the project', () => {
  const folder = projectTree({ '.agents/docs/file': '', 'other/': '' });
  // The link leads to a folder that is still inside the project, yet link/a.md must be refused
  // merely for passing it.
  symlinkSync(join(folder, 'other'), join(folder, '.agents/docs/link'));
  mkdirSync(join(folder, '.agents/docs/common'));
  const place = (path: string) => resolveContainedDocDestination(folder, path);
  // The file itself need not exist, and blanks around the path are cut off.
  expect(place(' .agents/docs/common/a.md ')).toBe(join(folder, '.agents/docs/common/a.md'));
  const refused = ['link/a.md', 'file/a.md', '../a.md', 'a.txt', 'a:b.md'].map(
    (path) => `.agents/docs/${path}`,
  );
  expect([...refused, 'docs/a/b.md'].map(place)).toEqual(Array(6).fill(undefined));
});
