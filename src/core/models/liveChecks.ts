/*
 * Asks a model for a short reply to learn whether it works. checkProvider fills gaps in the
 * request from the tier's profile, answers a bad model ID or an obstacle without any call, and
 * otherwise asks within the limits that patience sets. Its successes are kept in memory with their
 * time, and findFault looks there first, so that a model proved a short while ago is not asked
 * again. forgetAll ends what was remembered.
 */
import { isValidModelId } from '../../shared/agents/modelTiers';
import type { ProviderCheckRequest, ProviderCheckResult } from '../../shared/agents/providerRequests';
import { CODEX_PROVIDER } from '../../shared/agents/providers';
import { errorText } from '../../shared/errorText';
import { failureOf, textOfAnswer, userMessage } from './calls/messages';
import type { ModelRoutes, ModelTarget, Obstacle } from './calls/modelRoutes';
import type { Patience } from './calls/patience';
import type { CompleteTextRequest } from './calls/records';
import { unlessAborted, withSignal } from './calls/signals';
import type { Credentials } from './keys/credentials';
import { INVALID_MODEL_ID, type Tiers } from './tiers';

const CHECK_MS = 20_000;
const VERIFIED_FOR_MS = 300_000;
const SYSTEM_PROMPT =
  'You are the Kest connectivity check. Reply with a single short phrase confirming readiness.';

const OBSTACLES: Record<Obstacle, (provider: string) => string> = {
  signIn: () =>
    'Not signed in to OpenAI Codex subscription. Sign in via Browser or Device Code in Settings → Providers & Auth first.',
  baseUrl: () => 'Enter a valid http:// or https:// Base URL for OpenAI-Compatible API.',
  key: (provider) => `No API key is configured for ${provider}. Save an API key first.`,
};

/** Proves that a model works by asking it, and remembers a success for five minutes. */
export class LiveChecks {
  #verifiedAt = new Map<string, number>();

  constructor(
    private readonly tiers: Tiers,
    private readonly routes: ModelRoutes,
    private readonly credentials: Credentials,
    private readonly patience: Patience,
  ) {}

  async checkProvider(
    request: ProviderCheckRequest = {},
    whenSlow: CompleteTextRequest['whenSlow'] = 'waitIfAnswering',
  ): Promise<ProviderCheckResult> {
    // An empty provider or base URL falls back to the tier's, but an empty model is kept and goes
    // to the ID check.
    const base = this.tiers.getActiveProfile(request.tier);
    const target = this.tiers.targetOf({
      provider: request.provider || base.provider,
      model: request.model ?? base.model,
      baseUrl: request.baseUrl || base.baseUrl,
    });
    const checked = { provider: target.provider, model: target.model, thinkingLevel: base.thinkingLevel };
    if (!isValidModelId(target.model)) return { ok: false, ...checked, error: INVALID_MODEL_ID };
    const obstacle = this.routes.obstacleTo(target);
    if (obstacle) return { ok: false, ...checked, error: OBSTACLES[obstacle](target.provider) };

    // Taken now: when a key is saved meanwhile, this success is not that key's.
    const [verifiedAt, key] = [this.#verifiedAt, this.#verificationKey(target)];
    // The clock starts inside the callback, so latencyMs leaves out any time that passes before
    // patience calls it. Errors become a result here instead of a rejection.
    return this.patience.ask(target, { timeoutMs: CHECK_MS, whenSlow }, async (limits) => {
      const startedAt = Date.now();
      try {
        const reply = await withSignal(limits, (signal) => this.#ask(target, signal));
        verifiedAt.set(key, Date.now());
        return { ok: true, ...checked, latencyMs: Date.now() - startedAt, reply };
      } catch (error) {
        return { ok: false, ...checked, latencyMs: Date.now() - startedAt, error: errorText(error) };
      }
    });
  }

  /** Why the model does not work; nothing when it does, or did a short while ago. */
  async findFault(target: ModelTarget, unexplained: string): Promise<string | undefined> {
    // The target passes through targetOf, as in checkProvider, so that both arrive at the same
    // key. A success exactly 300,000 ms old no longer counts.
    const verifiedAt = this.#verifiedAt.get(this.#verificationKey(this.tiers.targetOf(target)));
    if (verifiedAt !== undefined && Date.now() - verifiedAt < VERIFIED_FOR_MS) return undefined;
    const { ok, error } = await this.checkProvider(target, 'askAgain');
    // An empty error text gives way to the caller's, since an empty string would read as no fault.
    return ok ? undefined : error || unexplained;
  }

  forgetAll(): void {
    // A new map instead of clear(): a check under way still holds the old one and records its
    // success there, where findFault no longer looks.
    this.#verifiedAt = new Map();
  }

  #verificationKey(target: ModelTarget): string {
    const { provider, model, baseUrl = '' } = target;
    const isSubscribed = provider === CODEX_PROVIDER && this.credentials.areThereFor(target);
    // Only the first eight characters go in: "same-beginning-1" and "same-beginning-2" both give
    // "same-beg". Such keys are told apart by forgetAll, not by this text.
    const credential = isSubscribed ? 'codex-oauth' : (this.credentials.keyFor(target)?.slice(0, 8) ?? '');
    return [provider, model, baseUrl, credential].join('::');
  }

  async #ask(target: ModelTarget, signal: AbortSignal): Promise<string> {
    const { provider, model } = target;
    const isCodex = provider === CODEX_PROVIDER;
    const call = await unlessAborted(this.routes.connect(target), signal);
    if (!call) {
      const advice = `Choose a listed ${isCodex ? 'Codex model' : 'model'} ID.`;
      throw new Error(`Model "${model}" is not in the ${provider} catalog. ${advice}`);
    }
    const context = { systemPrompt: SYSTEM_PROMPT, messages: [userMessage('Reply with: READY_FOR_IPC')] };
    const answer = await call(context, { signal, maxTokens: 32 });
    // A failure that comes inside the answer is thrown, so that checkProvider reports it like a
    // failed connection. An answer without text still counts as a success.
    const failure = failureOf(
      answer,
      isCodex
        ? 'OpenAI Codex subscription request failed.'
        : `Provider request to ${provider}/${model} failed.`,
    );
    if (failure) throw new Error(failure);
    return textOfAnswer(answer) || 'Connection verified';
  }
}
