import { CURATED_FALLBACK_MODELS } from '../../../shared/agents/fallbackModels';
import { ALL_PROVIDER_METADATA, CODEX_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import type { LlmLibrary } from '../calls/llmLibrary';
import { type AgentRuntime, refreshCodexCatalog } from '../codex/agentRuntime';

export const MOST_LISTED_MODELS = 120;
const CODEX_REFRESH_MS = 8_000;

type Catalog = Map<string, string[]>;

/** The model ids that a user can pick, by provider. Built on first use; listing them needs no key. */
export class ModelCatalog {
  #cached: Catalog | undefined;
  #drops = 0;

  constructor(
    private readonly library: Pick<LlmLibrary, 'load'>,
    private readonly runtime: Pick<AgentRuntime, 'getPiModelRuntime' | 'hasCodexOAuthCredential'>,
  ) {}

  async listModels(provider: string, query = ''): Promise<string[]> {
    const ids = (await this.#load())?.get(provider) ?? curatedModels(provider);
    const wanted = query.trim().toLowerCase();
    return ids.filter((id) => id.toLowerCase().includes(wanted)).slice(0, MOST_LISTED_MODELS);
  }

  /** A list that a provider has just given stands until the catalog is dropped. */
  adoptLiveList(provider: string, ids: string[]): void {
    if (ids.length > 0) this.#cached?.set(provider, ids);
  }

  drop(): void {
    this.#cached = undefined;
    this.#drops += 1;
  }

  async #load(): Promise<Catalog | undefined> {
    if (this.#cached) return this.#cached;
    const drops = this.#drops;
    try {
      const built = await this.#build();
      // What was begun before a sign-in knows nothing of it.
      if (drops === this.#drops) this.#cached ??= built;
      return built;
    } catch (error) {
      console.warn('[ProviderManager] Using fallback model catalog:', errorText(error));
      return undefined;
    }
  }

  async #build(): Promise<Catalog> {
    const client = await this.library.load();
    const catalog: Catalog = new Map();
    for (const { provider } of ALL_PROVIDER_METADATA) {
      const ids = distinctIds(client.getModels(provider).map(({ id }) => id)).sort();
      catalog.set(provider, ids.length > 0 ? ids : curatedModels(provider));
    }
    const subscribed = await this.#codexModels().catch(() => []);
    return catalog.set(CODEX_PROVIDER, distinctIds([...curatedModels(CODEX_PROVIDER), ...subscribed]));
  }

  async #codexModels(): Promise<string[]> {
    const runtime = await this.runtime.getPiModelRuntime();
    if (this.runtime.hasCodexOAuthCredential()) {
      await refreshCodexCatalog(runtime, { timeoutMs: CODEX_REFRESH_MS }).catch(() => {});
    }
    const models = runtime.getModels(CODEX_PROVIDER);
    return models.filter(({ provider }) => provider === CODEX_PROVIDER).map(({ id }) => id);
  }
}

export function curatedModels(provider: string): string[] {
  const listed = Object.hasOwn(CURATED_FALLBACK_MODELS, provider) && CURATED_FALLBACK_MODELS[provider];
  return [...(listed || [])];
}

/** Each id once, trimmed, where it first stood. */
export function distinctIds(ids: unknown[]): string[] {
  return [...new Set(ids.map((id) => String(id ?? '').trim()).filter(Boolean))];
}
