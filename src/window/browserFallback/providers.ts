/*
 * Answers the provider, Codex and coding agent calls of a page that has no desktop behind it. The
 * status is derived from the settings passed in, while the members give fixed answers and store
 * nothing. A refusal is a resolved value with ok false rather than a rejected promise, so a caller
 * has to look at the answer to learn of it.
 */
import { AGENT_RUNTIME_PACKAGE } from '../../shared/agents/agentRuntime';
import { readLlmConfig } from '../../shared/agents/modelTiers';
import { describeTiers, type ProviderStatus, signedOutOfCodex } from '../../shared/agents/providerStatus';
import { ALL_PROVIDER_METADATA, CODEX_PROVIDER } from '../../shared/agents/providers';
import type { CodingArea } from '../../shared/contract/codingArea';
import { settingAt } from '../../shared/settings/keyPaths';
import { DEFAULT_ONBOARDING_STATE } from '../../shared/settings/onboarding';
import type { Settings } from '../../shared/settings/records';

const PREVIEW = 'Browser preview mode';
const NEEDS_DESKTOP = 'Requires the desktop application.';

/**
 * Made once when the module loads and handed out by both the provider status and
 * getCodexAuthStatus, so the two agree. It is one shared object: a change made to it by one
 * receiver would show in the other answer.
 */
const signedOut = signedOutOfCodex(PREVIEW);

/** The tiers as the settings name them; a plain browser has no key, so none is ready. */
export function buildFallbackProviderStatus(settings: Settings): ProviderStatus {
  // The tier comes from agent.default_tier and the models from the settings themselves, so the
  // names follow what the user has set even though no tier can run.
  const config = readLlmConfig(settingAt(settings, 'agent', 'default_tier'), settings.models);
  return {
    ...describeTiers(config, () => ({ credentialPresent: false, ready: false })),
    credentials: ALL_PROVIDER_METADATA.map((provider) => ({ ...provider, present: false, source: 'none' })),
    codexAuth: signedOut,
    keyStorage: { path: 'browser://localStorage/provider-keys.env', error: null },
    runtime: { package: AGENT_RUNTIME_PACKAGE, version: '1.4.0' },
  };
}

/**
 * Partial lets members of CodingArea be absent here, so the compiler does not report one that was
 * added to the contract and forgotten in this object.
 */
export const providerMembers: Partial<CodingArea> = {
  saveProviderKey: async () => ({ ok: false, error: 'Credential storage requires the desktop application.' }),
  configureProvider: async () => ({
    ok: false,
    error: 'Provider configuration requires the desktop application.',
  }),
  checkProvider: async () => ({
    ok: false,
    provider: 'openrouter',
    model: '',
    latencyMs: 0,
    message: PREVIEW,
  }),
  listProviderModels: async () => [],
  listOpenAiCompatibleModels: async () => ({ ok: false, models: [], error: PREVIEW }),
  // The answer names the provider that was asked for. Because of the ||, an empty name counts as
  // none: a request with provider '' and a call without a request both get 'openrouter'.
  refreshProviderModels: async (request) => ({
    ok: false,
    provider: request?.provider || 'openrouter',
    models: [],
    source: 'catalog',
    error: PREVIEW,
  }),
  refreshCodexModels: async () => ({ ok: false, message: NEEDS_DESKTOP, models: [] }),
  getCodexAuthStatus: async () => signedOut,
  startCodexLogin: async () => ({ ok: false, error: NEEDS_DESKTOP }),
  submitCodexLoginCode: async () => ({ ok: false, error: NEEDS_DESKTOP }),
  // Cancelling and logging out succeed, since startCodexLogin refuses and there is no login here
  // to end.
  cancelCodexLogin: async () => ({ ok: true }),
  logoutCodex: async () => ({ ok: true }),
  checkStartupOnboarding: async () => ({
    shouldAutoOpen: false,
    initialStep: null,
    providerReady: false,
    activeProvider: 'openrouter',
    activeModel: '',
    onboarding: DEFAULT_ONBOARDING_STATE,
  }),
  applyInitialProviderSetup: async () => ({
    ok: false,
    validated: false,
    provider: CODEX_PROVIDER,
    model: '',
    error: 'Provider setup requires the desktop application.',
  }),
  detectCodingAgents: async () => ({
    platform: 'browser',
    nodeInstalled: false,
    npmInstalled: false,
    agents: [],
    checkedAt: Date.now(),
  }),
  // A request that is a bare string, or an object whose agent is empty, is answered in the name of
  // 'pi'. No command runs, so exitCode 1 stands for the refusal.
  installCodingAgent: async (request) => ({
    ok: false,
    agent: (typeof request === 'object' && request.agent) || 'pi',
    command: '',
    output: '',
    exitCode: 1,
    error: 'Agent installation requires the desktop application.',
  }),
  diagnoseAgentInstall: async () => ({ ok: false, error: 'Diagnosis requires the desktop application.' }),
  // The listener is dropped because no installation reports progress here. The returned function
  // does nothing, but callers can still call it to unsubscribe.
  onAgentInstallProgress: () => () => {},
};
