/*
 * Wires together the parts that pick a model, find its credential and call it, and passes each
 * public request on to the part that answers it. The constructor builds one set of tiers, keys and
 * runtime and hands the same instances to all the parts that need them, so a saved key or changed
 * profile is seen everywhere. `init` loads the key file and is to be awaited before keys are
 * relied on. Changes to keys and profiles share one path that drops old check results and answers
 * with a fresh status, while terminals get the active profile as arguments and environment
 * variables.
 */
import { join } from 'node:path';
import { AGENT_RUNTIME_PACKAGE } from '../../shared/agents/agentRuntime';
import { normalizeOpenAiCompatibleBaseUrl } from '../../shared/agents/baseUrl';
import type { ModelProfile } from '../../shared/agents/modelTiers';
import type {
  ProfileUpdateRequest,
  ProviderChange,
  ProviderCheckRequest,
  ProviderCheckResult,
} from '../../shared/agents/providerRequests';
import { describeTiers, type ProviderStatus } from '../../shared/agents/providerStatus';
import { PROVIDER_SOURCES } from '../../shared/agents/providers';
import type { Environment } from '../../shared/environment';
import { errorText } from '../../shared/errorText';
import type { AgentType } from '../../shared/terminals/records';
import type { SessionStore } from '../settings/sessionStore';
import {
  type AutopilotModelRequest,
  type AutopilotModelValidation,
  validateAutopilotModel,
} from './autopilotModel';
import { LlmLibrary } from './calls/llmLibrary';
import { ModelCalls } from './calls/modelCalls';
import { ModelRoutes } from './calls/modelRoutes';
import { Patience } from './calls/patience';
import type {
  CompleteTextRequest,
  CompleteTextResult,
  ToolLoopRequest,
  ToolLoopResult,
} from './calls/records';
import { ModelCatalog } from './catalog/modelCatalog';
import { ModelRefresh } from './catalog/modelRefresh';
import { RuntimeModelsFile } from './catalog/runtimeModelsFile';
import { AgentRuntime } from './codex/agentRuntime';
import { CodexSignIn } from './codex/codexSignIn';
import { FirstRun } from './firstRun';
import { Credentials } from './keys/credentials';
import { ProviderEnv } from './keys/providerEnv';
import { LiveChecks } from './liveChecks';
import { updateProfile } from './profileUpdate';
import { Tiers } from './tiers';

/**
 * What the surrounding application supplies. The two functions reach out of this class: one is
 * handed to the sign-in, the other is called when a sign-in ends.
 */
export interface ProviderManagerParts {
  store: SessionStore;
  userDataDir: string;
  /** The folder that holds the application's own packages. */
  appRoot: string;
  /** Its keys serve where the key file has none. */
  ambientEnv: Environment;
  /** Shows a sign-in page in the user's browser. */
  openPage(url: string): void;
  /** The status has changed although no window asked for anything. */
  onChanged(status: ProviderStatus): void;
}

/**
 * The one gateway to language models: it alone decides which provider, model, endpoint and credential a tier uses.
 * Its libraries are loaded when a model is first asked for.
 */
export class ProviderManager {
  readonly signIn: CodexSignIn;
  readonly liveLists: ModelRefresh;
  readonly firstRun: FirstRun;
  readonly #store: SessionStore;
  /**
   * Field initializers run before the constructor body, so the library already exists when the
   * constructor passes it to the routes and the catalog.
   */
  readonly #library = new LlmLibrary();
  readonly #tiers: Tiers;
  readonly #keys: ProviderEnv;
  readonly #runtime: AgentRuntime;
  readonly #credentials: Credentials;
  readonly #routes: ModelRoutes;
  readonly #calls: ModelCalls;
  readonly #checks: LiveChecks;
  readonly #catalog: ModelCatalog;
  readonly #modelsFile: RuntimeModelsFile;

  constructor({ store, userDataDir, appRoot, ambientEnv, openPage, onChanged }: ProviderManagerParts) {
    const tiers = new Tiers(store);
    const keys = new ProviderEnv(join(userDataDir, 'provider-keys.env'), ambientEnv);
    const runtime = new AgentRuntime(userDataDir, appRoot);
    // One instance serves both the calls and the checks, so whatever it keeps is common to the
    // two.
    const patience = new Patience();
    this.#store = store;
    this.#tiers = tiers;
    this.#keys = keys;
    this.#runtime = runtime;
    // The order from here on follows the dependencies: credentials need keys and runtime, routes
    // need credentials, and calls and checks need routes. Moving a line up would hand an undefined
    // field to the next part.
    this.#credentials = new Credentials(keys, runtime);
    this.#routes = new ModelRoutes(this.#credentials, this.#library, runtime);
    this.#calls = new ModelCalls(tiers, this.#routes, patience);
    this.#checks = new LiveChecks(tiers, this.#routes, this.#credentials, patience);
    this.#catalog = new ModelCatalog(this.#library, runtime);
    this.#modelsFile = new RuntimeModelsFile(runtime, keys);
    this.liveLists = new ModelRefresh({ catalog: this.#catalog, keys, tiers, runtime });
    this.firstRun = new FirstRun({
      store,
      tiers,
      keys,
      routes: this.#routes,
      checks: this.#checks,
      modelsFile: this.#modelsFile,
      // Wrapped in a function because `getStatus` reads `signIn`, which is assigned further down.
      // It may be called once this constructor is through, not while `FirstRun` is being
      // constructed.
      getStatus: () => this.getStatus(),
    });
    this.signIn = new CodexSignIn({
      runtime,
      openPage,
      // The model lists are dropped before the status goes out, so a window that reacts to the
      // news by listing models does not get those from before the sign-in.
      onEnded: () => {
        this.#catalog.drop();
        onChanged(this.getStatus());
      },
      // Check results go as well as the model lists, because they were obtained with an account
      // that is no longer signed in. Unlike the end of a sign-in, this does not announce a status.
      onSignedOut: () => {
        this.#catalog.drop();
        this.#checks.forgetAll();
      },
    });
  }

  /** Never fails: a key file that cannot be read shows in the status. */
  async init(): Promise<void> {
    await this.#keys.load();
    // A folder that cannot be created does not stop the start: the error is swallowed here, and
    // the other providers remain usable.
    await this.#runtime.createFolder().catch(() => {});
  }

  // Asking models

  completeText(request: CompleteTextRequest): Promise<CompleteTextResult> {
    return this.#calls.completeText(request);
  }

  runToolLoop(request: ToolLoopRequest): Promise<ToolLoopResult> {
    return this.#calls.runToolLoop(request);
  }

  checkProvider(request?: ProviderCheckRequest): Promise<ProviderCheckResult> {
    return this.#checks.checkProvider(request);
  }

  /**
   * With no request at all, an empty one is passed on, so the validation can read its fields
   * without a check.
   */
  validateAutopilotModel(request: AutopilotModelRequest = {}): Promise<AutopilotModelValidation> {
    return validateAutopilotModel(
      { store: this.#store, routes: this.#routes, checks: this.#checks },
      request,
    );
  }

  // Tiers and keys

  getActiveProfile(tier?: string): ModelProfile {
    return this.#tiers.getActiveProfile(tier);
  }

  /** Asks no network. */
  getStatus(): ProviderStatus {
    // The callback judges one profile at a time. A profile is ready when its model is more than
    // blanks and the routes name no obstacle for its endpoint; a model of two spaces is therefore
    // not ready, whatever credentials exist.
    const tiers = describeTiers(this.#tiers.read(), ({ provider, model, baseUrl }) => {
      const endpoint = { provider, baseUrl: normalizeOpenAiCompatibleBaseUrl(baseUrl) };
      return {
        credentialPresent: this.#credentials.areThereFor(endpoint),
        ready: model.trim() !== '' && !this.#routes.obstacleTo(endpoint),
      };
    });
    return {
      ...tiers,
      credentials: this.#credentials.discover(),
      codexAuth: this.signIn.getCodexAuthStatus(),
      keyStorage: { path: this.#keys.path, error: this.#keys.error },
      runtime: { package: AGENT_RUNTIME_PACKAGE, version: this.#library.version },
    };
  }

  listModels(provider?: string, query?: string): Promise<string[]> {
    // An empty provider counts as none, just like a missing one: both fall back to the provider of
    // the default tier.
    return this.#catalog.listModels(provider || this.getActiveProfile().provider, query);
  }

  /**
   * Resolves with `ok: false` when the key cannot be saved, so callers look at the answer instead
   * of catching.
   */
  saveApiKey(provider: string, apiKey: string): Promise<ProviderChange> {
    return this.#change(() => this.#keys.save(provider, apiKey));
  }

  configureProfile(request: ProfileUpdateRequest): Promise<ProviderChange> {
    return this.#change(async () => {
      const profile = await updateProfile(request, this.#tiers, this.#catalog);
      // A profile with an address of its own has to be known to the runtime's models file too.
      // `targetOf` first trims the model and normalizes the address, so the file gets the same
      // form that `getExecutionEnvironment` passes.
      if (profile.baseUrl) this.#modelsFile.sync(this.#tiers.targetOf(profile));
    });
  }

  /**
   * Runs a change and turns its outcome into a value. A throw from the change, or from reading the
   * status afterwards, becomes `ok: false` with the error's text, so the promise does not reject
   * for either.
   */
  async #change(make: () => Promise<unknown>): Promise<ProviderChange> {
    try {
      await make();
      // Earlier checks were made with the old key or profile and prove nothing about the new one.
      // After a failed change this line is not reached, and the results stay.
      this.#checks.forgetAll();
      return { ok: true, status: this.getStatus() };
    } catch (error) {
      return { ok: false, error: errorText(error) };
    }
  }

  // Terminals

  getPiDefaultCliArgs(): string[] {
    // No tier is named, so a terminal starts with the default tier's model.
    const { provider, model, thinkingLevel } = this.getActiveProfile();
    // The level "off" is expressed by leaving the flag out: that gives four arguments, any other
    // level six.
    const thinking = thinkingLevel === 'off' ? [] : ['--thinking', thinkingLevel];
    return ['--provider', provider, '--model', model, ...thinking];
  }

  /** Only `pi` works with the application's models; no other agent learns a key or a model. */
  getExecutionEnvironment(agentType: AgentType): Record<string, string> {
    if (agentType !== 'pi') return {};
    const profile = this.getActiveProfile();
    this.#modelsFile.ensure(this.#tiers.targetOf(profile));
    // The variable under which this provider's key is expected. It is undefined for a provider
    // that the table does not list, and then no key is passed on.
    const variable = PROVIDER_SOURCES.find(({ provider }) => provider === profile.provider)?.reference;
    const key = this.#keys.getKeyValue(profile.provider);
    // Spreading an empty or undefined value adds nothing, so without a variable name or a key the
    // result has just the four fixed entries. Only the active provider's key is included, not
    // those of the others.
    return {
      ...(variable && key && { [variable]: key }),
      IPC_LLM_PROVIDER: profile.provider,
      IPC_LLM_MODEL: profile.model,
      IPC_LLM_THINKING: profile.thinkingLevel,
      PI_CODING_AGENT_DIR: this.#runtime.folder,
    };
  }
}
