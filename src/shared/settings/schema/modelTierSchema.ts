import { type ModelProfile, type ModelTier, THINKING_LEVELS } from '../../agents/modelTiers';
import { ALL_PROVIDER_METADATA } from '../../agents/providers';
import { t } from '../../language';
import { DEFAULT_SETTINGS_JSON } from '../defaults';
import type { SettingsProperties, SettingsProperty } from './property';

export const PROVIDER_IDS: readonly string[] = ALL_PROVIDER_METADATA.map(({ provider }) => provider);

export const PROVIDER_LABELS: Readonly<Record<string, string>> = Object.fromEntries(
  ALL_PROVIDER_METADATA.map(({ provider, name }) => [provider, `${name} (${provider})`]),
);

export const MODELS: SettingsProperties = {
  high: tier('high', 'ui.36939b6c3469', 'ui.b7f5740d4e59'),
  medium: tier('medium', 'ui.921361e7dc80', 'ui.7c56a5e339d8'),
  low: tier('low', 'ui.a9e786b8aae9', 'ui.8266e2917290'),
};

function tier(name: ModelTier, titleKey: string, descriptionKey: string): SettingsProperty {
  return buildTierObjectSchema(name, t(titleKey), t(descriptionKey), DEFAULT_SETTINGS_JSON.models[name]);
}

export function buildTierObjectSchema(
  tierKey: ModelTier,
  title: string,
  description: string,
  profile: ModelProfile,
): SettingsProperty {
  const p0 = tierKey.toUpperCase();
  return {
    type: 'object',
    title,
    description,
    default: { ...profile },
    tierKey,
    properties: {
      provider: {
        type: 'string',
        title: t('ui.472590ae974d'),
        description: t('ui.57f175c5cf6a', { p0 }),
        default: profile.provider,
        enum: PROVIDER_IDS,
        enumLabels: PROVIDER_LABELS,
      },
      model: {
        type: 'string',
        title: t('ui.089ef2b6dbb3'),
        description: t('ui.6974e3b98fa8'),
        default: profile.model,
        format: 'model-id',
        placeholder: t('ui.97cf7ba0c196'),
        tierKey,
      },
      thinkingLevel: {
        type: 'string',
        title: t('ui.3da49fdba691'),
        description: t('ui.30984e427a07', { p0 }),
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
