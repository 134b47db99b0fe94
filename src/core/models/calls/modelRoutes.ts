import type { Api, AssistantMessage, Model } from '@earendil-works/pi-ai';
import { CODEX_PROVIDER, OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';
import { type AgentRuntime, refreshCodexCatalog } from '../codex/agentRuntime';
import { type Credentials, type Endpoint, LOCAL_KEY } from '../keys/credentials';
import { describeEndpointModel, type LlmClient, type LlmLibrary } from './llmLibrary';
import type { ModelCall } from './records';
import { type Thinker, withRoomForThoughts } from './thoughtRoom';

const UNKNOWN_CODEX_MODEL_REFRESH_MS = 10_000;
/** Their live lists name models that the library does not know yet, and all of them are called alike. */
const OPEN_CATALOGS = ['google', 'openrouter'];

/** A model and where it is: the id trimmed, the address in its normal form. */
export interface ModelTarget extends Endpoint {
  model: string;
}

/** What is lacking before a model can be tried at all. */
export type Obstacle = 'signIn' | 'baseUrl' | 'key';

interface Route {
  model: Model<Api>;
  call: ModelCall;
}

/** The way to a model: through the agent runtime for a Codex subscription, else through the library with a key. */
export class ModelRoutes {
  readonly #thinkers = new Map<string, Thinker>();

  constructor(
    private readonly credentials: Credentials,
    private readonly library: Pick<LlmLibrary, 'load'>,
    private readonly runtime: Pick<AgentRuntime, 'getPiModelRuntime'>,
  ) {}

  obstacleTo(target: Endpoint): Obstacle | undefined {
    if (target.provider === OPENAI_COMPATIBLE_PROVIDER && !target.baseUrl) return 'baseUrl';
    if (this.credentials.areThereFor(target)) return undefined;
    return target.provider === CODEX_PROVIDER ? 'signIn' : 'key';
  }

  /** Nothing when the provider's catalog lacks the model. */
  async connect(target: ModelTarget): Promise<ModelCall | undefined> {
    return (await this.#find(target))?.call;
  }

  /** The same for calls whose token limit is for the answer alone, however long the model thinks. */
  async connectForAnswers(target: ModelTarget): Promise<ModelCall | undefined> {
    const route = await this.#find(target);
    if (!route) return undefined;
    const { reasoning, maxTokens } = route.model;
    const key = [target.provider, target.model, target.baseUrl].join(' ');
    const thinker = this.#thinkers.get(key) ?? { thinks: reasoning, maxTokens };
    this.#thinkers.set(key, thinker);
    return withRoomForThoughts(route.call, thinker);
  }

  async #find(target: ModelTarget): Promise<Route | undefined> {
    if (target.provider === CODEX_PROVIDER) return this.#findCodex(target.model);
    const apiKey = this.credentials.keyFor(target);
    // Without one the library would take the environment's, which the user may have removed.
    if (!apiKey) throw new Error(`No API key is configured for ${target.provider}.`);
    const client = await this.library.load();
    const model = describe(target, client);
    if (!model) return undefined;
    return {
      model,
      call: async (context, options) =>
        withoutKey(await client.complete(model, context, { ...options, apiKey }), apiKey),
    };
  }

  async #findCodex(id: string): Promise<Route | undefined> {
    const [runtime, client] = await Promise.all([this.runtime.getPiModelRuntime(), this.library.load()]);
    const find = () => runtime.getModel(CODEX_PROVIDER, id) ?? client.getModel(CODEX_PROVIDER, id);
    if (!find()) {
      await refreshCodexCatalog(runtime, { force: true, timeoutMs: UNKNOWN_CODEX_MODEL_REFRESH_MS }).catch(
        () => {},
      );
    }
    const model = find();
    return model && { model, call: (context, options) => runtime.complete(model, context, options) };
  }
}

function describe({ provider, model: id, baseUrl }: ModelTarget, client: LlmClient): Model<Api> | undefined {
  if (provider === OPENAI_COMPATIBLE_PROVIDER && baseUrl) {
    return { ...describeEndpointModel(id, baseUrl), provider, type: 'chat' };
  }
  const listed = client.getModel(provider, id);
  if (listed || !OPEN_CATALOGS.includes(provider)) return listed;
  const [first] = client.getModels(provider);
  return first && { ...first, id, name: id };
}

/** Some services repeat a key that they refuse, and errors are logged. */
function withoutKey(answer: AssistantMessage, key: string): AssistantMessage {
  if (!answer.errorMessage || key.length <= LOCAL_KEY.length) return answer;
  return { ...answer, errorMessage: answer.errorMessage.replaceAll(key, '[REDACTED]') };
}
