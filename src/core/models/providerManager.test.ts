/*
 * Drives the whole gateway through its own calls: changing tiers, reaching hosted providers,
 * checking a model live, validating the Autopilot's model and the first-run setup. testGateway
 * gives each test its own folder, store and scripted server. The server's checks show which
 * questions arrived, while its checkScript and key decide how they are answered. Where a test
 * needs it, the clock, fetch or a single method is replaced, and afterEach puts these back.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { hang } from '../../../test/standins/modelServer';
import { readLlmConfig } from '../../shared/agents/modelTiers';
import { PROVIDER_SOURCES } from '../../shared/agents/providers';
import { testGateway } from './gateway.fixture';
import { LiveChecks } from './liveChecks';

const provider = 'openai-compatible';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

describe('tiers', () => {
  it.each([
    [{ baseUrl: 'HTTP://LocalHost:80/v1/' }, true, 'http://localhost/v1'],
    [{ baseUrl: 'http://[::1]:1234' }, true, 'http://[::1]:1234'],
    [{ baseUrl: 'http://127.0.0.2/v1' }, false, 'http://127.0.0.2/v1'],
    [{ baseUrl: 'ftp://localhost' }, false, undefined],
    [{ provider: 'groq', model: 'any', baseUrl: 'http://localhost' }, false, undefined],
  ])('without a key %j is ready: %s', async (change, ready, baseUrl) => {
    const { models } = await testGateway();
    expect(await models.configureProfile(change)).toMatchObject({ ok: true, status: { ready } });
    expect(models.getActiveProfile().baseUrl).toBe(baseUrl);
  });

  it("take another provider's first model, and none with a blank", async () => {
    const { models } = await testGateway();
    await models.configureProfile({ tier: 'low', provider: 'google', setDefault: true });
    const [model] = await models.listModels('google');
    // No tier is named, so this goes to the default, which is low by now. The refusal must leave
    // Google's first model in place.
    expect(await models.configureProfile({ model: 'two words' })).toMatchObject({ ok: false });
    expect(models.getStatus()).toMatchObject({
      defaultTier: 'low',
      activeProfile: { provider: 'google', model },
    });
  });

  it('are not said to be saved when the settings cannot be written', async () => {
    const { models, store, server } = await testGateway();
    // The store reports a failed write by returning false, not by throwing. The setup must then
    // neither call itself validated nor record a time of verification.
    vi.spyOn(store, 'saveLlmConfig').mockReturnValue(false);
    expect(await models.configureProfile({ model: 'other' })).toMatchObject({ ok: false });
    const setup = await models.firstRun.applyInitialProviderSetup({
      provider,
      model: 'other',
      baseUrl: server.baseUrl,
    });
    expect([setup.validated, store.getOnboardingState().providerVerifiedAt]).toEqual([false, undefined]);
  });

  it("give pi its provider's key alone, and no other agent anything", async () => {
    const { models, userDataDir } = await testGateway(undefined, {
      ambientEnv: { GROQ_API_KEY: 'g', XAI_API_KEY: 'x' },
    });
    // Both keys are in the environment, but the tier uses groq, so the key for xai must not reach
    // pi.
    await models.configureProfile({ provider: 'groq', model: 'fast', thinkingLevel: 'low' });
    expect(models.getExecutionEnvironment('pi')).toEqual({
      GROQ_API_KEY: 'g',
      IPC_LLM_PROVIDER: 'groq',
      IPC_LLM_MODEL: 'fast',
      IPC_LLM_THINKING: 'low',
      PI_CODING_AGENT_DIR: join(userDataDir, 'pi-agent'),
    });
    expect(models.getPiDefaultCliArgs().join(' ')).toBe('--provider groq --model fast --thinking low');
    expect(models.getExecutionEnvironment('claude')).toEqual({});
  });
});

// Its makers ask for a newer Node.js than the application does.
it('reaches every hosted provider through the library, with the stored key', async () => {
  const { models } = await testGateway();
  const sentKeys: string[] = [];
  // Nothing leaves the machine. Wrapping the arguments in a Request makes the headers readable
  // whichever form the library passes, and all their values are searched because providers may
  // carry the key in different headers.
  vi.stubGlobal('fetch', async (...request: ConstructorParameters<typeof Request>) => {
    sentKeys.push(...([...new Request(...request).headers.values()].join().match(/key-of-\w+/) ?? []));
    return Response.json({ error: { message: 'refused here' } }, { status: 401 });
  });
  const hosted = PROVIDER_SOURCES.map((source) => source.provider).filter((id) => id !== provider);
  for (const id of hosted) {
    await models.saveApiKey(id, `key-of-${id}`);
    const [listed] = await models.listModels(id);
    // An ID that Google's catalog need not know must still reach the provider, instead of ending
    // as not listed.
    const model = id === 'google' ? 'gemini-of-tomorrow' : listed;
    expect((await models.checkProvider({ provider: id, model })).error, id).toContain('refused here');
  }
  // Equality also proves that each provider was asked once, in order and with its own key.
  expect(sentKeys).toEqual(hosted.map((id) => `key-of-${id}`));
});

it('gives a slow model more time for a check only once that has answered', async () => {
  const { models, server } = await testGateway();
  // Other timers stay real, so that the traffic with the server can go on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  let isSilent = true;
  server.checkScript = () => {
    // The clock jumps by the whole time limit of a check as soon as the question arrives, so a
    // check without extra time fails at once.
    vi.advanceTimersByTime(20_000);
    return isSilent ? hang() : 'Ready';
  };
  const works = async () => (await models.checkProvider()).ok;
  expect([await works(), await works()]).toEqual([false, false]);
  isSilent = false;
  await models.validateAutopilotModel();
  // The answer comes after the same 20 seconds as before, but the model has now answered the
  // validation, so this check waits for it.
  expect(await works()).toBe(true);
});

describe("the Autopilot's model", () => {
  it('is asked once in five minutes, and again after any key was saved', async () => {
    const { models, server } = await testGateway();
    const checksAfterValidation = async () =>
      (await models.validateAutopilotModel()).ok && server.checks.length;
    expect([await checksAfterValidation(), await checksAfterValidation()]).toEqual([1, 1]);
    // The key belongs to another provider, yet a save forgets every success, so the model is asked
    // a second time.
    await models.saveApiKey('xeb', 'any');
    expect(await checksAfterValidation()).toBe(2);
    // This sets only the date. The last success is now at least 300,000 ms old, which is no longer
    // within the five minutes.
    vi.setSystemTime(Date.now() + 300_000);
    expect(await checksAfterValidation()).toBe(3);
  });

  it('is asked again, with more time, when it is slow', async () => {
    const { models, server } = await testGateway();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    server.checkScript = () => {
      vi.advanceTimersByTime(20_000);
      // The first question runs out of time. The second takes just as long and is answered, which
      // it can be only with a longer limit.
      return server.checks.length > 1 ? 'Ready' : hang();
    };
    expect(await models.validateAutopilotModel()).toMatchObject({ ok: true });
  });

  it('does not count as checked when its key was replaced during the check', async () => {
    const { models, server } = await testGateway();
    await models.saveApiKey(provider, 'same-beginning-1');
    // The key changes while the server is answering. Both begin with the same eight characters, so
    // the success would pass for the new key's if it were recorded where later checks look.
    server.checkScript = () => models.saveApiKey(provider, 'same-beginning-2').then(() => 'Ready');
    await models.validateAutopilotModel();
    // The server now takes only the first key, so the 401 proves that the model was asked again,
    // with the second.
    server.key = 'same-beginning-1';
    expect((await models.validateAutopilotModel()).error).toMatch(/Providers & Auth\): 401/);
  });

  // xeb is refused although its key is set, since a service's key goes to no model, and groq
  // because it has none. The empty list of checks shows that no question was sent.
  it.each([{ provider: 'xeb' }, { provider: 'groq' }, { model: 'two words' }, { baseUrl: '' }])(
    'is refused unasked with %j',
    async (profileOverride) => {
      const { models, server } = await testGateway(undefined, { ambientEnv: { XEB_API_KEY: 'x' } });
      const { error } = await models.validateAutopilotModel({ profileOverride });
      expect([error, server.checks]).toEqual([expect.stringContaining('Please configure both'), []]);
    },
  );
});

describe('the first-run setup', () => {
  it('writes all tiers after a live test, which spares the next start one', async () => {
    const { models, server, store } = await testGateway();
    // The blanks around the model and the slash after the address must be gone from what is saved.
    const setup = await models.firstRun.applyInitialProviderSetup({
      provider,
      model: ' mine ',
      baseUrl: `${server.baseUrl}/`,
    });
    expect(setup).toMatchObject({ validated: true, onboarding: { providerVerifiedKey: `${provider}/mine` } });
    expect(setup.status?.tiers.map(({ profile }) => profile)).toEqual(
      ['high', 'medium', 'low'].map((thinkingLevel) => ({
        provider,
        model: 'mine',
        thinkingLevel,
        baseUrl: server.baseUrl,
      })),
    );
    // The provider's step is done, so the environment's comes next. Once that is recorded too,
    // nothing opens by itself.
    expect((await models.firstRun.checkStartupReadiness()).initialStep).toBe('environment');
    store.updateOnboardingState({ environmentCompletedAt: 1 });
    expect((await models.firstRun.checkStartupReadiness()).shouldAutoOpen).toBe(false);
    // The one check is the setup's own; both looks at readiness relied on its success.
    expect(server.checks).toHaveLength(1);
  });

  it('changes no tier by a test of the model in use, unless one waits for a set-up', async () => {
    const { models, server, store } = await testGateway();
    const own = { provider, model: 'test-high', baseUrl: server.baseUrl };
    // With high as the default, the setup below tests the model already in use and has no reason
    // to rewrite the tiers.
    await models.configureProfile({ tier: 'high', setDefault: true });
    const tiers = store.loadLlmConfig();
    expect(await models.firstRun.applyInitialProviderSetup(own)).toMatchObject({ validated: true });
    expect(store.loadLlmConfig()).toEqual(tiers);
    // Nobody has saved a key for Google here, so the low tier waits for a setup. The next one
    // fills it with the tested model and makes medium the default again.
    await models.configureProfile({ tier: 'low', provider: 'google' });
    await models.firstRun.applyInitialProviderSetup(own);
    expect(store.loadLlmConfig()).toMatchObject({ defaultTier: 'medium', modelProfiles: { low: own } });
  });

  it('fills all tiers with the model that Pelm came with, also after a mistyped key', async () => {
    const { models, store } = await testGateway();
    store.saveLlmConfig(readLlmConfig(undefined, undefined));
    // A stored key makes a credential present without proving that it works. The setup with the
    // right key must still write its model to the low tier.
    await models.saveApiKey('openrouter', 'mistyped');
    // The check is replaced by a success, so that no real provider is asked.
    vi.spyOn(LiveChecks.prototype, 'checkProvider').mockResolvedValue({
      ok: true,
      ...models.getActiveProfile(),
    });
    const { provider, model } = models.getActiveProfile();
    await models.firstRun.applyInitialProviderSetup({ provider, model, apiKey: 'right' });
    expect(store.loadLlmConfig().modelProfiles.low).toMatchObject({ provider, model });
  });

  // A failed setup takes its key back: the file's earlier key returns, or the assignment goes and
  // the environment's key holds again. With no earlier key, the pasted one stays in the file.
  it.each([
    ['the file', 'env-file', "OPENAI_COMPATIBLE_API_KEY='working'"],
    ['the environment', 'environment', '# Provider API keys'],
    ['nowhere', 'env-file', "OPENAI_COMPATIBLE_API_KEY='wrong-paste'"],
  ])('with a wrong key, after one from %s', async (earlier, source, lastLine) => {
    const ambientEnv = earlier === 'the environment' ? { OPENAI_COMPATIBLE_API_KEY: 'working' } : {};
    const { models, server, store } = await testGateway(undefined, { ambientEnv });
    server.key = 'working';
    if (earlier === 'the file') await models.saveApiKey(provider, 'working');
    const tiers = store.loadLlmConfig();
    const tryIt = () =>
      models.firstRun.applyInitialProviderSetup({
        provider,
        model: 'other',
        baseUrl: server.baseUrl,
        apiKey: 'wrong-paste',
      });
    // Two setups run at once, so one may find the other's wrong key already saved. The working key
    // and the tiers must come through all the same.
    const [, { error, status }] = await Promise.all([tryIt(), tryIt()]);
    expect([error, store.loadLlmConfig()]).toEqual([expect.stringContaining('401'), tiers]);
    expect(status?.credentials).toContainEqual(expect.objectContaining({ provider, source }));
    expect(
      readFileSync(status?.keyStorage.path ?? '', 'utf8')
        .trim()
        .split('\n')
        .at(-1),
    ).toContain(lastLine);
  });

  it('is due while the model does not answer, unless the launch says otherwise', async () => {
    const { models, server } = await testGateway();
    // The closed server makes the check fail at the connection. Suppressing the setup only keeps
    // it from opening: the failure is still reported.
    await server.close();
    const failed = { providerReady: false, providerCheckError: expect.stringMatching(/^Connection error/) };
    expect(await models.firstRun.checkStartupReadiness()).toMatchObject({
      ...failed,
      initialStep: 'provider',
    });
    const suppressed = await models.firstRun.checkStartupReadiness({ suppressAutoOpen: true });
    expect(suppressed).toMatchObject({ ...failed, shouldAutoOpen: false, initialStep: null });
  });
});
