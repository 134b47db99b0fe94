import { isLoopbackBaseUrl, normalizeOpenAiCompatibleBaseUrl } from '../../../shared/agents/baseUrl';
import type {
  InitialProviderSetupResult,
  ModelRefreshRequest,
} from '../../../shared/agents/providerRequests';
import type { CredentialPresence, ProviderStatus } from '../../../shared/agents/providerStatus';
import { CODEX_PROVIDER, OPENAI_COMPATIBLE_PROVIDER } from '../../../shared/agents/providers';
import { CURATED_MODELS, type SetupProvider } from './tables';

/** What stands in the provider step. */
export interface ProviderForm {
  provider: SetupProvider;
  model: string;
  /** The user has typed or picked the model, or uses it. */
  isModelChosen: boolean;
  /** One for each provider, so that none goes to another. */
  keys: Partial<Record<SetupProvider, string>>;
  baseUrl: string;
  /** The user has left the address field, or chosen a preset. */
  isAddressSettled: boolean;
  /** The settled address that stood there when the key of the compatible endpoint was typed. */
  keyAddress?: string;
  lists: Partial<Record<SetupProvider, string[]>>;
  isRefreshing: boolean;
  note?: { tone: 'neutral' | 'ok' | 'err'; text: string };
  /** What a running test asks, whatever is chosen meanwhile. */
  testing?: { provider: string; model: string };
  result?: InitialProviderSetupResult;
}

type Status = ProviderStatus | null;

const MOST_SUGGESTIONS = 80;

export const hasPassed = ({ result }: ProviderForm) => result?.ok === true && result.validated;

export function suggestionsOf({ provider, lists }: ProviderForm): string[] {
  return [...new Set([...(lists[provider] ?? []), ...CURATED_MODELS[provider]])].slice(0, MOST_SUGGESTIONS);
}

export function savedCredential({ provider }: ProviderForm, status: Status): CredentialPresence | undefined {
  return status?.credentials.find((one) => one.provider === provider && one.present);
}

/** All addresses have one key, which may be meant for that of a tier alone. */
export function sendsSavedKeyElsewhere(form: ProviderForm, status: Status): boolean {
  const address = normalizeOpenAiCompatibleBaseUrl(form.baseUrl);
  const usesSaved = !requestOf(form).apiKey && savedCredential(form, status) !== undefined;
  return (
    form.provider === OPENAI_COMPATIBLE_PROVIDER &&
    usesSaved &&
    address !== undefined &&
    !isSavedAddress(address, status)
  );
}

/** The selected provider with its own key and address. */
export function requestOf({ provider, keys, baseUrl }: ProviderForm): ModelRefreshRequest {
  return {
    provider,
    apiKey: keys[provider]?.trim() || undefined,
    baseUrl: (provider === OPENAI_COMPATIBLE_PROVIDER && baseUrl.trim()) || undefined,
  };
}

export function canTest(form: ProviderForm, status: Status): boolean {
  if (form.testing || !form.model.trim()) return false;
  const { apiKey, baseUrl = '' } = requestOf(form);
  const hasKey = Boolean(apiKey || savedCredential(form, status));
  if (form.provider === CODEX_PROVIDER) return hasKey || status?.codexAuth.signedIn === true;
  if (form.provider !== OPENAI_COMPATIBLE_PROVIDER) return hasKey;
  return /^https?:\/\/./i.test(baseUrl) && (hasKey || isLoopbackBaseUrl(baseUrl));
}

/** The address, unless the user may still be typing it. */
export function settledAddress(form: ProviderForm, status: Status): string | undefined {
  const address = normalizeOpenAiCompatibleBaseUrl(form.baseUrl);
  return form.isAddressSettled || isSavedAddress(address, status) ? address : undefined;
}

/** What may be asked without a press: nothing that would take a key to a host for which it was not meant. */
export function unaskedRequest(form: ProviderForm, status: Status): ModelRefreshRequest | undefined {
  const request = requestOf(form);
  const isSaved = savedCredential(form, status) !== undefined;
  if (form.provider === CODEX_PROVIDER) return status?.codexAuth.signedIn ? request : undefined;
  if (form.provider !== OPENAI_COMPATIBLE_PROVIDER) return request.apiKey || isSaved ? request : undefined;

  const address = normalizeOpenAiCompatibleBaseUrl(form.baseUrl);
  if (!address || !/^https?:\/\/[^/\s]/i.test(form.baseUrl.trim())) return undefined;
  if (isLoopbackBaseUrl(address)) {
    const isForElsewhere = form.keyAddress !== undefined && !isLoopbackBaseUrl(form.keyAddress);
    return isForElsewhere ? { ...request, apiKey: undefined } : request;
  }
  if (!request.apiKey) return isSaved && isSavedAddress(address, status) ? request : undefined;
  return form.keyAddress === address ? request : undefined;
}

/** The refresh that follows a pause in typing. Two with the same signature would tell the same. */
export function automaticRefresh(form: ProviderForm, status: Status) {
  const request = unaskedRequest(form, status);
  if (!request) return undefined;
  const { provider, baseUrl, apiKey = '' } = request;
  const { shortestKey, delayMs } = PACE[form.provider];
  if (apiKey.length < shortestKey && !savedCredential(form, status) && !isLoopbackBaseUrl(baseUrl))
    return undefined;
  return { request, delayMs, signature: [provider, baseUrl, apiKey.slice(-6), apiKey.length].join('::') };
}

const PACE: Record<SetupProvider, { shortestKey: number; delayMs: number }> = {
  'openai-codex': { shortestKey: 0, delayMs: 0 },
  google: { shortestKey: 8, delayMs: 500 },
  openrouter: { shortestKey: 8, delayMs: 500 },
  'openai-compatible': { shortestKey: 4, delayMs: 450 },
};

function isSavedAddress(address: string | undefined, status: Status): boolean {
  return (status?.tiers ?? []).some(
    ({ profile }) =>
      profile.provider === OPENAI_COMPATIBLE_PROVIDER &&
      normalizeOpenAiCompatibleBaseUrl(profile.baseUrl) === address,
  );
}
