import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { endWindowsTree } from '../../../node/process/processes';
import { spawnChild } from '../../../node/process/spawnChild';
import { isListenerOfThisUser } from '../../../node/socketUsers';
import {
  admitsWindows,
  checkBackendMatchesWorkspace,
  postBackendShutdownRequest,
  type WindowCredentials,
} from './backendProbe';
import { isTcpPortFree, pickFreeTcpPort } from './loopbackPorts';

export const DEFAULT_BACKEND_PORT = 8772;
const SPARE_PORTS = [8776, 8777, 8778, 8779, 8780];
const MAX_CHILDREN = 3;
const PROBES = 12;
const PROBE_PAUSE_MS = 200;

const START_GRACE_MS = 1500;
const SHUTDOWN_ANSWER_MS = 8000;
const HOST_SHUTDOWN_ANSWER_MS = 6000;
const EXIT_GRACE_MS = 4000;
const TASKKILL_LIMIT_MS = 1500;

export interface BackendOptions {
  /** The backend program's file. */
  program: string;
  repoRoot: string;
  workingFolder: string;
  /** The port to try first. */
  port: number;
  /** The backend is this run's alone: none that runs is used, and none can be found at the usual port. */
  isolated: boolean;
  windows: WindowCredentials;
  /** Further variables for the child. */
  environment: NodeJS.ProcessEnv;
}

interface OwnBackend {
  process: ChildProcess;
  exited: Promise<unknown>;
  shutdownToken: string;
}

/** The backend that the windows use: this run's own child or one that already runs for the same root. */
export class BackendProcess {
  #activeBackendPort: number;
  #own: OwnBackend | undefined;
  #adopted = false;
  #starting: Promise<string> | undefined;
  #shutdown: Promise<void> | undefined;

  constructor(private readonly options: BackendOptions) {
    this.#activeBackendPort = options.port;
  }

  get activeBackendPort(): number {
    return this.#activeBackendPort;
  }

  /** What requests of the windows carry; empty while a stranger could be listening at the port. */
  get setupBackendClientToken(): string {
    return this.#own || this.#adopted ? this.options.windows.token : '';
  }

  getBackendUrl(): string {
    return `http://127.0.0.1:${this.#activeBackendPort}`;
  }

  /** Answers the address in every case, whether a backend could be had or not. */
  ensureSetupBackendRunning(): Promise<string> {
    this.#starting ??= this.#startOrReuseSetupBackend()
      .catch((error: unknown) => console.error('[StudioBackend]', error))
      .then(() => {
        this.#starting = undefined;
        return this.getBackendUrl();
      });
    return this.#starting;
  }

  /** Ends the own child; a backend that others use only ends what it runs for this workbench. */
  shutdownSetupBackendGracefully(): Promise<void> {
    this.#shutdown ??= this.#shutDown();
    return this.#shutdown;
  }

  async #startOrReuseSetupBackend(): Promise<void> {
    if (this.#own || this.#shutdown) return;
    const { isolated, program } = this.options;
    this.#adopted = !isolated && (await this.#answers(this.#activeBackendPort));
    if (this.#adopted || !existsSync(program)) return;

    let children = 0;
    for await (const port of this.#candidatePorts()) {
      if (this.#shutdown) return;
      this.#activeBackendPort = port;
      const child = this.#spawn();
      if (await this.#settles(child)) return;
      children += 1;
      if (children === MAX_CHILDREN) return;
    }
  }

  /** Free ports, one after another; ends early at a port where a backend was adopted. */
  async *#candidatePorts(): AsyncGenerator<number> {
    const { isolated } = this.options;
    for (const port of isolated ? SPARE_PORTS : [this.#activeBackendPort, ...SPARE_PORTS]) {
      if (!isolated && (await this.#answers(port))) {
        this.#activeBackendPort = port;
        this.#adopted = true;
        return;
      }
      if (await isTcpPortFree(port)) yield port;
    }
    for (;;) yield (await pickFreeTcpPort()) ?? this.#activeBackendPort;
  }

  async #answers(port: number): Promise<boolean> {
    const { repoRoot, windows } = this.options;
    // Another user's program could say the same, and would learn the token.
    if (!isListenerOfThisUser(port)) return false;
    return (await checkBackendMatchesWorkspace(port, repoRoot)) && admitsWindows(port, windows);
  }

  #spawn(): OwnBackend {
    const { program, repoRoot, workingFolder, environment, windows } = this.options;
    const shutdownToken = randomUUID();
    const child = spawnChild(
      process.execPath,
      [program, '--serve', '--parent-watchdog', '--port', String(this.#activeBackendPort)],
      {
        cwd: workingFolder,
        env: {
          ...process.env,
          ...environment,
          KEST_REPO_ROOT: repoRoot,
          KEST_SHUTDOWN_TOKEN: shutdownToken,
          KEST_BACKEND_CLIENT_TOKEN: windows.token,
        },
        // The backend ends when this pipe closes, so it does not outlive the core.
        stdio: ['pipe', 'ignore', 'ignore'],
        // Windows ends any other child together with the core; this one first ends what it runs for projects.
        detached: process.platform === 'win32',
        windowsHide: true,
      },
    );
    child.stdin?.on('error', () => {});
    const exited = once(child, 'exit').catch((error: unknown) => console.error('[StudioBackend]', error));
    const own: OwnBackend = { process: child, exited, shutdownToken };
    this.#own = own;
    exited.then(() => {
      if (this.#own === own) this.#own = undefined;
    });
    return own;
  }

  /** False when the child has ended, most likely because another program took its port first. */
  async #settles(own: OwnBackend): Promise<boolean> {
    for (let probe = 0; probe < PROBES && this.#own === own && !this.#shutdown; probe += 1) {
      await Promise.race([wait(PROBE_PAUSE_MS), own.exited]);
      if (await this.#answers(this.#activeBackendPort)) break;
    }
    return this.#own === own;
  }

  async #shutDown(): Promise<void> {
    if (this.#starting) await Promise.race([this.#starting, wait(START_GRACE_MS)]);
    const own = this.#own;
    if (own) {
      const headers = { 'X-Kest-Shutdown-Token': own.shutdownToken };
      await postBackendShutdownRequest(this.#activeBackendPort, '/api/shutdown', headers, SHUTDOWN_ANSWER_MS);
      own.process.stdin?.end();
      await Promise.race([own.exited, wait(EXIT_GRACE_MS)]);
      if (this.#own === own) await forceKillBackendProcess(own.process);
    } else if (this.#adopted) {
      await postBackendShutdownRequest(
        this.#activeBackendPort,
        '/api/host/shutdown',
        {},
        HOST_SHUTDOWN_ANSWER_MS,
      );
    }
  }
}

async function forceKillBackendProcess(child: ChildProcess): Promise<void> {
  child.stdin?.destroy();
  if (process.platform === 'win32' && child.pid) {
    await Promise.race([endWindowsTree(child.pid), wait(TASKKILL_LIMIT_MS)]);
  }
  child.kill('SIGKILL');
}
