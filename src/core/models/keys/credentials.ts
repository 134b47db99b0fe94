import { isLoopbackBaseUrl } from '../../../shared/agents/baseUrl';
import type { CredentialPresence, CredentialSource } from '../../../shared/agents/providerStatus';
import {
  ALL_PROVIDER_METADATA,
  CODEX_PROVIDER,
  isKnownProvider,
  OPENAI_COMPATIBLE_PROVIDER,
  SERVICE_KEY_SOURCES,
} from '../../../shared/agents/providers';
import type { AgentRuntime } from '../codex/agentRuntime';
import type { ProviderEnv } from './providerEnv';

/** Stands for the key of an endpoint on this machine that needs none. */
export const LOCAL_KEY = 'local';

/** Where a model is reached. */
export interface Endpoint {
  provider: string;
  baseUrl?: string;
}

/** What lets the application in at each provider: a key, or the Codex sign-in. */
export class Credentials {
  constructor(
    private readonly keys: ProviderEnv,
    private readonly runtime: Pick<AgentRuntime, 'hasCodexOAuthCredential'>,
  ) {}

  discover(): CredentialPresence[] {
    return [...ALL_PROVIDER_METADATA, ...SERVICE_KEY_SOURCES].map(({ provider, name, reference }) => {
      const source = this.#sourceOf(provider);
      return { provider, name, reference, source, present: source !== 'none' };
    });
  }

  areThereFor(endpoint: Endpoint): boolean {
    if (endpoint.provider === CODEX_PROVIDER) return this.runtime.hasCodexOAuthCredential();
    return this.keyFor(endpoint) !== undefined;
  }

  /** A service's key goes to no model. */
  keyFor({ provider, baseUrl }: Endpoint): string | undefined {
    if (!isKnownProvider(provider)) return undefined;
    const needsNone = provider === OPENAI_COMPATIBLE_PROVIDER && isLoopbackBaseUrl(baseUrl);
    return this.keys.getKeyValue(provider) ?? (needsNone ? LOCAL_KEY : undefined);
  }

  #sourceOf(provider: string): CredentialSource {
    if (provider !== CODEX_PROVIDER) return this.keys.getSource(provider);
    return this.runtime.hasCodexOAuthCredential() ? 'oauth' : 'none';
  }
}
