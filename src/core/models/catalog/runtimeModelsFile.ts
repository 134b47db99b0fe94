import { mkdirSync } from 'node:fs';
import { readIfThere } from '../../../node/readIfThere';
import { replaceFileSync } from '../../../node/replaceFile';
import { isLoopbackBaseUrl } from '../../../shared/agents/baseUrl';
import { OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import { parseJsonc } from '../../../shared/settings/jsonc';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import { copyAside } from '../../files/brokenFiles';
import { describeEndpointModel } from '../calls/llmLibrary';
import type { ModelTarget } from '../calls/modelRoutes';
import type { AgentRuntime } from '../codex/agentRuntime';
import { LOCAL_KEY } from '../keys/credentials';
import { keyVariableOf, type ProviderEnv } from '../keys/providerEnv';
import { recordsOf } from './liveLists';
import { distinctIds } from './modelCatalog';

const MOST_MODELS = 32;

type JsonRecord = Record<string, unknown>;

/**
 * The one entry of the runtime's `models.json` that tells `pi` of an OpenAI-compatible endpoint. The rest of the file
 * is the user's. Without the entry only `pi` suffers, so a failure is logged and no more.
 */
export class RuntimeModelsFile {
  constructor(
    private readonly runtime: Pick<AgentRuntime, 'folder' | 'modelsPath' | 'discard'>,
    private readonly keys: Pick<ProviderEnv, 'getKeyValue'>,
  ) {}

  /** Puts a model that has just been chosen first. */
  sync(target: ModelTarget): void {
    this.#write(target, () => true);
  }

  /** Writes only when the entry would not lead to the model: a tier or a key may have been changed in another way. */
  ensure(target: ModelTarget): void {
    this.#write(
      target,
      (old, fresh) =>
        old.baseUrl !== fresh.baseUrl || old.apiKey !== fresh.apiKey || !idsOf(old).includes(target.model),
    );
  }

  #write(
    { provider, model, baseUrl }: ModelTarget,
    isNeeded: (old: JsonRecord, fresh: JsonRecord) => boolean,
  ): void {
    if (provider !== OPENAI_COMPATIBLE_PROVIDER || !baseUrl || !model) return;
    const { folder, modelsPath } = this.runtime;
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      const text = readIfThere(modelsPath) ?? '{}';
      const document = readLeniently(text);
      const providers = recordOf(document.providers);
      const old = recordOf(providers[provider]);
      const fresh = this.#entry(baseUrl, distinctIds([model, ...idsOf(old)]).slice(0, MOST_MODELS));
      if (!isNeeded(old, fresh)) return;
      if (!isJsonRecord(text)) copyAside(modelsPath);
      const changed = { ...document, providers: { ...providers, [provider]: fresh } };
      replaceFileSync(modelsPath, `${JSON.stringify(changed, null, 2)}\n`, { mode: 0o600 });
      this.runtime.discard();
    } catch (error) {
      console.error(`[ProviderManager] Could not update ${modelsPath}:`, errorText(error));
    }
  }

  /** It names the key's variable, never the key. */
  #entry(baseUrl: string, ids: string[]): JsonRecord {
    const needsNoKey = isLoopbackBaseUrl(baseUrl) && !this.keys.getKeyValue(OPENAI_COMPATIBLE_PROVIDER);
    return {
      name: 'OpenAI-Compatible API',
      baseUrl,
      apiKey: needsNoKey ? LOCAL_KEY : `$${keyVariableOf(OPENAI_COMPATIBLE_PROVIDER)}`,
      api: 'openai-completions',
      authHeader: true,
      models: ids.map((id) => describeEndpointModel(id, baseUrl)),
    };
  }
}

const recordOf = (value: unknown): JsonRecord => (isPlainObject(value) ? value : {});
const idsOf = (entry: JsonRecord) => recordsOf(entry.models).map(({ id }) => id);

/** A comment in the file need not cost the user the other providers. */
function readLeniently(text: string): JsonRecord {
  try {
    return parseJsonc(text);
  } catch {
    return {};
  }
}

/** Whether writing it anew loses nothing. */
function isJsonRecord(text: string): boolean {
  try {
    return isPlainObject(JSON.parse(text));
  } catch {
    return false;
  }
}
