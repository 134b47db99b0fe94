import { expect, test } from 'vitest';
import { withSettingAt } from '../../shared/settings/keyPaths';
import type { JsonValue, Settings } from '../../shared/settings/records';
import { buildFallbackProviderStatus } from '../browserFallback/providers';
import { providerStatusAtom, settingsAtom, settingsSnapshotAtom } from '../state/settings';
import { testWindow } from '../state/testWindow';
import { SettingsEditing } from './editing';
import { codexAuthAtom } from './models/codexSignIn';
import { ModelSettings } from './models/modelSettings';

function screen(first: Settings) {
  let settings = first;
  const { window } = testWindow({
    core: {
      listProviderModels: () => [],
      updateSettingPath: (path: string[], value: JsonValue) => {
        if (value === 'broken') throw new Error('The disk is full');
        settings = withSettingAt(settings, path, value);
        return { ok: true, snapshot: { path: '', rawText: '', settings } };
      },
    },
  });
  window.store.set(settingsSnapshotAtom, { path: '', rawText: '', settings });
  window.store.set(providerStatusAtom, buildFallbackProviderStatus(settings));
  const editing = new SettingsEditing(window);
  return { store: window.store, editing, models: new ModelSettings(editing) };
}

test('quick changes build on each other, also past one that fails', async () => {
  const { store, editing, models } = screen({
    items: ['a', 'b', 'c'],
    models: { low: { provider: 'groq', model: 'm' } },
  });
  const remove = (item: string) =>
    editing.change(['items'], (stored) =>
      Array.isArray(stored) ? stored.filter((one) => one !== item) : [],
    );
  const written = await Promise.all([
    remove('a'),
    editing.handleUpdatePath(['other'], 'broken'),
    remove('b'),
    editing.handleUpdatePath(['models', 'low', 'thinkingLevel'], 'max'),
    models.changeProvider('low', 'xai'),
  ]);
  expect(written).toEqual([true, false, true, true, true]);
  expect(store.get(settingsAtom)).toEqual({
    items: ['c'],
    models: { low: { provider: 'xai', model: 'grok-4', thinkingLevel: 'max' } },
  });
});

test.each([
  ['succeeded', 'ok'],
  ['failed', undefined],
] as const)('a second sign-in that has %s shows the banner %s', (state, banner) => {
  const { store, editing, models } = screen({});
  const stop = models.follow();
  const auth = { ...store.get(codexAuthAtom), signedIn: true };
  store.set(codexAuthAtom, { ...auth, state: 'waiting' });
  store.set(codexAuthAtom, { ...auth, state });
  stop();
  expect(store.get(editing.bannerAtom)?.type).toBe(banner);
});
