/*
 * Loads the LLM client library on demand and registers the providers with it. The imports are
 * dynamic, so importing this module does not load the library; the first load() does, and later
 * calls share its promise. Models of an OpenAI-compatible endpoint are in no catalog and are
 * described by hand for each call.
 */
import type { Model, Models, Provider } from '@earendil-works/pi-ai';
import { AGENT_RUNTIME_VERSION } from '../../../shared/agents/agentRuntime';
import { OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';

/** What the gateway uses of the LLM client library. */
export type LlmClient = Pick<Models, 'getModels' | 'getModel' | 'complete'>;

/** The LLM client library, loaded when a model is first asked for. */
export class LlmLibrary {
  /**
   * Holds the runtime's version until the library is loaded, then the library's own, so what is
   * read here depends on whether load() has finished.
   */
  version = AGENT_RUNTIME_VERSION;
  #client: Promise<LlmClient> | undefined;

  load(): Promise<LlmClient> {
    // The promise is kept, not the client, so callers that come while the loading still runs wait
    // for the same one.
    this.#client ??= this.#createClient().catch((error) => {
      // A failed load is forgotten, so the next caller tries again; otherwise one failure would be
      // handed out for good.
      this.#client = undefined;
      throw error;
    });
    return this.#client;
  }

  async #createClient(): Promise<LlmClient> {
    const [{ createModels, PI_AI_VERSION }, providers] = await Promise.all([
      import('@earendil-works/pi-ai'),
      loadProviders(),
    ]);
    const client = createModels();
    for (const provider of providers) client.setProvider(provider);
    this.version = PI_AI_VERSION;
    return client;
  }
}

function loadProviders(): Promise<Provider[]> {
  // One import that fails rejects the whole list, so there is either a client with all providers
  // or none.
  return Promise.all([
    import('@earendil-works/pi-ai/providers/openrouter').then((part) => part.openrouterProvider()),
    import('@earendil-works/pi-ai/providers/anthropic').then((part) => part.anthropicProvider()),
    import('@earendil-works/pi-ai/providers/openai').then((part) => part.openaiProvider()),
    import('@earendil-works/pi-ai/providers/google').then((part) => part.googleProvider()),
    import('@earendil-works/pi-ai/providers/xai').then((part) => part.xaiProvider()),
    import('@earendil-works/pi-ai/providers/deepseek').then((part) => part.deepseekProvider()),
    import('@earendil-works/pi-ai/providers/groq').then((part) => part.groqProvider()),
    import('@earendil-works/pi-ai/providers/mistral').then((part) => part.mistralProvider()),
    import('@earendil-works/pi-ai/providers/cerebras').then((part) => part.cerebrasProvider()),
    import('@earendil-works/pi-ai/providers/together').then((part) => part.togetherProvider()),
    import('@earendil-works/pi-ai/providers/fireworks').then((part) => part.fireworksProvider()),
    loadCodexProvider(),
    loadCompatibleProvider(),
  ]);
}

export async function loadCodexProvider(): Promise<Provider> {
  return (await import('@earendil-works/pi-ai/providers/openai-codex')).openaiCodexProvider();
}

/** It lists no models: each call brings its own, with the endpoint's address. */
async function loadCompatibleProvider(): Promise<Provider> {
  const [{ createProvider, envApiKeyAuth }, { openAICompletionsApi }] = await Promise.all([
    import('@earendil-works/pi-ai'),
    import('@earendil-works/pi-ai/api/openai-completions.lazy'),
  ]);
  return createProvider({
    id: OPENAI_COMPATIBLE_PROVIDER,
    auth: { apiKey: envApiKeyAuth('API key', []) },
    models: [],
    api: openAICompletionsApi(),
  });
}

/** A model of an OpenAI-compatible endpoint, of which nothing is known but its id. */
export function describeEndpointModel(
  id: string,
  baseUrl: string,
): Omit<Model<'openai-completions'>, 'provider'> {
  // The sizes are assumed, not asked of the endpoint, so a server with a smaller window may still
  // refuse what fits them. Zero cost means unknown, not free. The provider is left out and has to
  // be added by the caller.
  return {
    id,
    name: id,
    api: 'openai-completions',
    baseUrl,
    reasoning: false,
    input: ['text'],
    cost: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    contextWindow: 128_000,
    maxTokens: 16_384,
  };
}
