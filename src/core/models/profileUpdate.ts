/*
 * Works out one tier's profile from a partial change and saves it with the other tiers untouched.
 * A field that is missing or not recognised keeps its current value, and an unknown tier means the
 * default one. The model ID and the base URL are settled before the single save at the end.
 */
import { normalizeOpenAiCompatibleBaseUrl } from '../../shared/agents/baseUrl';
import {
  isModelTier,
  isValidModelId,
  type ModelProfile,
  THINKING_LEVELS,
} from '../../shared/agents/modelTiers';
import type { ProfileUpdateRequest } from '../../shared/agents/providerRequests';
import { isKnownProvider, OPENAI_COMPATIBLE_PROVIDER } from '../../shared/agents/providers';
import type { ModelCatalog } from './catalog/modelCatalog';
import { INVALID_MODEL_ID, type Tiers } from './tiers';

/** Changes one tier and answers its new profile. Throws, with nothing saved, what speaks against it. */
export async function updateProfile(
  request: ProfileUpdateRequest,
  tiers: Tiers,
  catalog: Pick<ModelCatalog, 'listModels'>,
): Promise<ModelProfile> {
  const tier = isModelTier(request.tier) ? request.tier : tiers.read().defaultTier;
  const current = tiers.getActiveProfile(tier);
  const provider = isKnownProvider(request.provider) ? request.provider : current.provider;
  let model = request.model?.trim() ?? current.model;
  // A blank model with a new provider takes the first in that provider's catalog, or the current
  // one if the list is empty. With the same provider the blank goes on to the ID check.
  if (provider !== current.provider && !request.model?.trim()) {
    model = (await catalog.listModels(provider))[0] ?? current.model;
  }
  if (!isValidModelId(model)) throw new Error(INVALID_MODEL_ID);

  const thinkingLevel =
    THINKING_LEVELS.find((level) => level === request.thinkingLevel) ?? current.thinkingLevel;
  const baseUrl =
    request.baseUrl === undefined ? current.baseUrl : normalizeOpenAiCompatibleBaseUrl(request.baseUrl);
  // Moving to another provider drops the base URL.
  const profile = {
    provider,
    model,
    thinkingLevel,
    ...(provider === OPENAI_COMPATIBLE_PROVIDER && baseUrl && { baseUrl }),
  };
  // Read anew: another tier may have changed while the catalog was built.
  const { defaultTier, modelProfiles } = tiers.read();
  tiers.save({
    defaultTier: request.setDefault === true ? tier : defaultTier,
    modelProfiles: { ...modelProfiles, [tier]: profile },
  });
  return profile;
}
