/*
 * Keeps the model catalogs by provider, the connection checks by tier, and the steps of saving
 * keys and signing in to Codex. Catalogs start from the curated lists and are replaced as the core
 * answers, but an empty answer never replaces one. Changes to a tier go through the editing
 * service and store provider and model together. Answers about keys and sign-in end in the shared
 * provider status, which the screens read. The caller must run follow while the screen is shown
 * and call what it returns afterwards.
 */
import { atom } from 'jotai';
import { CURATED_FALLBACK_MODELS, firstModelOf } from '../../../shared/agents/fallbackModels';
import { DEFAULT_MODEL_PROFILES, isModelTier, MODEL_TIERS } from '../../../shared/agents/modelTiers';
import type { CodexLoginAnswer, ProviderCheckResult } from '../../../shared/agents/providerRequests';
import type { CodexLoginMethod } from '../../../shared/agents/providerStatus';
import { CODEX_PROVIDER, XEB_SERVICE } from '../../../shared/agents/providers';
import { say } from '../../../shared/language';
import { settingAt } from '../../../shared/settings/keyPaths';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { Settings } from '../../../shared/settings/records';
import type { WindowContext } from '../../state/context';
import { changeSetting, providerStatusAtom, settingsAtom } from '../../state/settings';
import type { SettingsEditing } from '../editing';
import { adoptLoginAnswer, codexAuthAtom, followSignIn } from './codexSignIn';

const SIGN_IN_POLL_MS = 1000;

/**
 * An empty provider counts as a missing one, because of the || operator: both give 'openrouter'.
 */
export function providerOfTier(settings: Settings, tier: string): string {
  return String(settingAt(settings, 'models', tier, 'provider') || 'openrouter');
}

/** What the settings screen does with tiers, keys and the subscription. */
export class ModelSettings {
  /**
   * Model names by provider. Each loaded list replaces the curated one of its provider and leaves
   * the others alone.
   */
  readonly catalogsAtom = atom(CURATED_FALLBACK_MODELS);
  /**
   * The tier whose check is running, or null when none is.
   */
  readonly checkingTierAtom = atom<string | null>(null);
  /**
   * The last outcome by tier; a tier that has not been checked has no entry.
   */
  readonly checkResultsAtom = atom<Readonly<Record<string, ProviderCheckResult>>>({});
  private readonly window: WindowContext;

  constructor(private readonly editing: SettingsEditing) {
    this.window = editing.window;
  }

  /** Keeps catalogs and sign-in fresh while the screen is shown. Returns what ends that. */
  follow(): () => void {
    const { store } = this.window;
    // Joined into one string so that it compares by value: an array would be a new value after
    // every change of the settings, and would load the catalogs again even when no provider had
    // changed.
    const inUseAtom = atom((get) =>
      MODEL_TIERS.map((tier) => providerOfTier(get(settingsAtom), tier)).join(),
    );
    // Tiers may share a provider: 'openrouter,openrouter' becomes a set of one, and so one
    // request.
    const loadInUse = () => {
      for (const provider of new Set(store.get(inUseAtom).split(','))) void this.loadCatalog(provider);
    };
    // A subscription tells only of later changes, so the first load is started by hand.
    loadInUse();
    const stops = [
      store.sub(inUseAtom, loadInUse),
      followSignIn(this.window, SIGN_IN_POLL_MS, ({ state }) => {
        // The callback runs at every end of a sign-in, a failed one included, but only success
        // brings a catalog to load and something to announce.
        if (state !== 'succeeded') return;
        void this.loadCatalog(CODEX_PROVIDER);
        this.editing.show('ok', say('Signed in to OpenAI Codex subscription (pi-agent/auth.json).'));
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }

  /** The tier also gets a model of that provider. */
  changeProvider(tier: string, provider: string): Promise<boolean> {
    // The work is passed as a function, so that loading the catalog and storing the choice both
    // happen inside the editing service's write.
    return this.editing.write(
      () => this.giveProvider(tier, provider),
      say('Updated models.{p0}.provider → {p1} in settings.json', { p0: tier, p1: provider }),
    );
  }

  /** Neither a tier's provider nor its model goes back alone, since together they might never answer. */
  handleResetPath(path: string[]): Promise<boolean> {
    // A path that stops at the tier gives an empty name, fails the test below and takes the
    // general reset, as does any field other than provider and model.
    const [section, tier, name = ''] = path;
    if (section !== 'models' || !isModelTier(tier) || !['provider', 'model'].includes(name)) {
      return this.editing.handleResetPath(path);
    }
    const standard = DEFAULT_MODEL_PROFILES[tier];
    return this.editing.write(
      () => {
        // Resetting the model keeps the provider in use; only a reset of the provider brings the
        // standard one back.
        const provider =
          name === 'provider' ? standard.provider : providerOfTier(this.window.store.get(settingsAtom), tier);
        // The standard model is offered only with its own provider. If a tier has been moved to
        // another provider, resetting its model passes an empty list, and the choice falls to that
        // provider's own models.
        return this.giveProvider(tier, provider, provider === standard.provider ? [standard.model] : []);
      },
      say('Reset {p0} to default in settings.json', { p0: path.join('.') }),
    );
  }

  /**
   * Shared by the change and the reset of a provider. Preferred models stand ahead of the curated
   * ones among the candidates.
   */
  private async giveProvider(tier: string, provider: string, preferred: string[] = []) {
    const path = ['models', tier];
    // Comes before the choice of a model, so that it is made from the fresh list; if loading
    // fails, the list already kept serves.
    await this.loadCatalog(provider);
    const listed = this.window.store.get(this.catalogsAtom)[provider] ?? [];
    const model = firstModelOf(listed, [...preferred, ...(CURATED_FALLBACK_MODELS[provider] ?? [])]);
    return changeSetting(this.window, path, (settings) => {
      // Reads the tier from the settings handed to this function, not from before the load, and
      // spreads it first so that its other fields survive. A stored value that is no plain object
      // is dropped.
      const stored = settingAt(settings, ...path);
      return { ...(isPlainObject(stored) && stored), provider, ...(model && { model }) };
    });
  }

  async handleVerifyTierConnection(tier: string): Promise<void> {
    const { store, core } = this.window;
    // Set before the request, so that the headers disable their buttons for as long as it runs.
    store.set(this.checkingTierAtom, tier);
    await this.editing.attempt(async () => {
      const provider = providerOfTier(store.get(settingsAtom), tier);
      const model = String(this.editing.stored(['models', tier, 'model']) ?? '');
      const result = await core.checkProvider({ tier, provider, model });
      // Stored before the outcome is looked at, so that a failed check also appears in the tier's
      // header.
      store.set(this.checkResultsAtom, (results) => ({ ...results, [tier]: result }));
      if (result.ok) return;
      this.editing.show('err', result.error || say('Connectivity check failed for {p0} tier.', { p0: tier }));
    });
    // Until this null is stored, the check button of each tier stays disabled.
    store.set(this.checkingTierAtom, null);
  }

  /** An empty key clears the saved one. */
  handleSaveSecret(provider: string, apiKey: string): Promise<void> {
    const { store, core } = this.window;
    return this.editing.attempt(async () => {
      const answer = await core.saveProviderKey({ provider, apiKey });
      if (!answer.ok) return this.editing.show('err', answer.error || say('Failed to save API key.'));
      store.set(providerStatusAtom, answer.status);
      this.editing.show(
        'ok',
        apiKey
          ? say('Saved {p0} API key to private provider-keys.env (0o600)', { p0: provider })
          : say('Cleared {p0} API key from provider-keys.env', { p0: provider }),
      );
      // A cleared key stops here, since it gives no reason to fetch models; so does this one
      // service, even with a new key.
      if (!apiKey || provider === XEB_SERVICE) return;
      // Not awaited, so that saving ends without waiting for the list. A failure is swallowed
      // because the key is already saved and the present catalog stays.
      core.refreshProviderModels({ provider }).then(
        ({ models }) => this.keepCatalog(provider, models),
        () => {},
      );
    });
  }

  handleStartCodexLogin(method: CodexLoginMethod): Promise<void> {
    return this.signInStep(
      this.window.core.startCodexLogin({ method }),
      say('Failed to start OpenAI Codex sign-in.'),
    );
  }

  handleSubmitCodexCode(loginId: string, promptId: string, value: string): Promise<void> {
    const answer = this.window.core.submitCodexLoginCode({ loginId, promptId, value });
    return this.signInStep(answer, say('Failed to submit callback code.'));
  }

  handleCancelCodexLogin(): Promise<void> {
    const { store, core } = this.window;
    return this.signInStep(
      core.cancelCodexLogin({ loginId: store.get(codexAuthAtom).loginId ?? undefined }),
      '',
    );
  }

  handleLogoutCodex(): Promise<void> {
    return this.signInStep(
      this.window.core.logoutCodex(),
      say('Failed to sign out of OpenAI Codex.'),
      say('Signed out of OpenAI Codex subscription (pi-agent/auth.json).'),
    );
  }

  handleRefreshCodexModels(): Promise<void> {
    return this.editing.attempt(async () => {
      const { ok, message, models, status } = await this.window.core.refreshCodexModels();
      // Runs whether or not the refresh succeeded; an empty list changes nothing.
      this.keepCatalog(CODEX_PROVIDER, models);
      if (status) this.window.store.set(providerStatusAtom, status);
      this.editing.show(ok ? 'ok' : 'err', message);
    });
  }

  /**
   * The common end of the sign-in requests. The request is already under way when it is passed in;
   * awaiting it inside the attempt hands a rejection to the editing service. A refused answer
   * shows its own error or else the given text, and success stays silent unless there is a text
   * for it.
   */
  private signInStep(asked: Promise<CodexLoginAnswer>, failed: string, done?: string): Promise<void> {
    return this.editing.attempt(async () => {
      const answer = await asked;
      adoptLoginAnswer(this.window, answer);
      if (!answer.ok) this.editing.show('err', answer.error || failed);
      else if (done) this.editing.show('ok', done);
    });
  }

  /**
   * A failed request becomes an empty list, which keepCatalog ignores, so the models already known
   * remain on offer.
   */
  private async loadCatalog(provider: string): Promise<void> {
    this.keepCatalog(provider, await this.window.core.listProviderModels({ provider }).catch(() => []));
  }

  private keepCatalog(provider: string, models: string[]): void {
    if (models.length > 0)
      this.window.store.set(this.catalogsAtom, (all) => ({ ...all, [provider]: models }));
  }
}
