import { isPlainObject } from '../settings/plainObjects';

export const MODEL_TIERS = ['high', 'medium', 'low'] as const;
export type ModelTier = (typeof MODEL_TIERS)[number];

export const THINKING_LEVELS = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'] as const;
export type ThinkingLevel = (typeof THINKING_LEVELS)[number];

/** The model that a tier uses. A type, not an interface: it is also a piece of the settings' JSON. */
export type ModelProfile = {
  provider: string;
  model: string;
  thinkingLevel: ThinkingLevel;
  /** Only for the provider "openai-compatible". */
  baseUrl?: string;
};

export type ModelProfiles = Record<ModelTier, ModelProfile>;

/** The model tiers as the settings hold them. */
export interface LlmConfig {
  defaultTier: ModelTier;
  modelProfiles: ModelProfiles;
}

export const DEFAULT_MODEL_PROFILES: ModelProfiles = {
  high: { provider: 'openrouter', model: 'anthropic/claude-sonnet-4.5', thinkingLevel: 'high' },
  medium: { provider: 'openrouter', model: 'anthropic/claude-sonnet-4.5', thinkingLevel: 'medium' },
  low: { provider: 'openrouter', model: 'anthropic/claude-haiku-4.5', thinkingLevel: 'off' },
};

export function isModelTier(value: unknown): value is ModelTier {
  return MODEL_TIERS.some((tier) => tier === value);
}

/** Printable ASCII without blanks. */
export function isValidModelId(model: string): boolean {
  return /^[!-~]+$/.test(model);
}

/** The tiers as stored values give them; where those make no sense the defaults serve. */
export function readLlmConfig(defaultTier: unknown, profiles: unknown): LlmConfig {
  const stored = isPlainObject(profiles) ? profiles : {};
  return {
    defaultTier: isModelTier(defaultTier) ? defaultTier : 'medium',
    modelProfiles: {
      high: readProfile(stored.high, DEFAULT_MODEL_PROFILES.high),
      medium: readProfile(stored.medium, DEFAULT_MODEL_PROFILES.medium),
      low: readProfile(stored.low, DEFAULT_MODEL_PROFILES.low),
    },
  };
}

function readProfile(stored: unknown, fallback: ModelProfile): ModelProfile {
  if (!isPlainObject(stored)) return { ...fallback };
  const { provider, model, baseUrl } = stored;
  if (typeof provider !== 'string' || typeof model !== 'string') return { ...fallback };
  const thinkingLevel =
    THINKING_LEVELS.find((level) => level === stored.thinkingLevel) ?? fallback.thinkingLevel;
  return {
    ...stored,
    provider,
    model,
    thinkingLevel,
    baseUrl: typeof baseUrl === 'string' ? baseUrl : undefined,
  };
}
