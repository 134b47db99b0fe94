import { type ChildProcess, spawn } from 'node:child_process';
import { chownSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { expect, vi } from 'vitest';
import { pickFreeTcpPort } from '../../src/core/app/backend/loopbackPorts';
import { signalProcess } from '../../src/node/process/processes';

export const repoRoot = fileURLToPath(new URL('../..', import.meta.url));
export const PATIENCE = { timeout: 60_000, interval: 50 };

/** The built application as users run it, with a user-data folder and a home of its own. Its windows open unseen. */
export class Application {
  readonly home = mkdtempSync(join(tmpdir(), 'pelm-test-'));
  readonly userData = join(this.home, 'data');
  /** What the core has written about faults. */
  complaints = '';
  #port = 0;
  #inspector: Browser | undefined;

  /** Without a `user` it runs with the rights of the tests. */
  constructor(
    private readonly environment: Record<string, string> = {},
    private readonly user?: { uid: number; gid: number },
  ) {
    if (user) chownSync(this.home, user.uid, user.gid);
  }

  /** Starts the first instance, or a later one that hands its launch over. */
  async launch(...args: string[]): Promise<ChildProcess> {
    this.#port ||= (await pickFreeTcpPort()) ?? 0;
    const program = join(repoRoot, 'dist/core/main.js');
    const core = spawn(process.execPath, [program, `--remote-debugging-port=${this.#port}`, ...args], {
      env: {
        ...process.env,
        HOME: this.home,
        TMPDIR: this.home,
        KEST_TEST_USER_DATA: this.userData,
        DISPLAY: '',
        WAYLAND_DISPLAY: '',
        ...this.environment,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
      ...this.user,
    });
    core.stdout.resume();
    core.stderr.on('data', (part) => {
      this.complaints += part;
    });
    return core;
  }

  /** The page in a persona's window, once it shows something. */
  async page(persona: string): Promise<Page> {
    const found = await this.openingPage(persona);
    await found.waitForSelector('[data-testid="topbar-persona-menu-btn"]');
    return found;
  }

  /** The same page as soon as its window is there. */
  async openingPage(persona: string): Promise<Page> {
    const found = await vi.waitUntil(async () => {
      if (!this.#inspector?.isConnected()) this.#inspector = undefined;
      this.#inspector ??= await chromium
        .connectOverCDP(`http://127.0.0.1:${this.#port}`)
        .catch(() => undefined);
      const pages = this.#inspector?.contexts().flatMap((context) => context.pages()) ?? [];
      return pages.find((page) => page.url().includes(`persona=${persona}`));
    }, PATIENCE);
    found.setDefaultTimeout(PATIENCE.timeout);
    return found;
  }

  /** Everything that runs for this application: the core, the browser, the backend. */
  processes(): number[] {
    return readdirSync('/proc')
      .map(Number)
      .filter(
        (pid) =>
          pid > 0 && `${readProcess(pid, 'environ')}${readProcess(pid, 'cmdline')}`.includes(this.home),
      );
  }

  /** With what each of them was started. */
  commands(): string[] {
    return this.processes().map((pid) => readProcess(pid, 'cmdline').replaceAll('\0', ' '));
  }

  /** The browser's chief process; the others are its children. */
  browserProcess(): number | undefined {
    return this.processes().find((pid) => {
      const command = readProcess(pid, 'cmdline');
      return command.includes('--remote-debugging-pipe') && !command.includes('--type=');
    });
  }

  /** As the system does when memory runs out, or as another program asks it to go. */
  async killBrowser(signal: NodeJS.Signals = 'SIGKILL'): Promise<void> {
    const noticed = new Promise((resolve) => this.#inspector?.once('disconnected', resolve));
    process.kill(this.browserProcess() ?? Number.NaN, signal);
    await noticed;
  }

  async ended(): Promise<void> {
    await vi.waitFor(() => expect(this.processes()).toEqual([]), PATIENCE);
    this.#inspector = undefined;
  }

  async dispose(): Promise<void> {
    for (const pid of this.processes()) signalProcess(pid, 'SIGKILL');
    await this.ended();
    rmSync(this.home, { recursive: true, force: true, maxRetries: 10 });
  }
}

/** Empty for a process that has gone. */
export function readProcess(pid: number, file: 'environ' | 'cmdline'): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    return '';
  }
}
