/*
 * Checks how SessionStore treats the settings and quick actions files when a person or the store
 * itself changes them. Each test writes text straight to a temporary folder, calls the store, and
 * compares both its answer and the file. Reading must leave valid text of the current version
 * exactly as typed, while edits through the store rewrite the file and keep members it does not
 * know.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_SETTINGS_JSON } from '../../shared/settings/defaults';
import { formatJson } from '../../shared/settings/jsonc';
import { SessionStore } from './sessionStore';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'edited-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const newStore = () => new SessionStore({ userDataDir: folder });
const read = (name: string) => readFileSync(join(folder, name), 'utf8');
const write = (name: string, text: string) => writeFileSync(join(folder, name), text);

test('a new settings file lists the defaults, with the model tiers of before', () => {
  newStore();
  // Creating the store is enough to write the file.
  expect(read('settings.json')).toBe(formatJson(DEFAULT_SETTINGS_JSON));

  // Without a settings file, the next store takes the model tiers from the workspace file. Only
  // `high` is given there, so `low` must come from the defaults.
  rmSync(join(folder, 'settings.json'));
  const high = { provider: 'openai', model: 'gpt-5', thinkingLevel: 'max' };
  write(
    'coding-area-workspace.json',
    JSON.stringify({ llmConfig: { defaultTier: 'low', modelProfiles: { high } } }),
  );
  const { defaultTier, modelProfiles } = newStore().loadLlmConfig();
  expect([defaultTier, modelProfiles.high, modelProfiles.low]).toEqual([
    'low',
    high,
    DEFAULT_SETTINGS_JSON.models.low,
  ]);
});

test('settings follow what people write in their own editor, and keep it through edits', () => {
  const store = newStore();
  // The byte order mark, the trailing commas and the comment would each make JSON.parse fail, but
  // are accepted here.
  const text = '\uFEFF{ "mine": { "a": 1, "b": 2 }, "terminal": { "scrollback": 2000, }, /* later */ }';
  write('settings.json', text);
  expect(store.getSettingsSnapshot()).toMatchObject({
    rawText: text,
    settings: { terminal: { scrollback: 2000 } },
  });
  expect(read('settings.json')).toBe(text);

  expect(store.updateSettingByPath(['terminal', 'font_size'], 16)).toMatchObject({
    ok: true,
    snapshot: { rawText: read('settings.json') },
  });
  store.resetSettingByPath(['mine', 'a']);
  expect(store.getSettings()).toMatchObject({
    mine: { b: 2 },
    terminal: { scrollback: 2000, font_size: 16 },
  });
  // The match above would also pass if `a` were still there; this exact comparison shows that it
  // is gone.
  expect(store.getSettings().mine).toEqual({ b: 2 });

  // A whole section replaces the old one: the scrollback of 2000 is lost and its default returns.
  store.updateSettingByPath(['terminal'], { font_size: 15 });
  expect(store.getSettings().terminal).toEqual({ ...DEFAULT_SETTINGS_JSON.terminal, font_size: 15 });

  // The deleted file is written again from the settings that the store still holds, with the
  // person's own member.
  rmSync(join(folder, 'settings.json'));
  store.getSettings();
  expect(JSON.parse(read('settings.json'))).toMatchObject({ mine: { b: 2 }, terminal: { font_size: 15 } });
});

test('refused edits change nothing', () => {
  const store = newStore();
  const before = read('settings.json');
  // An empty path names no setting, and the others would reach into prototypes.
  for (const keyPath of [[], ['__proto__', 'polluted'], ['terminal', 'constructor', 'x'], ['prototype']]) {
    expect(store.updateSettingByPath(keyPath, true)).toMatchObject({ ok: false });
  }
  expect(store.saveRawSettingsJson('{ "experimental": 1 }')).toMatchObject({ ok: false });
  // A fresh object would show the member if the shared prototype had been changed.
  expect(({} as Record<string, unknown>).polluted).toBeUndefined();
  expect(read('settings.json')).toBe(before);
});

test('a quick actions file of the first version is upgraded once, with a copy of the old one', () => {
  const store = newStore();
  const old = '{ "actions": [{ "id": "check-build", "label": "Check" }] } // mine';
  write('quick-actions.json', old);
  const { config, rawText } = store.getQuickActionsSnapshot();
  expect(config.actions.map(({ id }) => id)).toEqual(['new-feature', 'check-build']);
  // The backup holds the old text to the letter, with its comment, which the upgraded file loses.
  expect([read('quick-actions.json'), read('quick-actions.json.v1.backup')]).toEqual([rawText, old]);

  const edited = '{ "version": 2, "actions": [{ "id": "a" }] }';
  write('quick-actions.json', edited);
  expect(store.getQuickActionsSnapshot().rawText).toBe(edited);
  expect(read('quick-actions.json')).toBe(edited);
  // A second old file is upgraded too, but the first backup must not be overwritten.
  write('quick-actions.json', '{ "actions": [{ "id": "b" }] }');
  store.getQuickActionsSnapshot();
  expect(read('quick-actions.json.v1.backup')).toBe(old);
});

test('quick actions never come from the folder that the program was started in', () => {
  // The tests themselves run in such a folder.
  expect(existsSync('src/shared/quickActions.json')).toBe(true);
  expect(newStore().getQuickActionsPath()).toBe(join(folder, 'quick-actions.json'));

  // Two steps up from dist/core lead to the project folder, where the source list lies.
  const fromSource = new SessionStore({
    userDataDir: folder,
    sourceProgramDir: join(process.cwd(), 'dist/core'),
  });
  expect(fromSource.getQuickActionsPath()).toBe(join(process.cwd(), 'src/shared/quickActions.json'));
});
