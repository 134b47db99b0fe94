/*
 * Holds the UI catalogue against the English texts, the personas and the user's keys. The counts
 * and ids are those of the real catalogue, so a panel or component added there has to be reflected
 * here.
 */
import { expect, it } from 'vitest';
import { resolveKeybindings } from '../keymap/bindings';
import { shortcutLabelsOf } from '../keymap/display';
import { t } from '../language';
import { english } from '../language/catalogues';
import { PERSONAS } from '../persona';
import { isDynamicGuideTargetId } from './commands';
import { serializeUiCatalogForAgent, textKeysOf } from './uiCatalog';
import { UI_PANEL_DOCS } from './uiPanels';

// Comparing sets in both directions catches a misspelt stem as well as a text that no entry uses.
// Stems that two components share count once.
it('has a text for every entry, and an entry for every text', () => {
  const docs = UI_PANEL_DOCS.flatMap((panel) => [panel, ...panel.components]);
  const keys = PERSONAS.flatMap((persona) => docs.flatMap((doc) => Object.values(textKeysOf(doc, persona))));
  const written = Object.keys(english.messages).filter((key) => /^guides\.(panel|comp)\./.test(key));
  expect(new Set(keys)).toEqual(new Set(written));
  expect(t('guides.comp.sidebarQuickActionsEdit.desc')).toMatch(/\$\{project_name}/);
});

// An unknown filter shows everything, while a known panel that the persona may not see shows
// nothing. The desktop's 44 components are the 47 less two of the board doctor and its tab in the
// top bar.
it.each([
  ['kest-arm', undefined, 11, 47],
  ['kest-desktop', 'no such panel', 10, 44],
  ['kest-desktop', ' hub-empty ', 1, 4],
  ['kest-desktop', 'board-doctor', 0, 0],
] as const)(
  'shows the guide of %s, asking for %s, %i panels and %i components',
  (persona, filter, ...counts) => {
    const { panels } = serializeUiCatalogForAgent(persona, () => '', filter);
    expect([panels.length, panels.flatMap(({ components }) => components).length]).toEqual(counts);
    expect(JSON.stringify(panels)).not.toMatch(/guides\.(panel|comp)|data-tour-target/);
  },
);

it('tells the keys as the user has them', () => {
  // The auxiliary bar is not overridden and keeps its default key. With this entry for the
  // settings command, neither component that lists it is expected to show a shortcut.
  const own = { 'workbench.action.togglePanel': 'ctrl+alt+p', 'workbench.action.openSettings': '' };
  const labels = shortcutLabelsOf(resolveKeybindings(own, false), false);
  const { panels } = serializeUiCatalogForAgent('kest-desktop', labels);
  const keys = panels.flatMap(({ components }) => components).map(({ id, shortcut }) => [id, shortcut]);
  expect(Object.fromEntries(keys.filter(([, shortcut]) => shortcut))).toEqual({
    'terminals.new-session': 'Ctrl+N',
    'terminals.layout-switcher': 'Ctrl+\\',
    'dock.toggles': 'Ctrl+Alt+P · Ctrl+Alt+B',
    'statusbar.docks': 'Ctrl+Alt+P · Ctrl+Alt+B',
  });
});

it('tells references of live controls from other ids', () => {
  const references = ['ui:12', 'iframe:0', 'testid:agent-dashboard'];
  // The name after `testid:` may have 1 to 96 characters, so 97 are one too many.
  const others = ['ui:', 'ui:1a', 'ui: 1', 'testid:', `testid:${'a'.repeat(97)}`, 'testid:a"]', 'dock.tabs'];
  expect([...references, ...others].filter(isDynamicGuideTargetId)).toEqual(references);
});
