import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { LlmLibrary } from '../calls/llmLibrary';
import { testGateway } from '../gateway.fixture';
import { curatedModels, ModelCatalog } from './modelCatalog';

const provider = 'openai-compatible';
const noRuntime = {
  hasCodexOAuthCredential: () => false,
  getPiModelRuntime: () => Promise.reject(new Error('none')),
};

afterEach(() => vi.unstubAllGlobals());

describe('the catalog', () => {
  it("sorts the library's lists and keeps the order of curated ones", async () => {
    const catalog = new ModelCatalog(new LlmLibrary(), noRuntime);
    const listed = await catalog.listModels('openrouter');
    expect([listed.length, listed]).toEqual([120, listed.toSorted()]);
    expect(await catalog.listModels('openai-codex')).toEqual(curatedModels('openai-codex'));
    expect(await catalog.listModels(provider, ' GPT ')).toEqual(['gpt-4o-mini', 'gpt-4o']);
    expect(await catalog.listModels('constructor')).toEqual([]);
  });

  it('keeps neither a failed build nor one that a sign-in has overtaken', async () => {
    const library = new LlmLibrary();
    const load = vi.spyOn(library, 'load').mockRejectedValueOnce(new Error('broken'));
    const catalog = new ModelCatalog(library, noRuntime);
    expect(await catalog.listModels('google')).toEqual(curatedModels('google'));
    const overtaken = catalog.listModels('google');
    catalog.drop();
    await overtaken;
    await catalog.listModels('google');
    await catalog.listModels('google');
    expect(load).toHaveBeenCalledTimes(3);
  });
});

describe('a live list', () => {
  const gemini = (id: string, ...can: string[]) => ({
    name: `models/${id}`,
    supportedGenerationMethods: can,
  });

  it.each([
    [
      'google',
      {
        models: [
          gemini('Gemini-9'),
          gemini('gemini-embedding-1'),
          gemini('gemini-x', 'embedContent'),
          gemini('gemma'),
          gemini('gemini-2.5-pro', 'generateContent'),
        ],
      },
      ['gemini-2.5-pro', 'Gemini-9'],
    ],
    [
      'openrouter',
      { data: [{ id: 'z/new' }, null, { id: ' openai/gpt-5 ' }, { id: '' }] },
      ['openai/gpt-5', 'z/new'],
    ],
    [provider, { models: [{ name: 'b' }, { id: 'a' }, { id: 'b' }] }, ['b', 'a']],
  ])('of %s takes its place in the catalog', async (provider, body, expected) => {
    const { models } = await testGateway();
    vi.stubGlobal('fetch', async () => Response.json(body));
    const refreshed = await models.liveLists.refreshProviderModels({ provider, apiKey: 'typed' });
    expect(refreshed).toEqual({ ok: true, provider, models: expected, source: 'live' });
    expect(await models.listModels(provider)).toEqual(expected);
  });

  it.each([
    ['openrouter', '/api/v1/key', 140],
    [provider, '/v1/models', 160],
  ])('that %s refuses leaves the known models to choose from', async (provider, path, quoted) => {
    const { models } = await testGateway();
    const asked: string[] = [];
    vi.stubGlobal('fetch', async (url: string) => {
      asked.push(new URL(url).pathname);
      return new Response('x'.repeat(500), { status: 401 });
    });
    expect(await models.liveLists.refreshProviderModels({ provider, apiKey: 'typed' })).toEqual({
      ok: false,
      provider,
      models: await models.listModels(provider),
      source: 'catalog',
      error: `HTTP 401: ${'x'.repeat(quoted)}`,
    });
    expect(asked).toEqual([path]);
  });

  it.each([
    [
      { error: 'Unexpected endpoint or method. (GET /models)' },
      'Unexpected endpoint or method. (GET /models)',
    ],
    [{ error: { message: 'Not here.' }, data: [] }, 'Not here.'],
    [{ error: 'ignored', data: [{ id: 'a' }] }, undefined],
    [{ data: [] }, undefined],
  ])('in whose place a server answers %j', async (body, error) => {
    const { models } = await testGateway();
    vi.stubGlobal('fetch', async () => Response.json(body));
    const refreshed = await models.liveLists.refreshProviderModels({ provider });
    expect([refreshed.ok, refreshed.error]).toEqual([!error, error]);
  });

  it('that cannot be fetched says why', async () => {
    const { models } = await testGateway();
    const refreshed = models.liveLists.refreshProviderModels({ provider, baseUrl: 'http://localhost:2/v1' });
    expect(await refreshed).toMatchObject({ ok: false, error: expect.stringContaining('ECONNREFUSED') });
  });
});

describe("the runtime's models file", () => {
  async function withFile(text?: string) {
    const gateway = await testGateway();
    const path = join(gateway.userDataDir, 'pi-agent', 'models.json');
    if (text !== undefined) writeFileSync(path, text);
    const copies = () =>
      readdirSync(dirname(path)).flatMap((name) =>
        name.includes('.invalid-') ? [readFileSync(join(dirname(path), name), 'utf8')] : [],
      );
    return { ...gateway, path, copies, read: () => JSON.parse(readFileSync(path, 'utf8')) };
  }

  it('gets the chosen model first, and keeps what else it holds', async () => {
    const old = Array.from({ length: 32 }, (_, index) => ({ id: `m${index}` }));
    const { models, server, read, copies } = await withFile(
      JSON.stringify({ note: 1, providers: { mine: { a: 2 }, [provider]: { models: old } } }),
    );
    await models.configureProfile({ model: 'new' });
    await models.configureProfile({ model: 'm5' });
    const ids = [
      'm5',
      'new',
      ...old
        .slice(0, 31)
        .map(({ id }) => id)
        .filter((id) => id !== 'm5'),
    ];
    expect(read()).toMatchObject({
      note: 1,
      providers: {
        mine: { a: 2 },
        [provider]: { apiKey: 'local', models: ids.map((id) => ({ id, baseUrl: server.baseUrl })) },
      },
    });
    expect(copies()).toEqual([]);
  });

  it.each([
    ['{"providers": {"mine": {', [provider]],
    ['{"providers": {"mine": {}} // a comment\n}', ['mine', provider]],
  ])('is copied before %j is written over', async (text, providers) => {
    const { models, read, copies } = await withFile(text);
    await models.configureProfile({ model: 'new' });
    expect([copies(), Object.keys(read().providers)]).toEqual([[text], providers]);
  });

  it('does not keep a tier from being saved when it cannot be read', async () => {
    const { models, path } = await withFile();
    mkdirSync(path);
    expect(await models.configureProfile({ model: 'new' })).toMatchObject({ ok: true });
  });

  it('follows edited settings and a later key when pi starts', async () => {
    const { models, read } = await withFile();
    models.getExecutionEnvironment('pi');
    expect(read().providers[provider]).toMatchObject({ apiKey: 'local', models: [{ id: 'test-medium' }] });
    await models.saveApiKey(provider, 'secret');
    models.getExecutionEnvironment('pi');
    expect(read().providers[provider].apiKey).toBe('$OPENAI_COMPATIBLE_API_KEY');
  });
});
