import { say, t } from '../language';

/** A ChatGPT subscription, reached through the agent runtime's sign-in. */
export const CODEX_PROVIDER = 'openai-codex';
/** Any endpoint that speaks the OpenAI chat interface at a base URL. */
export const OPENAI_COMPATIBLE_PROVIDER = 'openai-compatible';
/** A service whose key is kept although no model tier uses it. */
export const XEB_SERVICE = 'xeb';

export interface KeySource {
  provider: string;
  name: string;
  /** Environment variable, and name in the key file, that holds the key. */
  reference: string;
}

export const PROVIDER_SOURCES: readonly KeySource[] = [
  { provider: 'openrouter', name: say('OpenRouter'), reference: 'OPENROUTER_API_KEY' },
  { provider: 'anthropic', name: say('Anthropic'), reference: 'ANTHROPIC_API_KEY' },
  { provider: 'openai', name: 'OpenAI', reference: 'OPENAI_API_KEY' },
  { provider: 'google', name: say('Google Gemini'), reference: 'GEMINI_API_KEY' },
  {
    provider: OPENAI_COMPATIBLE_PROVIDER,
    name: t('provider.openaiCompatible'),
    reference: 'OPENAI_COMPATIBLE_API_KEY',
  },
  { provider: 'xai', name: 'xAI', reference: 'XAI_API_KEY' },
  { provider: 'deepseek', name: say('DeepSeek'), reference: 'DEEPSEEK_API_KEY' },
  { provider: 'groq', name: say('Groq'), reference: 'GROQ_API_KEY' },
  { provider: 'mistral', name: say('Mistral'), reference: 'MISTRAL_API_KEY' },
  { provider: 'cerebras', name: say('Cerebras'), reference: 'CEREBRAS_API_KEY' },
  { provider: 'together', name: say('Together AI'), reference: 'TOGETHER_API_KEY' },
  { provider: 'fireworks', name: say('Fireworks'), reference: 'FIREWORKS_API_KEY' },
];

/** Keys that belong to no model tier and are given to no terminal. */
export const SERVICE_KEY_SOURCES: readonly KeySource[] = [
  { provider: XEB_SERVICE, name: 'Ostrel Xeb', reference: 'XEB_API_KEY' },
];

/** Everything that the provider key file holds. */
export const KEY_SOURCES: readonly KeySource[] = [...PROVIDER_SOURCES, ...SERVICE_KEY_SOURCES];

export interface ProviderMetadata extends KeySource {
  authKind: 'oauth' | 'api-key';
}

/** Every provider that a model tier may use. */
export const ALL_PROVIDER_METADATA: readonly ProviderMetadata[] = [
  {
    provider: CODEX_PROVIDER,
    name: say('OpenAI Codex Subscription'),
    reference: say('ChatGPT OAuth (pi-agent/auth.json)'),
    authKind: 'oauth',
  },
  ...PROVIDER_SOURCES.map((source) => ({ ...source, authKind: 'api-key' as const })),
];

export function isKnownProvider(value: unknown): value is string {
  return ALL_PROVIDER_METADATA.some(({ provider }) => provider === value);
}
