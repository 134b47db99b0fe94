/*
 * Keeps the provider step's form in one atom and runs the requests that list models, sign in and
 * test a choice. `open` fills the form from the active profile, then subscribes to the form, the
 * provider status, the setup and the sign-in, whose changes lead to `planRefresh` with at most one
 * pending refresh. Changes that make the last test meaningless go through `edit`, the others
 * through `update`. Answers arrive late, so `refreshTurn` and `editTurn` tell whether they still
 * fit. The function that `open` returns must run to end the subscriptions and the timer.
 */
import { atom } from 'jotai';
import { OPENAI_BASE_URL } from '../../../shared/agents/baseUrl';
import { firstModelOf } from '../../../shared/agents/fallbackModels';
import type {
  CodexLoginAnswer,
  InitialProviderSetupResult,
  ModelRefreshResult,
} from '../../../shared/agents/providerRequests';
import type { CodexLoginMethod } from '../../../shared/agents/providerStatus';
import { CODEX_PROVIDER, OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import { t } from '../../../shared/language';
import { adoptLoginAnswer, codexAuthAtom, followSignIn } from '../../settings/models/codexSignIn';
import type { WindowContext } from '../../state/context';
import { providerStatusAtom } from '../../state/settings';
import { onboardingStateAtom, setupAtom } from '../startup';
import {
  automaticRefresh,
  hasPassed,
  type ProviderForm,
  requestOf,
  settledAddress,
  unaskedRequest,
} from './providerForm';
import { CURATED_MODELS, isSetupProvider, type SetupProvider } from './tables';

const SIGN_IN_POLL_MS = 1200;

/**
 * Derived, so that subscribers hear of a changed sign-in and not of every other change in the
 * login's state.
 */
const signedInAtom = atom((get) => get(codexAuthAtom).signedIn);

/** What the provider step does: lists models, signs in, and proves a provider and a model with a real request. */
export class ProviderSetup {
  readonly formAtom = atom<ProviderForm>({
    provider: CODEX_PROVIDER,
    model: CURATED_MODELS[CODEX_PROVIDER][0],
    isModelChosen: false,
    keys: {},
    baseUrl: OPENAI_BASE_URL,
    isAddressSettled: false,
    lists: {},
    isRefreshing: false,
  });
  private refreshTurn = 0;
  /** Advances with every edit, after which a running test is no longer about what the form shows. */
  private editTurn = 0;
  /**
   * Signature of the automatic refresh that ran last, which is not planned again; emptying it
   * permits the same request once more.
   */
  private lastSignature = '';
  private planned: { signature: string; timer: ReturnType<typeof setTimeout> } | undefined;

  constructor(private readonly window: WindowContext) {}

  /** Begins an opening of the dialog, and returns what ends it. */
  open(): () => void {
    const { store } = this.window;
    const profile = this.status?.ready ? this.status.activeProfile : undefined;
    const provider = profile && isSetupProvider(profile.provider) ? profile.provider : CODEX_PROVIDER;
    const own = profile?.provider === provider ? profile : undefined;
    // Comes first, because it sets a model of its own, which the profile's model then replaces.
    this.selectProvider(provider);
    this.edit({
      keys: {},
      keyAddress: undefined,
      model: own?.model || CURATED_MODELS[provider][0],
      isModelChosen: Boolean(own?.model),
    });
    if (provider === OPENAI_COMPATIBLE_PROVIDER && own?.baseUrl) this.edit({ baseUrl: own.baseUrl });

    const plan = () => this.planRefresh();
    // Subscribed only after the edits above, which therefore plan nothing; a subscription does not
    // fire at once, so the call below does the first planning.
    const stops = [
      store.sub(signedInAtom, () => this.followSubscription()),
      store.sub(this.formAtom, plan),
      store.sub(providerStatusAtom, plan),
      store.sub(setupAtom, plan),
      followSignIn(this.window, SIGN_IN_POLL_MS),
    ];
    this.followSubscription();
    return () => {
      for (const stop of stops) stop();
      this.cancelPlanned();
    };
  }

  selectProvider(provider: SetupProvider): void {
    this.lastSignature = '';
    this.edit({
      provider,
      note: undefined,
      model:
        firstModelOf(this.form.lists[provider] ?? CURATED_MODELS[provider], CURATED_MODELS[provider]) ?? '',
      isModelChosen: false,
    });
    if (provider !== OPENAI_COMPATIBLE_PROVIDER) void this.prefill(provider);
  }

  selectModel(model: string): void {
    this.edit({ model, isModelChosen: model.trim() !== '' });
  }

  typeAddress(baseUrl: string): void {
    this.edit({ baseUrl, isAddressSettled: false });
  }

  leaveAddress(): void {
    // Not an `edit`: the address stays the same, so a test result still holds.
    this.update({ isAddressSettled: true });
  }

  choosePreset({ baseUrl, model }: { baseUrl: string; model: string }): void {
    // A preset's address counts as settled at once, but its model as unchosen: "local-model" can
    // give way when a live list does not contain it.
    this.lastSignature = '';
    this.edit({ baseUrl, model, isModelChosen: false, isAddressSettled: true });
  }

  typeKey(key: string): void {
    const { provider, keys } = this.form;
    this.edit({
      keys: { ...keys, [provider]: key },
      ...(provider === OPENAI_COMPATIBLE_PROVIDER && { keyAddress: settledAddress(this.form, this.status) }),
    });
  }

  leaveKey(): void {
    const request = unaskedRequest(this.form, this.status);
    if (request?.apiKey) void this.refreshModels(request);
  }

  async refreshModels(request = requestOf(this.form)): Promise<void> {
    const turn = ++this.refreshTurn;
    const { provider } = this.form;
    this.update({
      isRefreshing: true,
      note: { tone: 'neutral', text: t('onboarding.provider.refreshingModels') },
    });
    // A rejected request becomes a failed answer without models, so that both take the same path
    // below.
    const answer = await this.window.core.refreshProviderModels(request).catch(
      (error): ModelRefreshResult => ({
        ok: false,
        provider,
        source: 'catalog',
        models: [],
        error: errorText(error),
      }),
    );
    // The newer refresh is still running and ends `isRefreshing` itself.
    if (turn !== this.refreshTurn) return;
    // With the same provider but another address by now, the list is from a server that the form
    // no longer names, so only the waiting ends. After a change of provider the list is still kept
    // under the provider that was asked, but note and model stay untouched.
    const isOfOtherServer =
      provider === this.form.provider && request.baseUrl !== requestOf(this.form).baseUrl;
    if (isOfOtherServer) return this.update({ isRefreshing: false, note: undefined });
    this.keepList(provider, answer.models);
    this.update({
      isRefreshing: false,
      ...(provider === this.form.provider && { note: noteOf(answer), model: modelAfter(this.form, answer) }),
    });
  }

  /** Saves the key and the tiers, if the model answers. */
  async test(): Promise<void> {
    const { store, core } = this.window;
    const { provider, keys } = this.form;
    const model = this.form.model.trim();
    this.edit({ testing: { provider, model } });
    // Read after `edit`, which advances it; a count taken before would not match below, and the
    // result would be dropped.
    const turn = this.editTurn;
    const result = await core
      .applyInitialProviderSetup({ ...requestOf(this.form), model, applyAllTiers: true })
      .catch(
        (error): InitialProviderSetupResult => ({
          ok: false,
          validated: false,
          provider,
          model,
          error: errorText(error),
        }),
      );
    if (result.status) store.set(providerStatusAtom, result.status);
    if (result.onboarding) store.set(onboardingStateAtom, result.onboarding);
    // What was wrong at the start may be another thing now: also a key that fails is saved when it is the first.
    store.set(setupAtom, (setup) => setup && { step: setup.step });
    // A key typed while the test ran must not be lost, so the field is emptied only if it still
    // holds the key that was tested.
    const isKeySaved = result.ok && result.validated && this.form.keys[provider] === keys[provider];
    this.update({
      testing: undefined,
      ...(turn === this.editTurn && { result }),
      ...(isKeySaved && { keys: { ...this.form.keys, [provider]: '' } }),
    });
  }

  startSignIn(method: CodexLoginMethod): Promise<void> {
    // Changes no field, yet drops the last result and keeps a running test from showing its own.
    this.edit({});
    return this.adopt(this.window.core.startCodexLogin({ method }));
  }

  submitCode(loginId: string, promptId: string, value: string): Promise<void> {
    return this.adopt(this.window.core.submitCodexLoginCode({ loginId, promptId, value }));
  }

  cancelSignIn(): Promise<void> {
    const { store, core } = this.window;
    return this.adopt(core.cancelCodexLogin({ loginId: store.get(codexAuthAtom).loginId ?? undefined }));
  }

  signOut(): Promise<void> {
    this.edit({});
    return this.adopt(this.window.core.logoutCodex());
  }

  private adopt(asked: Promise<CodexLoginAnswer>): Promise<void> {
    return asked.then(
      (answer) => adoptLoginAnswer(this.window, answer),
      () => {},
    );
  }

  /** A sign-in brings the subscription's models, also while another provider is selected. */
  private followSubscription(): void {
    const { store, core } = this.window;
    // With Codex selected, the emptied signature lets the normal refresh ask again, with its note
    // and model choice; otherwise the list is fetched silently, and `refreshTurn` is not touched.
    if (this.form.provider === CODEX_PROVIDER) this.lastSignature = '';
    else if (store.get(signedInAtom)) {
      core.refreshProviderModels({ provider: CODEX_PROVIDER }).then(
        ({ models }) => this.keepList(CODEX_PROVIDER, models),
        () => {},
      );
    }
    this.planRefresh();
  }

  private planRefresh(): void {
    const isShown = this.window.store.get(setupAtom)?.step === 'provider';
    const next = isShown ? automaticRefresh(this.form, this.status) : undefined;
    // A pending refresh keeps its timer while the signature stays the same. If A has run, B is
    // pending and the form returns to A, B is cancelled and nothing is asked.
    if (next?.signature === this.planned?.signature) return;
    this.cancelPlanned();
    if (!next || next.signature === this.lastSignature) return;
    // Both fields are set before the refresh starts, because its first `update` calls
    // `planRefresh` again through the subscription, which would plan the same request anew.
    const timer = setTimeout(() => {
      this.planned = undefined;
      this.lastSignature = next.signature;
      void this.refreshModels(next.request);
    }, next.delayMs);
    this.planned = { signature: next.signature, timer };
  }

  private cancelPlanned(): void {
    clearTimeout(this.planned?.timer);
    this.planned = undefined;
  }

  private async prefill(provider: SetupProvider): Promise<void> {
    const models = await this.window.core.listProviderModels({ provider }).catch(() => []);
    // A list that a refresh brought meanwhile is kept.
    if (!this.form.lists[provider]) this.keepList(provider, models);
  }

  private keepList(provider: SetupProvider, models: string[]): void {
    if (models.length > 0) this.update({ lists: { ...this.form.lists, [provider]: models } });
  }

  /** A change after which the last test says nothing. */
  private edit(change: Partial<ProviderForm>): void {
    this.editTurn += 1;
    this.update({ ...change, result: undefined });
  }

  private update(change: Partial<ProviderForm>): void {
    // Builds on the form as it is now, not as it was before an `await`, so answers that overlap do
    // not undo each other's fields.
    this.window.store.set(this.formAtom, { ...this.form, ...change });
  }

  private get form(): ProviderForm {
    return this.window.store.get(this.formAtom);
  }

  private get status() {
    return this.window.store.get(providerStatusAtom);
  }
}

/**
 * Only a live list with models earns a success note; any other success clears the note, and so
 * does a failure without a text.
 */
function noteOf({ ok, source, models, error }: ModelRefreshResult): ProviderForm['note'] {
  if (ok && source === 'live' && models.length > 0) {
    return { tone: 'ok', text: t('onboarding.provider.modelsRefreshed', { count: models.length }) };
  }
  if (ok || !error) return undefined;
  return { tone: 'err', text: t('onboarding.provider.modelsRefreshFailed', { error }) };
}

/** A model that is being tested, has passed or was chosen stays: the service may know more models than it lists. */
function modelAfter(form: ProviderForm, { source, models }: ModelRefreshResult): string {
  if (form.testing || hasPassed(form)) return form.model;
  const model = form.model.trim();
  // A suggested "gpt-4o-mini" is useless when a live list holds only "llama-3.3-70b-instruct";
  // chosen by the user it stays, and so does a name missing from a list that is not live.
  const isUseless = !model || (!form.isModelChosen && source === 'live' && !models.includes(model));
  return (isUseless && firstModelOf(models, CURATED_MODELS[form.provider])) || form.model;
}
