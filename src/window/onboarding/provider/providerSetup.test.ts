import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { InitialProviderSetupRequest } from '../../../shared/agents/providerRequests';
import { buildFallbackProviderStatus } from '../../browserFallback/providers';
import { providerStatusAtom } from '../../state/settings';
import { testWindow } from '../../state/testWindow';
import { openSetup } from '../startup';
import { sendsSavedKeyElsewhere } from './providerForm';
import { ProviderSetup } from './providerSetup';
import { OPENAI_COMPAT_PRESETS } from './tables';

const COMPATIBLE = 'openai-compatible';
const COMPANY = 'https://llm.company.com/v1';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const pause = () => vi.advanceTimersByTimeAsync(600);

/** With `savedAddress`, a key is stored and the low tier uses it there. */
function opened(savedAddress?: string, models = ['live-1', 'live-2']) {
  const { window, called } = testWindow({
    core: {
      listProviderModels: () => [],
      refreshProviderModels: () => ({ ok: true, source: 'live', models }),
      applyInitialProviderSetup: (request: InitialProviderSetupRequest) => ({
        ...request,
        ok: true,
        validated: true,
      }),
    },
  });
  const status = buildFallbackProviderStatus(
    savedAddress ? { models: { low: { provider: COMPATIBLE, model: 'm', baseUrl: savedAddress } } } : {},
  );
  for (const credential of status.credentials)
    credential.present = !!savedAddress && credential.provider === COMPATIBLE;
  window.store.set(providerStatusAtom, status);
  openSetup(window);
  const setup = new ProviderSetup(window);
  const close = setup.open();
  const typeSlowly = async (address: string) => {
    for (let length = 1; length <= address.length; length++) {
      setup.typeAddress(address.slice(0, length));
      await pause();
    }
    setup.leaveAddress();
  };
  return {
    window,
    setup,
    close,
    typeSlowly,
    form: () => window.store.get(setup.formAtom),
    sent: () => called('refreshProviderModels').flat(),
  };
}

test('the late list of one server changes nothing for the next', async () => {
  const { setup, form } = opened(COMPANY);
  setup.selectProvider(COMPATIBLE);
  setup.typeAddress(COMPANY);
  const late = setup.refreshModels();
  setup.choosePreset(OPENAI_COMPAT_PRESETS[0]);
  await late;
  expect(form()).toMatchObject({ model: 'gpt-4o-mini', isRefreshing: false, note: undefined });
});

test('says where a saved key would go for the first time', () => {
  const { setup, window, form } = opened(COMPANY);
  const isSaid = () => sendsSavedKeyElsewhere(form(), window.store.get(providerStatusAtom));
  setup.selectProvider(COMPATIBLE);
  setup.typeAddress(`${COMPANY}/`);
  expect(isSaid()).toBe(false);
  setup.choosePreset(OPENAI_COMPAT_PRESETS[0]);
  expect(isSaid()).toBe(true);
  setup.typeKey('its own');
  expect(isSaid()).toBe(false);
});

test('a key goes only to the provider on whose tab it was typed', async () => {
  const { setup, sent } = opened();
  setup.selectProvider('google');
  setup.typeKey('google-key');
  for (const provider of ['openrouter', COMPATIBLE, 'google', 'openrouter', 'google'] as const) {
    setup.selectProvider(provider);
    await pause();
  }
  expect(sent()).toEqual(Array(2).fill({ provider: 'google', apiKey: 'google-key' }));
});

test('a typed key goes only to the address that was settled before it', async () => {
  const { setup, sent, typeSlowly } = opened();
  setup.selectProvider(COMPATIBLE);
  setup.typeKey('early-key');
  setup.leaveKey();
  await pause();
  await typeSlowly(COMPANY);
  await pause();
  setup.typeKey('company-key');
  await pause();
  for (const preset of OPENAI_COMPAT_PRESETS) {
    setup.choosePreset(preset);
    setup.leaveKey();
    await pause();
  }
  expect(sent()).toEqual([
    { provider: COMPATIBLE, baseUrl: COMPANY, apiKey: 'company-key' },
    ...OPENAI_COMPAT_PRESETS.slice(1).map(({ baseUrl }) => ({ provider: COMPATIBLE, baseUrl })),
  ]);
});

test('a stored key goes only to the address of a tier', async () => {
  const { setup, sent, typeSlowly } = opened(COMPANY);
  setup.selectProvider(COMPATIBLE);
  await pause();
  await typeSlowly(COMPANY);
  expect(sent()).toEqual([{ provider: COMPATIBLE, baseUrl: COMPANY }]);
});

test('a live list replaces a suggested model, but none that the user has chosen or uses', async () => {
  const { setup, close, form } = opened(undefined, [
    ...['all-minilm:latest', 'bge-m3:latest', 'nomic-embed-text:latest'],
    ...['live-2', 'gemini-2.5-pro'],
  ]);
  setup.selectProvider('openrouter');
  await setup.refreshModels();
  expect(form().model).toBe('live-2');
  setup.selectModel('qwen/qwen3-coder');
  await setup.refreshModels();
  expect(form().model).toBe('qwen/qwen3-coder');
  setup.selectModel('');
  await setup.refreshModels();
  expect(form().model).toBe('live-2');
  // Its list begins with another model than the one that is suggested.
  setup.selectProvider('google');
  await setup.refreshModels();
  setup.selectProvider('openrouter');
  setup.selectProvider('google');
  expect(form().model).toBe('gemini-2.5-pro');
  close();
});

test('a model in use stays when the setup is opened again, also when no list has it', async () => {
  const { window, setup, close, form } = opened();
  close();
  const activeProfile = { provider: 'openrouter', model: 'qwen/qwen3-coder', thinkingLevel: 'off' as const };
  window.store.set(providerStatusAtom, (status) => status && { ...status, ready: true, activeProfile });
  setup.open();
  await setup.refreshModels();
  expect(form()).toMatchObject({ provider: 'openrouter', model: 'qwen/qwen3-coder' });
});

test('a pass belongs to the model that was tested, and to the opening that asked', async () => {
  const { setup, close, form } = opened();
  setup.selectProvider('openrouter');
  setup.typeKey('other-key');
  setup.selectProvider('google');
  setup.typeKey('google-key');
  await setup.test();
  await setup.refreshModels();
  expect(form()).toMatchObject({
    model: 'gemini-2.5-flash',
    result: { ok: true },
    keys: { google: '', openrouter: 'other-key' },
  });
  setup.selectModel('live-2');
  expect(form().result).toBeUndefined();

  const running = setup.test();
  close();
  setup.open();
  await running;
  expect(form().result).toBeUndefined();
});
