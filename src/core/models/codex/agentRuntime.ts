import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { CredentialStore, Models, ModelsRefreshResult } from '@earendil-works/pi-ai';
import { AGENT_RUNTIME_PACKAGE } from '../../../shared/agents/agentRuntime';
import { CODEX_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import { loadCodexProvider } from '../calls/llmLibrary';
import { unlessAborted, withSignal } from '../calls/signals';

/** What the gateway uses of the agent runtime. */
export type ModelRuntime = Pick<
  Models,
  'login' | 'logout' | 'refresh' | 'getModel' | 'getModels' | 'complete'
>;

/** The package's own entry does not load on Node.js 20; these of its files do. */
interface Components {
  'model-runtime': Pick<typeof import('@earendil-works/pi-coding-agent'), 'ModelRuntime'>;
  'auth-storage': { AuthStorage: { create(authPath: string): CredentialStore } };
}

/** The runtime of the `pi` agent, through which a Codex subscription is reached, and the folder that both share. */
export class AgentRuntime {
  readonly folder: string;
  readonly authPath: string;
  readonly modelsPath: string;
  #shared: Promise<ModelRuntime> | undefined;

  constructor(
    userDataDir: string,
    private readonly appRoot: string,
  ) {
    this.folder = join(userDataDir, 'pi-agent');
    this.authPath = join(this.folder, 'auth.json');
    this.modelsPath = join(this.folder, 'models.json');
  }

  async createFolder(): Promise<void> {
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
  }

  /** Read each time, since `pi` signs in and out too. An expired token counts: the runtime renews it. */
  hasCodexOAuthCredential(): boolean {
    try {
      const { type, access, refresh, expires } = JSON.parse(readFileSync(this.authPath, 'utf8'))[
        CODEX_PROVIDER
      ];
      const hasTokens = [access, refresh].every((token) => typeof token === 'string' && token.trim() !== '');
      return type === 'oauth' && hasTokens && Number.isFinite(expires);
    } catch {
      return false;
    }
  }

  /** Loading it takes most of a second: not for the start. */
  getPiModelRuntime(): Promise<ModelRuntime> {
    if (this.#shared) return this.#shared;
    const creation = this.#create();
    this.#shared = creation;
    creation.catch(() => {
      if (this.#shared === creation) this.discard();
    });
    return creation;
  }

  /** The next use reads the runtime's files anew; whoever holds the old one goes on with it. */
  discard(): void {
    this.#shared = undefined;
  }

  async #create(): Promise<ModelRuntime> {
    await this.createFolder();
    try {
      const component = await this.#load('model-runtime');
      const files = {
        authPath: this.authPath,
        modelsPath: this.modelsPath,
        modelsStorePath: join(this.folder, 'models-store.json'),
      };
      return await withSignal({}, (signal) =>
        component.ModelRuntime.create({ ...files, allowModelNetwork: false, signal }),
      );
    } catch (error) {
      if (!/model-runtime|globSync/.test(errorText(error))) throw error;
      return this.#createReduced();
    }
  }

  /** It knows the subscription and its credential, and nothing else. */
  async #createReduced(): Promise<ModelRuntime> {
    const [{ createModels }, codex, { AuthStorage }] = await Promise.all([
      import('@earendil-works/pi-ai'),
      loadCodexProvider(),
      this.#load('auth-storage'),
    ]);
    const registry = createModels({ credentials: AuthStorage.create(this.authPath) });
    registry.setProvider(codex);
    return registry;
  }

  #load<K extends keyof Components>(name: K): Promise<Components[K]> {
    return import(pathToFileURL(runtimeFile(this.appRoot, 'core', `${name}.js`)).href);
  }
}

/** Only among the application's own packages: the working folder may be anybody's project. */
export function runtimeFile(appRoot: string, ...path: string[]): string {
  return join(appRoot, 'node_modules', AGENT_RUNTIME_PACKAGE, 'dist', ...path);
}

/** Asks the network for the subscription's models. Fails when the time is over. */
export function refreshCodexCatalog(
  runtime: ModelRuntime,
  { force, timeoutMs }: { force?: boolean; timeoutMs: number },
): Promise<ModelsRefreshResult> {
  return withSignal({ timeoutMs }, async (signal) => {
    const refreshed = runtime.refresh({ providers: [CODEX_PROVIDER], allowNetwork: true, force, signal });
    const result = await unlessAborted(refreshed, signal);
    signal.throwIfAborted();
    return result;
  });
}
