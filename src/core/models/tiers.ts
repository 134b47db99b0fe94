import { normalizeOpenAiCompatibleBaseUrl } from '../../shared/agents/baseUrl';
import { isModelTier, type LlmConfig, type ModelProfile } from '../../shared/agents/modelTiers';
import { OPENAI_COMPATIBLE_PROVIDER } from '../../shared/agents/providers';
import type { SessionStore } from '../settings/sessionStore';
import type { ModelTarget } from './calls/modelRoutes';

export const INVALID_MODEL_ID = 'Model ID must be a non-empty string without spaces.';

/** Which model each tier uses. The settings are read at every use: a person may have edited them. */
export class Tiers {
  constructor(private readonly store: Pick<SessionStore, 'loadLlmConfig' | 'saveLlmConfig'>) {}

  read(): LlmConfig {
    return this.store.loadLlmConfig();
  }

  /** Throws when the settings cannot be written. */
  save(config: LlmConfig): void {
    if (!this.store.saveLlmConfig(config))
      throw new Error('Could not save the model tiers to settings.json.');
  }

  /** Without a tier, that of the default one; the medium tier's for a name that is no tier. */
  getActiveProfile(tier?: string): ModelProfile {
    const { defaultTier, modelProfiles } = this.read();
    const name = tier || defaultTier;
    return modelProfiles[isModelTier(name) ? name : 'medium'];
  }

  targetOfTier(tier?: string): ModelTarget {
    return this.targetOf(this.getActiveProfile(tier));
  }

  targetOf({ provider, model, baseUrl }: ModelTarget): ModelTarget {
    const isEndpoint = provider === OPENAI_COMPATIBLE_PROVIDER;
    return {
      provider,
      model: model.trim(),
      baseUrl: isEndpoint ? this.resolveOpenAiCompatibleBaseUrl(baseUrl) : undefined,
    };
  }

  /** Without an address of its own, a model is at the default tier's endpoint, else at the medium tier's. */
  resolveOpenAiCompatibleBaseUrl(own?: string): string | undefined {
    if (own) return normalizeOpenAiCompatibleBaseUrl(own);
    const { defaultTier, modelProfiles } = this.read();
    return normalizeOpenAiCompatibleBaseUrl(
      modelProfiles[defaultTier].baseUrl || modelProfiles.medium.baseUrl,
    );
  }
}
