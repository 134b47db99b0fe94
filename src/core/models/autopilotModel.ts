/*
 * Settles which tier, provider, model and address a request means, then asks that model live and
 * reports the outcome. The tier comes from the request, else from the settings, else from the
 * stored default. An override replaces single fields of that tier's profile, and nothing is saved.
 * The live check runs last, on a target that has passed the checks of its id and its route.
 */
import { normalizeOpenAiCompatibleBaseUrl } from '../../shared/agents/baseUrl';
import { isModelTier, isValidModelId, type ModelTier } from '../../shared/agents/modelTiers';
import { t } from '../../shared/language';
import { settingAt } from '../../shared/settings/keyPaths';
import type { SessionStore } from '../settings/sessionStore';
import type { ModelRoutes } from './calls/modelRoutes';
import type { LiveChecks } from './liveChecks';

export interface AutopilotModelRequest {
  /** Without one, the tier that the settings give the Autopilot. */
  tier?: string;
  /** What the tier is about to become. */
  profileOverride?: { provider?: string; model?: string; baseUrl?: string };
}

export interface AutopilotModelValidation {
  ok: boolean;
  tier: ModelTier;
  provider: string;
  model: string;
  error?: string;
}

interface Parts {
  store: Pick<SessionStore, 'getSettings' | 'loadLlmConfig'>;
  routes: ModelRoutes;
  checks: LiveChecks;
}

/** The Autopilot does not begin with a model that has not answered. */
export async function validateAutopilotModel(
  { store, routes, checks }: Parts,
  { tier: asked, profileOverride: override }: AutopilotModelRequest,
): Promise<AutopilotModelValidation> {
  const { defaultTier, modelProfiles } = store.loadLlmConfig();
  const configured = settingAt(store.getSettings(), 'experimental', 'autopilot_tier');
  // A tier that isModelTier rejects is skipped like a missing one, so an unknown name falls
  // through to the setting and then to the default.
  const tier = [asked, configured].find(isModelTier) ?? defaultTier;
  const base = modelProfiles[tier];
  const provider = String(override?.provider ?? base.provider).trim();
  const model = String(override?.model ?? base.model).trim();
  const target = {
    provider,
    model,
    baseUrl: normalizeOpenAiCompatibleBaseUrl(override?.baseUrl ?? base.baseUrl),
  };
  const judged = { tier, provider, model };
  // Both cases share one message and spend no live request.
  if (!isValidModelId(model) || routes.obstacleTo(target)) {
    return { ok: false, ...judged, error: t('autopilot.error.modelRequired') };
  }
  // An empty or missing detail counts as success.
  const detail = await checks.findFault(target, 'Model connectivity check failed.');
  return detail
    ? { ok: false, ...judged, error: t('autopilot.error.modelDetail', { detail }) }
    : { ok: true, ...judged };
}
