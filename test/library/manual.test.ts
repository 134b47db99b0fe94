/*
 * Holds the manual to the application that it describes. One test copies the real chapters into a
 * project tree, starts the backend over it and asks through the guide's own client for the index,
 * for search hits and for a section. The other runs once per chapter on the text alone, and
 * compares its links with the folder and its bold names with the English screen texts.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { setRepoRoot } from '../../src/backend/context';
import { projectTree } from '../../src/backend/paths/projectTree.fixture';
import { startStudioBackendServer } from '../../src/backend/server/httpServer';
import { backendRoutes, createServices } from '../../src/backend/services';
import { createGuideDocClient } from '../../src/core/guide/tools/docClient';
import { getUiPanelsForPersona } from '../../src/shared/guide/uiCatalog';
import { PERSONAS } from '../../src/shared/persona';
import { ALL_GUIDED_TOUR_IDS } from '../../src/shared/settings/onboarding';
import { repoRoot } from '../shell/application';

const MANUAL = 'docs/library/manual';
/**
 * Read while the module loads, because test.each needs the chapters before any test runs.
 */
const chapters = readdirSync(join(repoRoot, MANUAL)).map((name) => `${MANUAL}/${name}`);
const textOf = (path: string) => readFileSync(join(repoRoot, path), 'utf8');
const screenTexts = textOf('src/shared/language/locales/en.json');

const QUESTIONS = [
  ['first-project', 'How do I create a project?'],
  ['first-project', '如何建立專案？'],
  ['dock', 'How do I deploy to the board?'],
  ['board-doctor', '開發板連不上怎麼辦？'],
  ['models', 'Where do I enter my API key?'],
  ['autopilot-guide', 'Why are my results HOST-CHECKED?'],
] as const;

test('the guide finds a chapter for each panel and tour, by English and Chinese words, and can read it', async () => {
  setRepoRoot(
    projectTree(Object.fromEntries([...chapters, 'out/cli/kestcli'].map((path) => [path, textOf(path)]))),
  );
  const backend = await startStudioBackendServer(backendRoutes(createServices()), { port: 0 });
  onTestFinished(() => backend.close());
  const docs = createGuideDocClient(async () => backend.url);

  for (const persona of PERSONAS) {
    // A chapter answers for a panel or tour by its id: the panel "dock" needs the document
    // "kest.manual.dock".
    const topics = [...getUiPanelsForPersona(persona).map(({ id }) => id), ...ALL_GUIDED_TOUR_IDS];
    const listed = (await docs.index(persona)).map(({ docId }) => docId.replace('kest.manual.', ''));
    expect(listed).toEqual(expect.arrayContaining(topics));
    expect(listed.includes('board-doctor')).toBe(persona === 'kest-arm');
  }
  for (const [chapter, question] of QUESTIONS) {
    // Only the first three hits count, so a right chapter in fourth place fails.
    const hits = (await docs.search('kest-arm', question)).slice(0, 3).map(({ docId }) => docId);
    expect(hits, question).toContain(`kest.manual.${chapter}`);
  }
  // Read without a section, a document of this size answers with JSON that lists its sections; the
  // second one is then read by its id.
  const { sections } = JSON.parse(await docs.read('kest.manual.first-project'));
  expect(await docs.read('kest.manual.first-project', sections[1].section_id)).toContain(
    'New Project from Template',
  );
});

test.each(chapters)('%s links to chapters that exist, and names controls as the screens do', (chapter) => {
  const text = textOf(chapter);
  // Takes bare file names only: "](dock.md)" is checked, while a link with a folder or an anchor
  // is passed over.
  const links = [...text.matchAll(/\]\(([\w-]+\.md)\)/g)].map(([, name]) => `${MANUAL}/${name}`);
  expect(links.filter((link) => !chapters.includes(link))).toEqual([]);
  const names = [...text.matchAll(/\*\*(.+?)\*\*/g)].map(([, name = '']) => name);
  // Searches the raw JSON, so a name passes if it is part of any longer text there.
  expect(names.filter((name) => !screenTexts.includes(name))).toEqual([]);
});
