import type { MessagePlace } from '../language/messages';
import { type LlmConfig, MODEL_TIERS, type ModelProfile, type ModelTier } from './modelTiers';
import { TIER_PURPOSE } from './tierPurpose';

/** What windows know of the application's models. A ready tier can be tried; whether it works only a check tells. */
export interface ProviderStatus {
  /** Whether the default tier is. */
  ready: boolean;
  defaultTier: ModelTier;
  activeProfile: ModelProfile;
  tiers: TierStatus[];
  credentials: CredentialPresence[];
  codexAuth: CodexAuthState;
  keyStorage: { path: string; error: string | null };
  runtime: { package: string; version: string };
}

export interface TierStatus {
  tier: ModelTier;
  purpose: string;
  isDefault: boolean;
  profile: ModelProfile;
  credentialPresent: boolean;
  ready: boolean;
}

export type CredentialSource = 'env-file' | 'environment' | 'oauth' | 'none';

export interface CredentialPresence {
  provider: string;
  name: string;
  /** Where it is kept: the key's variable, or the file of the sign-in. */
  reference: string;
  source: CredentialSource;
  present: boolean;
}

export type CodexLoginMethod = 'browser' | 'device_code';

/** The sign-in to a Codex subscription. */
export interface CodexAuthState {
  provider: 'openai-codex';
  signedIn: boolean;
  state: 'idle' | 'starting' | 'waiting' | 'succeeded' | 'failed' | 'cancelled';
  /** Of the running sign-in, or the last one. */
  loginId: string | null;
  /** The page at which the user signs in. */
  url: string | null;
  /** What the user types there in a sign-in by device code. */
  userCode: string | null;
  /** Set while a pasted code or address is taken. */
  promptId: string | null;
  message: string;
  _kestMessages?: MessagePlace[];
}

/** Nobody is signed in, and no sign-in runs. */
export const signedOutOfCodex = (message: string): CodexAuthState => ({
  ...{ provider: 'openai-codex', signedIn: false, state: 'idle', message },
  ...{ loginId: null, url: null, userCode: null, promptId: null },
});

type Readiness = Pick<TierStatus, 'credentialPresent' | 'ready'>;

/** The part of the status that tells of the tiers. */
export function describeTiers(
  { defaultTier, modelProfiles }: LlmConfig,
  judge: (profile: ModelProfile) => Readiness,
): Pick<ProviderStatus, 'ready' | 'defaultTier' | 'activeProfile' | 'tiers'> {
  const tiers = MODEL_TIERS.map((tier) => ({
    tier,
    purpose: TIER_PURPOSE[tier],
    isDefault: tier === defaultTier,
    profile: modelProfiles[tier],
    ...judge(modelProfiles[tier]),
  }));
  const ready = tiers.some((tier) => tier.isDefault && tier.ready);
  return { ready, defaultTier, activeProfile: modelProfiles[defaultTier], tiers };
}
