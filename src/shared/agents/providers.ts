import { t } from '../language';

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
  { provider: 'openrouter', name: t('ui.eb70c3bc14fa'), reference: 'OPENROUTER_API_KEY' },
  { provider: 'anthropic', name: t('ui.744205e43529'), reference: 'ANTHROPIC_API_KEY' },
  { provider: 'openai', name: 'OpenAI', reference: 'OPENAI_API_KEY' },
  { provider: 'google', name: t('ui.063b73480274'), reference: 'GEMINI_API_KEY' },
  {
    provider: OPENAI_COMPATIBLE_PROVIDER,
    name: t('provider.openaiCompatible'),
    reference: 'OPENAI_COMPATIBLE_API_KEY',
  },
  { provider: 'xai', name: 'xAI', reference: 'XAI_API_KEY' },
  { provider: 'deepseek', name: t('ui.0648d2111ec0'), reference: 'DEEPSEEK_API_KEY' },
  { provider: 'groq', name: t('ui.493727d6225f'), reference: 'GROQ_API_KEY' },
  { provider: 'mistral', name: t('ui.0cb39762e6f1'), reference: 'MISTRAL_API_KEY' },
  { provider: 'cerebras', name: t('ui.6d9ab3528095'), reference: 'CEREBRAS_API_KEY' },
  { provider: 'together', name: t('ui.1551e58e6ece'), reference: 'TOGETHER_API_KEY' },
  { provider: 'fireworks', name: t('ui.f9896d553add'), reference: 'FIREWORKS_API_KEY' },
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
    name: t('ui.e0ff2edbc051'),
    reference: t('ui.e3d5fdbde9d3'),
    authKind: 'oauth',
  },
  ...PROVIDER_SOURCES.map((source) => ({ ...source, authKind: 'api-key' as const })),
];
