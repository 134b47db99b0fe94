/*
 * Handles provider keys, profiles, model lists, Codex sign-in and the first-run setup. Changes are
 * made by the models first; the other windows then get the resulting status, while the caller gets
 * it in the answer. Changes that also touch the settings send the settings news before the
 * provider status. Sign-in steps share one wrapper that turns exceptions into failed answers.
 */
import type { CodexLoginAnswer } from '../../../shared/agents/providerRequests';
import type { CodexAuthState, ProviderStatus } from '../../../shared/agents/providerStatus';
import { errorText } from '../../../shared/errorText';
import { textOf } from '../../../shared/jsonValues';
import type { Caller, RequestHandlers, WindowEventsOut } from '../../app/requests';
import type { ProviderManager } from '../../models/providerManager';
import type { SettingsNews } from './settingsNews';

export interface ProviderServices {
  models: ProviderManager;
  windows: WindowEventsOut;
  news: SettingsNews;
  /** This launch is not to open the first-run setup by itself. */
  suppressAutoOpen: boolean;
}

export function providerRequests({ models, windows, news, suppressAutoOpen }: ProviderServices) {
  const { signIn, liveLists, firstRun } = models;

  // The sign-in state is taken from the status unless the caller of this function has a more
  // direct one, as signInStep does with the result of its step.
  const tellOthers = (caller: Caller, status: ProviderStatus, codexAuth = status.codexAuth) => {
    windows.toOthers(caller, 'onProviderUpdated', { status, codexAuth });
  };

  // For changes that end up in the settings as well. No snapshot is passed, so the news reads the
  // settings afresh, after the change.
  const tellOthersOfTiers = (caller: Caller, status: ProviderStatus) => {
    news.tellOthers(caller);
    tellOthers(caller, status);
  };

  // Runs one sign-in action, then tells the other windows and answers with the state it returned.
  // A step may be synchronous or not; a throw and a rejection both end as { ok: false, error },
  // and then no window is told.
  const signInStep = async (
    caller: Caller,
    step: () => CodexAuthState | Promise<CodexAuthState>,
  ): Promise<CodexLoginAnswer> => {
    try {
      // The await inside the try is what lets the catch see a rejected promise.
      const codexAuth = await step();
      // Read only after the step, so the status reflects its effect.
      const status = models.getStatus();
      tellOthers(caller, status, codexAuth);
      return { ok: true, codexAuth, status };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  };

  return {
    getProviderStatus: () => models.getStatus(),
    saveProviderKey: async (caller, request) => {
      // Taken for an empty one, a missing key would remove the stored one.
      if (typeof request?.apiKey !== 'string')
        return { ok: false, error: 'Use a printable ASCII API key without spaces.' };
      // An empty string gets this far, unlike a missing key, and is left to the models to handle.
      const change = await models.saveApiKey(textOf(request.provider), request.apiKey);
      if (change.ok) tellOthers(caller, change.status);
      return change;
    },
    configureProvider: async (caller, request = {}) => {
      const change = await models.configureProfile(request);
      if (change.ok) tellOthersOfTiers(caller, change.status);
      return change;
    },
    checkProvider: (_, request) => models.checkProvider(request),

    listProviderModels: (_, request) => models.listModels(textOf(request?.provider), textOf(request?.query)),
    // The default covers a request that was left out, so the lists receive an object with an empty
    // baseUrl instead of undefined.
    listOpenAiCompatibleModels: (_, request = { baseUrl: '' }) =>
      liveLists.listOpenAiCompatibleModels(request),
    // The default is evaluated on each call, so a request without a payload refreshes the provider
    // that is active at that moment.
    refreshProviderModels: (_, request = { provider: models.getActiveProfile().provider }) =>
      liveLists.refreshProviderModels(request),
    refreshCodexModels: async (caller) => {
      const result = await liveLists.refreshCodexModels();
      const status = models.getStatus();
      // Sent whatever the refresh came back with; the result itself goes only to the caller.
      tellOthers(caller, status);
      return { ...result, status };
    },

    getCodexAuthStatus: () => signIn.getCodexAuthStatus(),
    // An empty method becomes undefined, the same as one that was not sent.
    startCodexLogin: (caller, request) =>
      signInStep(caller, () => signIn.startCodexLogin(request?.method || undefined)),
    submitCodexLoginCode: (caller, request) =>
      signInStep(caller, () =>
        signIn.submitCodexLoginCode(
          textOf(request?.loginId),
          textOf(request?.promptId),
          textOf(request?.value),
        ),
      ),
    cancelCodexLogin: (caller, request) =>
      signInStep(caller, () => signIn.cancelCodexLogin(request?.loginId)),
    logoutCodex: (caller) => signInStep(caller, () => signIn.logoutCodex()),

    // Passes on the launch option given when these handlers were built, so it holds for the whole
    // run.
    checkStartupOnboarding: () => firstRun.checkStartupReadiness({ suppressAutoOpen }),
    applyInitialProviderSetup: async (caller, request) => {
      // Provider and model are replaced by text after the spread; the other fields of the request
      // go through unchanged.
      const chosen = { ...request, provider: textOf(request?.provider), model: textOf(request?.model) };
      const result = await firstRun.applyInitialProviderSetup(chosen);
      // Status and onboarding are announced separately, each when the result contains it. The test
      // is their presence, not result.ok.
      if (result.status) tellOthersOfTiers(caller, result.status);
      if (result.onboarding) windows.toOthers(caller, 'onOnboardingUpdated', result.onboarding);
      return result;
    },
  } satisfies RequestHandlers;
}
