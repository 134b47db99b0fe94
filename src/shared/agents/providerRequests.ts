import type { OnboardingState } from '../settings/records';
import type { ThinkingLevel } from './modelTiers';
import type { CodexAuthState, ProviderStatus } from './providerStatus';

export type ProviderChange = { ok: true; status: ProviderStatus } | { ok: false; error: string };

/** What it leaves out stays as it is; without a tier it changes the default one. */
export interface ProfileUpdateRequest {
  tier?: string;
  provider?: string;
  model?: string;
  thinkingLevel?: string;
  baseUrl?: string;
  setDefault?: boolean;
}

/** What it leaves out is taken from the tier. */
export interface ProviderCheckRequest {
  tier?: string;
  provider?: string;
  model?: string;
  baseUrl?: string;
}

export interface ProviderCheckResult {
  ok: boolean;
  provider: string;
  model: string;
  thinkingLevel?: ThinkingLevel;
  /** Once a request was attempted. */
  latencyMs?: number;
  reply?: string;
  error?: string;
  /** Stands for the error in a plain browser. */
  message?: string;
}

/** The key may be one that the user has typed and not saved. */
export interface ModelListRequest {
  baseUrl: string;
  apiKey?: string;
}

export interface ModelListResult {
  ok: boolean;
  models: string[];
  error?: string;
}

export interface ModelRefreshRequest extends Partial<ModelListRequest> {
  provider: string;
}

/** A failed refresh still brings a list to choose from. */
export interface ModelRefreshResult extends ModelListResult {
  provider: string;
  source: 'live' | 'catalog';
}

export interface CodexCatalogRefreshResult {
  ok: boolean;
  message: string;
  models: string[];
}

/** In a plain browser there is no state to tell. */
export type CodexLoginAnswer =
  { ok: true; codexAuth?: CodexAuthState; status?: ProviderStatus } | { ok: false; error: string };

export interface InitialProviderSetupRequest {
  provider: string;
  model: string;
  apiKey?: string;
  baseUrl?: string;
  /** False changes the medium tier alone. */
  applyAllTiers?: boolean;
}

export interface InitialProviderSetupResult {
  ok: boolean;
  validated: boolean;
  provider: string;
  model: string;
  latencyMs?: number;
  reply?: string;
  error?: string;
  status?: ProviderStatus;
  onboarding?: OnboardingState;
}

/** Whether the first-run setup opens at the start, and at which step. */
export interface StartupReadiness {
  shouldAutoOpen: boolean;
  initialStep: 'provider' | 'environment' | null;
  providerReady: boolean;
  providerCheckError?: string;
  activeProvider: string;
  activeModel: string;
  onboarding: OnboardingState;
}
