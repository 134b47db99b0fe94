/*
 * Lets a first choice of provider, model and key take effect only after a live test, and tells at
 * startup whether the setup should open. A setup request is normalised, waits for its turn, is
 * checked for obstacles and then tested; only after that are the tiers, the runtime's models file
 * and the onboarding state written, in this order. The startup check writes none of these and
 * names the step that is due.
 */
import { normalizeOpenAiCompatibleBaseUrl, OPENAI_BASE_URL } from '../../shared/agents/baseUrl';
import { DEFAULT_MODEL_PROFILES, isValidModelId, type ModelProfiles } from '../../shared/agents/modelTiers';
import type {
  InitialProviderSetupRequest,
  InitialProviderSetupResult,
  ProviderCheckResult,
  StartupReadiness,
} from '../../shared/agents/providerRequests';
import type { ProviderStatus } from '../../shared/agents/providerStatus';
import { CODEX_PROVIDER, OPENAI_COMPATIBLE_PROVIDER } from '../../shared/agents/providers';
import { errorText } from '../../shared/errorText';
import { isSameJson } from '../../shared/jsonValues';
import { Turns } from '../../shared/turns';
import type { SessionStore } from '../settings/sessionStore';
import type { ModelRoutes, ModelTarget, Obstacle } from './calls/modelRoutes';
import type { RuntimeModelsFile } from './catalog/runtimeModelsFile';
import type { ProviderEnv } from './keys/providerEnv';
import type { LiveChecks } from './liveChecks';
import type { Tiers } from './tiers';

/**
 * Typed over all obstacles, so a new one does not compile until it has a text here.
 */
const SETUP_OBSTACLES: Record<Obstacle, (provider: string) => string> = {
  signIn: () => 'Sign in with your OpenAI Codex subscription first before running validation.',
  baseUrl: () =>
    `Enter a valid http:// or https:// Base URL (for example ${OPENAI_BASE_URL} or http://127.0.0.1:11434/v1).`,
  key: (provider) => `Enter an API key for ${provider} before running validation.`,
};

export interface FirstRunParts {
  store: Pick<SessionStore, 'getOnboardingState' | 'updateOnboardingState'>;
  tiers: Tiers;
  keys: ProviderEnv;
  routes: ModelRoutes;
  checks: LiveChecks;
  modelsFile: RuntimeModelsFile;
  getStatus(): ProviderStatus;
}

/** The model side of the first-run setup: whether it is due, and its gate, which only a working model passes. */
export class FirstRun {
  /**
   * Setups share the one name `setup`, and so queue behind each other.
   */
  readonly #turns = new Turns();

  constructor(private readonly parts: FirstRunParts) {}

  /** One at a time: a second one would take the key that is being tried for the one to fall back to. */
  applyInitialProviderSetup(request: InitialProviderSetupRequest): Promise<InitialProviderSetupResult> {
    const { provider } = request;
    const model = request.model.trim();
    const isEndpoint = provider === OPENAI_COMPATIBLE_PROVIDER;
    // Only an endpoint's target has a `baseUrl`; for other providers the spread of `false` adds
    // nothing.
    const target = {
      provider,
      model,
      ...(isEndpoint && { baseUrl: normalizeOpenAiCompatibleBaseUrl(request.baseUrl) }),
    };
    return this.#turns.take('setup', async () => {
      // A throw becomes an answer with `ok: false`, so callers have one kind of failure to handle.
      const outcome = await this.#setUp(target, request).catch((error) => ({
        ok: false,
        error: errorText(error),
      }));
      return { ...outcome, validated: outcome.ok, provider, model };
    });
  }

  /** May wait for a live check: no window waits for this. */
  async checkStartupReadiness({ suppressAutoOpen = false } = {}): Promise<StartupReadiness> {
    const { ready, activeProfile } = this.parts.getStatus();
    const { provider, baseUrl } = activeProfile;
    const model = activeProfile.model.trim();
    const target = { provider, model, baseUrl };
    // `ready` speaks only of the configuration, so a ready model is still tested. One that is not
    // ready needs no test, just the reason.
    const fault = ready
      ? await this.parts.checks.findFault(target, `Active model ${provider}/${model} failed validation.`)
      : whyNotReady(target);
    const onboarding = this.parts.store.getOnboardingState();
    // A fault comes before the environment: with a fault the step is `provider`, without one it is
    // `environment` until that was completed, and then none.
    const dueStep = fault ? 'provider' : onboarding.environmentCompletedAt ? null : 'environment';
    // Suppressing keeps the setup closed but does not hide the fault, which is still returned
    // below.
    const initialStep = suppressAutoOpen ? null : dueStep;
    return {
      shouldAutoOpen: initialStep !== null,
      initialStep,
      providerReady: !fault,
      providerCheckError: fault,
      activeProvider: provider,
      activeModel: model,
      onboarding,
    };
  }

  /**
   * Throws while nothing has been changed yet; from the live test on, an expected failure is
   * returned with its latency and the current status.
   */
  async #setUp(
    target: ModelTarget,
    { apiKey, applyAllTiers }: InitialProviderSetupRequest,
  ): Promise<Omit<InitialProviderSetupResult, 'validated' | 'provider' | 'model'>> {
    const { store, tiers, routes, modelsFile, getStatus } = this.parts;
    if (!isValidModelId(target.model)) throw new Error('Enter a valid model ID without spaces.');
    // A subscription takes no key, and a key of blanks counts as none, which leaves the stored one
    // in use.
    const newKey = target.provider === CODEX_PROVIDER ? undefined : apiKey?.trim();
    const obstacle = routes.obstacleTo(target);
    // The obstacle is judged by what is stored, so a missing key is none when the request brings
    // one. A missing sign-in or address cannot be mended that way.
    if (obstacle && !(obstacle === 'key' && newKey))
      throw new Error(SETUP_OBSTACLES[obstacle](target.provider));

    const { ok, latencyMs, reply, error } = await this.#check(target, newKey);
    if (!ok) return { ok, latencyMs, error: error || 'Live model test failed.', status: getStatus() };

    const chosen = profilesFor(target);
    // Only an explicit `false` spares the other tiers; leaving the option out sets all three.
    const modelProfiles =
      applyAllTiers === false ? { ...tiers.read().modelProfiles, medium: chosen.medium } : chosen;
    try {
      // Going through the setup again with the model already in use leaves the user's high and low
      // tiers as they are.
      if (!this.#isInUse(target)) tiers.save({ defaultTier: 'medium', modelProfiles });
    } catch (failure) {
      // The model passed its test but was not saved, so the remembered results are dropped too.
      this.parts.checks.forgetAll();
      return { ok: false, latencyMs, error: errorText(failure), status: getStatus() };
    }
    // After the tiers are saved. It logs its own failures, so the setup succeeds even if the file
    // cannot be written.
    modelsFile.sync(target);
    const onboarding = store.updateOnboardingState({
      providerVerifiedAt: Date.now(),
      providerVerifiedKey: `${target.provider}/${target.model}`,
    });
    // The status is read again here, as the one from before would not know the new tiers.
    return { ok, latencyMs, reply, status: getStatus(), onboarding };
  }

  /** Whether it is the default tier's model, and somebody has chosen the tiers, all of which can be used. */
  #isInUse({ provider, model, baseUrl }: ModelTarget): boolean {
    const { tiers, getStatus } = this.parts;
    const own = tiers.targetOfTier();
    const isOwn = provider === own.provider && model === own.model && baseUrl === own.baseUrl;
    // Tiers equal to the defaults do not count as chosen, so they are saved over even when the
    // target is the same.
    const areChosen = !isSameJson(tiers.read().modelProfiles, DEFAULT_MODEL_PROFILES);
    return isOwn && areChosen && getStatus().tiers.every(({ ready }) => ready);
  }

  /** One wrong paste must not cost the key that works. A first key stays whatever the check says. */
  async #check(target: ModelTarget, newKey: string | undefined): Promise<ProviderCheckResult> {
    const { keys, checks } = this.parts;
    const check = () => checks.checkProvider({ ...target, tier: 'medium' }, 'wait');
    if (!newKey) return check();
    // Must be read before the save, after which there would be a key in any case.
    const hadKey = keys.getKeyValue(target.provider) !== undefined;
    const undo = await keys.save(target.provider, newKey);
    // Results won with the old key say nothing about the new one.
    checks.forgetAll();
    const result = await check();
    if (!result.ok && hadKey) await undo();
    return result;
  }
}

/** All tiers get the chosen model; only Gemini has a known faster and a known stronger one. */
function profilesFor(target: ModelTarget): ModelProfiles {
  const isGemini = target.provider === 'google';
  // Choosing `gemini-2.5-flash` gives `gemini-2.5-pro` for high and flash for medium and low.
  // Choosing `gemini-2.5-pro` gives pro for high and medium and flash for low. With another
  // provider the tiers differ only in their thinking level.
  const stronger = isGemini && target.model === 'gemini-2.5-flash' ? 'gemini-2.5-pro' : target.model;
  return {
    high: { ...target, model: stronger, thinkingLevel: 'high' },
    medium: { ...target, thinkingLevel: 'medium' },
    low: { ...target, model: isGemini ? 'gemini-2.5-flash' : target.model, thinkingLevel: 'low' },
  };
}

/**
 * Expects a target that is already known not to be ready: for a subscription it names the missing
 * sign-in without looking.
 */
function whyNotReady({ provider, model, baseUrl }: ModelTarget): string {
  if (provider === CODEX_PROVIDER) return 'OpenAI Codex subscription is not signed in yet.';
  // The address comes before the key, because without it an endpoint cannot be reached at all.
  if (provider === OPENAI_COMPATIBLE_PROVIDER && !normalizeOpenAiCompatibleBaseUrl(baseUrl)) {
    return 'OpenAI-Compatible Base URL is not configured.';
  }
  return `No credentials configured for ${provider}/${model || '(unset)'}.`;
}
