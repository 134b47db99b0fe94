/*
 * Starts the built backend as a child process on a free port, launches a browser, and hands out
 * pages to the tests. The service keeps its data in a new temporary folder, and `addFolder` writes
 * beside that data, so `end` clears both with one removal. A test file calls `start` once before
 * its tests and `end` after them.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { type Browser, chromium, type Locator, type Page } from 'playwright-core';
import { expect } from 'vitest';
import { addressOf, freePort } from '../../src/backend/commandLine/backendProgram.fixture';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { repoRoot } from '../shell/application';

/** The built service with a data folder of its own, and a browser that looks at its page. */
export class HubService {
  /**
   * Private because the parts need awaiting, which a constructor cannot do; `start` gathers them
   * first.
   */
  private constructor(
    readonly folder: string,
    readonly address: string,
    private readonly service: ChildProcess,
    private readonly browser: Browser,
  ) {}

  static async start(environment: Record<string, string> = {}): Promise<HubService> {
    const folder = mkdtempSync(join(tmpdir(), 'hub-'));
    const program = join(repoRoot, 'dist/backend/setup_project.js');
    // `environment` is spread last, so a caller can replace any of the variables set before it.
    const service = spawn(process.execPath, [program, '--serve', '--port', String(await freePort())], {
      env: { ...process.env, KEST_REPO_ROOT: repoRoot, KEST_DATA_DIR: join(folder, 'data'), ...environment },
    });
    const browser = await chromium.launch({ executablePath: findBrowser() });
    return new HubService(folder, await addressOf(service), service, browser);
  }

  newPage(): Promise<Page> {
    return this.browser.newPage({ viewport: { width: 1256, height: 875 } });
  }

  /** Writes a folder that a user may have. */
  addFolder(name: string, files: Record<string, string>): string {
    const path = join(this.folder, name);
    for (const [file, text] of Object.entries(files)) {
      // A file name may hold folders: `blog/index.js` needs `blog` first. Folders that exist are
      // accepted, so a later call can add to an earlier one.
      mkdirSync(dirname(join(path, file)), { recursive: true });
      writeFileSync(join(path, file), text);
    }
    return path;
  }

  async end(): Promise<void> {
    await this.browser.close();
    // Listening begins before the kill so that the exit cannot be missed. The folder goes after
    // the exit, when the service can no longer write into it.
    const ended = once(this.service, 'exit');
    this.service.kill();
    await ended;
    rmSync(this.folder, { recursive: true, force: true });
  }
}

/**
 * The heading must match exactly, so a card whose name merely contains `name` is not taken.
 */
export function projectCard(page: Page, name: string): Locator {
  return page.locator('.project-card', { has: page.getByRole('heading', { name, exact: true }) });
}

/** What a page shows comes later on a busy machine. */
export const eventually = <T>(read: () => T) => expect.poll(read);
