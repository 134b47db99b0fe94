import { normalizeOpenAiCompatibleBaseUrl, OPENAI_BASE_URL } from '../../../shared/agents/baseUrl';
import type {
  CodexCatalogRefreshResult,
  ModelListRequest,
  ModelListResult,
  ModelRefreshRequest,
  ModelRefreshResult,
} from '../../../shared/agents/providerRequests';
import { CODEX_PROVIDER, OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import { type AgentRuntime, refreshCodexCatalog } from '../codex/agentRuntime';
import type { ProviderEnv } from '../keys/providerEnv';
import type { Tiers } from '../tiers';
import { fetchEndpointModels, fetchGeminiModels, fetchOpenRouterModels } from './liveLists';
import { curatedModels, distinctIds, MOST_LISTED_MODELS, type ModelCatalog } from './modelCatalog';

const CODEX_REFRESH_MS = 20_000;

/** The hosted providers that tell which models they have now. */
const LIVE_LISTS = new Map([
  ['google', { fetchIds: fetchGeminiModels, keyMissing: 'Enter a Gemini API key to refresh live models.' }],
  [
    'openrouter',
    { fetchIds: fetchOpenRouterModels, keyMissing: 'Enter an OpenRouter API key to refresh live models.' },
  ],
]);

export interface RefreshParts {
  catalog: ModelCatalog;
  keys: Pick<ProviderEnv, 'getKeyValue'>;
  tiers: Pick<Tiers, 'resolveOpenAiCompatibleBaseUrl'>;
  runtime: Pick<AgentRuntime, 'getPiModelRuntime'>;
}

/** Asks providers for their current models and puts those into the catalog. Every outcome is an answer. */
export class ModelRefresh {
  constructor(private readonly parts: RefreshParts) {}

  async refreshProviderModels(request: ModelRefreshRequest): Promise<ModelRefreshResult> {
    const { provider } = request;
    if (provider === CODEX_PROVIDER) {
      const { ok, models, message } = await this.refreshCodexModels();
      return ok
        ? { ok, provider, models, source: 'live' }
        : { ok, provider, models, source: 'catalog', error: message };
    }
    // Read first: only a catalog that is loaded takes a live list in.
    const known = await this.parts.catalog.listModels(provider);
    const live = await this.#liveList(request);
    return live.models.length > 0
      ? { ...live, provider, source: 'live' }
      : { ...live, provider, models: known, source: 'catalog' };
  }

  async refreshCodexModels(): Promise<CodexCatalogRefreshResult> {
    const { runtime, catalog } = this.parts;
    try {
      const limits = { force: true, timeoutMs: CODEX_REFRESH_MS };
      const { aborted, errors } = await refreshCodexCatalog(await runtime.getPiModelRuntime(), limits);
      catalog.drop();
      const models = await catalog.listModels(CODEX_PROVIDER);
      return aborted || errors.size > 0
        ? {
            ok: false,
            models,
            message: 'Catalog refresh failed; retry after checking sign-in and connection.',
          }
        : { ok: true, models, message: `Refreshed OpenAI Codex catalog (${models.length} models).` };
    } catch (error) {
      const message = errorText(error) || 'Failed to refresh OpenAI Codex catalog.';
      return { ok: false, message, models: curatedModels(CODEX_PROVIDER) };
    }
  }

  listOpenAiCompatibleModels({ baseUrl, apiKey }: ModelListRequest): Promise<ModelListResult> {
    return this.#adopt(OPENAI_COMPATIBLE_PROVIDER, async () => {
      const address = normalizeOpenAiCompatibleBaseUrl(baseUrl);
      if (!address)
        throw new Error(`Enter a valid http:// or https:// base URL (for example ${OPENAI_BASE_URL}).`);
      return fetchEndpointModels(address, this.#keyOf(OPENAI_COMPATIBLE_PROVIDER, apiKey));
    });
  }

  async #liveList({ provider, apiKey, baseUrl }: ModelRefreshRequest): Promise<ModelListResult> {
    if (provider === OPENAI_COMPATIBLE_PROVIDER) {
      const address = this.parts.tiers.resolveOpenAiCompatibleBaseUrl(baseUrl?.trim());
      return this.listOpenAiCompatibleModels({ baseUrl: address ?? '', apiKey });
    }
    const list = LIVE_LISTS.get(provider);
    if (!list) return { ok: true, models: [] };
    return this.#adopt(provider, async () => {
      const key = this.#keyOf(provider, apiKey);
      if (!key) throw new Error(list.keyMissing);
      const ids = await list.fetchIds(key);
      return distinctIds([...curatedModels(provider).filter((id) => ids.includes(id)), ...ids]);
    });
  }

  async #adopt(provider: string, fetchIds: () => Promise<string[]>): Promise<ModelListResult> {
    try {
      const models = (await fetchIds()).slice(0, MOST_LISTED_MODELS);
      this.parts.catalog.adoptLiveList(provider, models);
      return { ok: true, models };
    } catch (error) {
      return { ok: false, models: [], error: errorText(error) };
    }
  }

  #keyOf(provider: string, typed: string | undefined): string | undefined {
    return typed?.trim() || this.parts.keys.getKeyValue(provider);
  }
}
