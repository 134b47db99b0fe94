/*
 * Exercises the settings screen's write queue, its banner and its provider changes against a fake
 * core. Most of the tests build a window whose core keeps the settings in a variable, run the real
 * services on it and then read the store. Several start writes without waiting in between, because
 * the overlap is what they check.
 */
import { expect, test, vi } from 'vitest';
import type { SettingsAnswer } from '../../shared/contract/records';
import { settingAt, withSettingAt } from '../../shared/settings/keyPaths';
import type { JsonValue, Settings } from '../../shared/settings/records';
import { buildFallbackProviderStatus } from '../browserFallback/providers';
import {
  persistWorkbenchArraySetting,
  providerStatusAtom,
  quickActionsAtom,
  refreshSettings,
  settingsAtom,
  settingsSnapshotAtom,
} from '../state/settings';
import { testWindow } from '../state/testWindow';
import { SettingsEditing } from './editing';
import { codexAuthAtom } from './models/codexSignIn';
import { ModelSettings } from './models/modelSettings';

/** The file may hold more than the window knows of it. */
function screen(known: Settings, inFile = known, lists: Record<string, string[]> = {}) {
  // This variable plays the file. It starts from inFile while the store starts from known, so a
  // test can give the window an outdated view.
  let settings = inFile;
  const { window } = testWindow({
    core: {
      listProviderModels: ({ provider }: { provider: string }) => lists[provider] ?? [],
      getSettings: () => ({ path: '', rawText: '', settings }),
      updateSettingPath: (path: string[], value: JsonValue) => {
        // Thrown before the assignment, so a refused write leaves the file as it was.
        if (value === 'broken') throw new Error('The disk is full');
        settings = withSettingAt(settings, path, value);
        return { ok: true, snapshot: { path: '', rawText: '', settings } };
      },
    },
  });
  window.store.set(settingsSnapshotAtom, { path: '', rawText: '', settings: known });
  window.store.set(providerStatusAtom, buildFallbackProviderStatus(known));
  const editing = new SettingsEditing(window);
  // The models service gets the same editing object, so its writes join the queue under test.
  return { window, store: window.store, editing, models: new ModelSettings(editing) };
}

test('quick changes build on each other, also past one that fails', async () => {
  const { store, editing, models } = screen({
    items: ['a', 'b', 'c'],
    models: { low: { provider: 'groq', model: 'm' } },
  });
  // Sent as a function, the second removal starts from ['b', 'c'] and leaves ['c']. Lists worked
  // out beforehand from the first state would bring 'a' back.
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
  // The refusal gives false for its own write, and the ones behind it still run.
  expect(written).toEqual([true, false, true, true, true]);
  // The thinking level written just before survives the provider change, and a model is found
  // although the fake core lists none.
  expect(store.get(settingsAtom)).toEqual({
    items: ['c'],
    models: { low: { provider: 'xai', model: 'grok-4', thinkingLevel: 'max' } },
  });
});

test('what was refused stays in sight when a change behind it is saved, until the next press', async () => {
  const { store, editing } = screen({});
  // Both writes are made while no banner shows. The refusal is therefore new when the second one's
  // turn comes, and it is neither cleared nor replaced.
  await Promise.all([editing.handleUpdatePath(['a'], 'broken'), editing.handleUpdatePath(['b'], 1)]);
  expect(store.get(editing.bannerAtom)?.text).toBe('The disk is full');
  // This write is made with the refusal already on show, so it counts as seen and gives way.
  await editing.handleUpdatePath(['b'], 2);
  expect(store.get(editing.bannerAtom)?.type).toBe('ok');
});

test('a change that waits for a model says so after half a second, but not in the place of a refusal', async () => {
  vi.useFakeTimers();
  const { store, editing } = screen({});
  const shown = () => store.get(editing.bannerAtom)?.type;
  // The timer starts when the queue calls the returned function. The three answers thus come at
  // 7000, 14000 and 21000 ms and not together.
  const slowly = (answer: SettingsAnswer) => () =>
    new Promise<SettingsAnswer>((resolve) => setTimeout(() => resolve(answer), 7000));
  const settings = { path: '', rawText: '', settings: {} };
  const current = { snapshot: settings, providerStatus: buildFallbackProviderStatus({}) };
  const written = [
    editing.write(slowly({ ok: true, ...current }), 'Saved'),
    editing.write(slowly({ ok: false, error: 'No answer', ...current }), 'Saved'),
    editing.write(slowly({ ok: true, ...current }), 'Saved'),
  ];
  const told = [];
  // The checks fall at 499, 501, 7001, 7501, 14001, 15001 and 21001 ms. The first wait is told at
  // 500 and the second at 7500; the refusal at 14000 then outlasts both the third wait and its
  // success.
  for (const ms of [499, 2, 6500, 500, 6500, 1000, 6000]) {
    await vi.advanceTimersByTimeAsync(ms);
    told.push(shown());
  }
  // Real timers return before the expectations, so one that fails does not leave fake timers
  // behind.
  vi.useRealTimers();
  expect(told).toEqual([undefined, 'run', 'ok', 'run', 'err', 'err', 'err']);
  expect(await Promise.all(written)).toEqual([true, false, true]);
});

test('a tier gets a model that can answer with each provider, also when one of them is reset', async () => {
  const lists: Record<string, string[]> = {
    google: ['deep-research-max', 'gemini-2.5-pro'],
    openrouter: ['aion-labs/aion-2.0', 'anthropic/claude-haiku-4.5', 'anthropic/claude-sonnet-4.5'],
  };
  // Passing undefined makes inFile fall back to known, so the window and the file start out equal.
  const { store, models } = screen({ models: { low: { provider: 'groq', model: 'm' } } }, undefined, lists);
  const low = () => settingAt(store.get(settingsAtom), 'models', 'low', 'model');
  await models.changeProvider('low', 'google');
  // The first model listed for this provider is passed over for the second.
  expect(low()).toBe('gemini-2.5-pro');
  // Resetting the model alone keeps the provider, so the result must again be one of that
  // provider's models.
  await models.handleResetPath(['models', 'low', 'model']);
  expect(low()).toBe('gemini-2.5-pro');
  await models.handleResetPath(['models', 'low', 'provider']);
  // With the provider reset, the model comes from the openrouter list, and again it is not the
  // first entry.
  expect(low()).toBe('anthropic/claude-haiku-4.5');
});

test('a change is made to what the file holds by now', async () => {
  const card = (...items: string[]) => ({ workbench: { terminal_card_items: items } });
  // The window knows of one card item, while the file also holds 'model' and a list the window has
  // not seen.
  const { window, store, editing } = screen(card('cwd'), { ...card('cwd', 'model'), items: ['agent'] });
  // One change goes through the screen's queue and the other past it, straight to the window's
  // state.
  await Promise.all([
    editing.change(['items'], (stored) => [...(Array.isArray(stored) ? stored : []), 'mine']),
    persistWorkbenchArraySetting(window, 'terminal_card_items', (items) => [...items, 'branch']),
  ]);
  // Both the unseen 'model' and the unseen 'agent' are kept, which shows that neither change
  // started from the window's older view.
  expect(store.get(settingsAtom)).toEqual({ ...card('cwd', 'model', 'branch'), items: ['agent', 'mine'] });
});

test('quick actions that are being edited are replaced only when their file is another', async () => {
  const onDisk = { path: '', config: { version: 1, actions: [] }, rawText: 'first' };
  const getSettings = () => ({ path: '', rawText: '', settings: {} });
  // Spreading makes a new object on every read, so an unchanged identity later on proves that the
  // window kept the first one.
  const { window } = testWindow({ core: { getSettings, getQuickActions: () => ({ ...onDisk }) } });
  await refreshSettings(window);
  const edited = window.store.get(quickActionsAtom);
  await refreshSettings(window);
  // Compared by identity: an equal copy would already count as a replacement.
  expect(window.store.get(quickActionsAtom)).toBe(edited);
  onDisk.rawText = 'second';
  await refreshSettings(window);
  expect(window.store.get(quickActionsAtom)?.rawText).toBe('second');
});

test.each([
  ['succeeded', 'ok'],
  ['failed', undefined],
] as const)('a second sign-in that has %s shows the banner %s', (state, banner) => {
  const { store, editing, models } = screen({});
  // Following has to start before the atom changes, as it is the step from 'waiting' to the end
  // state that is tested.
  const stop = models.follow();
  // Signed in stays true throughout, so the banner cannot come from that flag changing.
  const auth = { ...store.get(codexAuthAtom), signedIn: true };
  store.set(codexAuthAtom, { ...auth, state: 'waiting' });
  store.set(codexAuthAtom, { ...auth, state });
  stop();
  expect(store.get(editing.bannerAtom)?.type).toBe(banner);
});
