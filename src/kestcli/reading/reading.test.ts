/*
 * Checks section cutting, byte paging, front matter, project selection and search on documents
 * built in memory. The manifests come from the intake's `describe`, so selection and search also
 * depend on how it turns facts into targeting and tags. Those results are compared as ids in one
 * string, so order counts as much as membership.
 */
import { expect, test } from 'vitest';
import { readFrontMatter } from '../../shared/documents/frontMatter';
import type { JsonObject } from '../../shared/settings/records';
import { describe } from '../intake/describe';
import { textPageOf } from './pages';
import { forProject, type Scope } from './scope';
import { search } from './search';
import { sectionsOf } from './sections';

const document = (doc_id: string, facts: JsonObject = {}, text = 'Text') =>
  describe({
    facts: { doc_id, ...facts },
    files: [{ rel_path: 'a.md', text }],
    source: 'imported',
    origin: {},
  }).manifest;
const idsOf = (documents: { doc_id: string }[]) => documents.map(({ doc_id }) => doc_id).join(' ');

test('a section reaches to the next heading of its rank; code has no headings', () => {
  // Three backticks do not close a fence of four, so `# comment` stays code. The last `---`
  // follows a blank line and makes no heading.
  const text = 'Before\n\n# A\n````sh\n```\n# comment\n````\n## [接線](x) `v2` ##\nb\n\nA\n===\nc\n\n---\n';
  expect(
    sectionsOf(text).map(({ section_id, level, start, end }) => [section_id, level, text.slice(start, end)]),
  ).toEqual([
    ['introduction', 1, 'Before\n\n'],
    ['a', 1, '# A\n````sh\n```\n# comment\n````\n## [接線](x) `v2` ##\nb\n\n'],
    ['接線-v2', 2, '## [接線](x) `v2` ##\nb\n\n'],
    ['a-2', 1, 'A\n===\nc\n\n---\n'],
  ]);
});

// A limit of 1 is raised to 4, the longest character, or the cursor would never advance: the first
// page is then the three bytes of `第`.
test.each([1, 7, 20])('pages of %i bytes give the text back', (maxBytes) => {
  const text = '第一行 🙂\nsecond line\n\n最後';
  let joined = '';
  for (let cursor: string | null = '0'; cursor !== null; ) {
    const page = textPageOf(text, { cursor: Number(cursor), maxBytes });
    joined += page.content;
    cursor = page.next_cursor;
  }
  expect(joined).toBe(text);
});

test('facts may be written in the usual ways', () => {
  // The version must stay text, since as a number 1.10 would become 1.1.
  const text =
    '---\nname: \'it\'\'s\'\nversion: 1.10\ndescription: >\n  one\n  two\ntags:\n- a\n- "b"\nstacks: [go, "c, d"]\n---\n';
  expect(readFrontMatter(text)).toEqual({
    name: "it's",
    version: '1.10',
    description: 'one two',
    tags: ['a', 'b'],
    stacks: ['go', 'c, d'],
  });
});

/**
 * Each document has at most one fact that sets it apart, so a wrong result points to one rule.
 * `manual` is expected nowhere, being in the product catalog.
 */
const LIBRARY = [
  document('gpio', { modules: ['gpio'] }),
  document('board', { board_id: 'x' }),
  document('rust', { stacks: ['rust'] }),
  document('arm', { platform: 'arm' }),
  document('desktop', { project_types: ['desktop-app'] }),
  document('manual', { catalog: 'product' }),
  document('all'),
];

test.each<[string, Partial<Scope>, string]>([
  ['no project', {}, 'arm all desktop'],
  [
    'a board',
    { projectType: 'arm-embedded-app', board: 'x', stacks: ['c', 'rust'], modules: ['gpio'] },
    'arm all rust board gpio',
  ],
  ['another board', { projectType: 'arm-embedded-app', board: 'y' }, 'arm all'],
  ['a desktop project, as a terminal names it', { projectType: 'desktop-app' }, 'all desktop'],
  [
    'the same, as the hub does',
    { projectType: 'desktop-app', board: 'desktop.host-os.native' },
    'all desktop',
  ],
])('the documents for %s', (_, scope, ids) => {
  // The persona stays `kest-arm` even for the desktop cases, where `forProject` itself must switch
  // to `kest-desktop`.
  const nothing = { persona: 'kest-arm', projectType: '', board: '', stacks: [], modules: [] };
  expect(idsOf(forProject(LIBRARY, { ...nothing, ...scope }))).toBe(ids);
});

// No document holds every word of the split question, so its telling parts `split` and `pane` are
// tried: `panes` scores 3 for the tag plus 5 for the id.
test.each([
  ['pane', 'panes keys'],
  ['pane shortcuts', 'keys'],
  ['How do I split a pane?', 'panes keys'],
  ['如何分割窗格', 'panes'],
  ['nothing', ''],
])('a search for "%s"', (query, ids) => {
  const documents = [
    document('keys', {}, '# Shortcuts\n## For a pane'),
    document('panes', { tags: ['split', '窗格'] }),
  ];
  expect(idsOf(search(documents, query))).toBe(ids);
});
