/*
 * Describes the model tier settings as nested object properties. The provider lists are derived
 * from the metadata first, then a property is built for each of the high, medium and low tiers
 * from its default profile. The order matters: the tiers are built while the module loads and read
 * PROVIDER_IDS and PROVIDER_LABELS.
 */
import { type ModelProfile, type ModelTier, THINKING_LEVELS } from '../../agents/modelTiers';
import { ALL_PROVIDER_METADATA } from '../../agents/providers';
import { say, t } from '../../language';
import { DEFAULT_SETTINGS_JSON } from '../defaults';
import type { SettingsProperties, SettingsProperty } from './property';

export const PROVIDER_IDS: readonly string[] = ALL_PROVIDER_METADATA.map(({ provider }) => provider);

/**
 * Keyed by the same ids that PROVIDER_IDS lists, so each option finds its label. The id follows in
 * brackets, which keeps providers with equal names apart.
 */
export const PROVIDER_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  ALL_PROVIDER_METADATA.map(({ provider, name }) => [provider, `${name} (${provider})`]),
);

export const MODELS: SettingsProperties = {
  high: tier(
    'high',
    say('High Tier Profile (models.high)'),
    say('Complex architecture, hardware root-cause analysis, and multi-file refactoring.'),
  ),
  medium: tier(
    'medium',
    say('Medium Tier Profile (models.medium)'),
    say('Everyday embedded coding, peripheral drivers, and closed-loop verification.'),
  ),
  low: tier(
    'low',
    say('Low Tier Profile (models.low)'),
    say('Fast log inspection, status summarization, and high-frequency checks.'),
  ),
};

/**
 * Takes the defaults by tier name, so a tier's preset is changed in the default settings and not
 * here.
 */
function tier(name: ModelTier, title: string, description: string): SettingsProperty {
  return buildTierObjectSchema(name, title, description, DEFAULT_SETTINGS_JSON.models[name]);
}

/**
 * The profile supplies the defaults both for the whole object and for its single fields, which
 * keeps the two in agreement. The exception is a missing baseUrl: its field shows empty text,
 * while the object's default has no such value.
 */
export function buildTierObjectSchema(
  tierKey: ModelTier,
  title: string,
  description: string,
  profile: ModelProfile,
): SettingsProperty {
  // For 'high' the descriptions are given "HIGH" as p0; tierKey itself stays in lower case.
  const p0 = tierKey.toUpperCase();
  // The profile is spread into a new object, so changing this default leaves the caller's profile
  // as it was. The tier key is repeated on the model field, which can thus be tied to its tier
  // without its parent.
  return {
    type: 'object',
    title,
    description,
    default: { ...profile },
    tierKey,
    properties: {
      provider: {
        type: 'string',
        title: say('Provider'),
        description: say('LLM provider used for the [{p0}] model tier.', { p0 }),
        default: profile.provider,
        enum: PROVIDER_IDS,
        enumLabels: PROVIDER_LABELS,
      },
      model: {
        type: 'string',
        title: say('Model ID'),
        description: say(
          "Model identifier from the active provider's catalog, as listed in the pi-core model registry.",
        ),
        default: profile.model,
        format: 'model-id',
        placeholder: say('e.g. anthropic/claude-sonnet-4.5'),
        tierKey,
      },
      thinkingLevel: {
        type: 'string',
        title: say('Thinking / Effort Level'),
        description: say(
          'Reasoning effort budget passed to the agent runtime (--thinking) for the [{p0}] tier.',
          { p0 },
        ),
        default: profile.thinkingLevel,
        enum: THINKING_LEVELS,
      },
      baseUrl: {
        type: 'string',
        title: t('provider.baseUrlTitle'),
        description: t('provider.baseUrlDesc'),
        default: profile.baseUrl ?? '',
        placeholder: 'https://api.openai.com/v1',
      },
    },
  };
}
