import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect } from 'vitest';
import { createDesktop } from '../../src/core/desktop/desktop';
import type { AppWindow, Desktop, WindowOptions } from '../../src/core/desktop/types';
import { openTestDisplay, type TestDisplay } from './testDisplay';

/** A desktop on a screen of its own, whose pages do what a test tells them. */
export async function startDesktop(): Promise<TestDesktop> {
  const display = await openTestDisplay();
  const test = new TestDesktop(display);
  await test.desktop.start({ profileDir: join(test.folder, 'profile'), className: 'Test' });
  return test;
}

export class TestDesktop {
  readonly folder = mkdtempSync(join(tmpdir(), 'desktop-'));
  readonly desktop: Desktop = createDesktop();

  constructor(readonly display: TestDisplay) {}

  /** Opens a page with this content and waits until it has loaded. */
  async open(content = '', options: Partial<WindowOptions> = {}): Promise<TestPage> {
    const file = join(this.folder, `${crypto.randomUUID()}.html`);
    writeFileSync(file, `<!doctype html><title>Page</title>${content}`);
    const window = await this.desktop.open({ url: pathToFileURL(file).href, bridge: BRIDGE, ...options });
    const page = new TestPage(window);
    await new Promise<void>((resolve) => window.on('loaded', () => resolve()));
    return page;
  }

  /** Brings a page to the front. The window manager shows it and hands the keyboard over in its own time. */
  async show(page: TestPage): Promise<void> {
    let hasKeys = false;
    void page.run(`new Promise((heard) => addEventListener('keydown', heard, { once: true }))`).then(() => {
      hasKeys = true;
    });
    await expect
      .poll(async () => {
        await page.window.show();
        await this.display.input('key', 'Shift_L');
        return hasKeys;
      })
      .toBe(true);
  }

  async end(): Promise<void> {
    await this.desktop.quit();
    await this.display.close();
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

const BRIDGE = `
  window.bridge = Object.freeze({ ...port });
  port.subscribe('run', async (id, code) => {
    try {
      port.tell('ran', [id, await (0, eval)(code)]);
    } catch (error) {
      port.tell('ran', [id, String(error)]);
    }
  });`;

export class TestPage {
  /** What the page has told by `bridge.tell('note', [...])`. */
  readonly notes: unknown[] = [];
  #nextId = 1;
  #running = new Map<unknown, (value: unknown) => void>();

  constructor(readonly window: AppWindow) {
    window.listen('note', ([note]) => this.notes.push(note));
    window.listen('ran', ([id, value]) => this.#running.get(id)?.(value));
  }

  /** The value of an expression in the page, or the text of its error. */
  run(code: string): Promise<unknown> {
    const id = this.#nextId++;
    return new Promise((resolve, reject) => {
      this.#running.set(id, resolve);
      this.window.send('run', id, code).catch(reject);
    });
  }
}

/** Answers every request with a page, and remembers what it was asked. */
export async function openRecordingServer(
  answer: (path: string) => string | { redirect: string } = () => '',
) {
  const requests: IncomingMessage[] = [];
  const server = createServer((request, response) => {
    requests.push(request);
    const page = answer(request.url ?? '');
    const headers = {
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Headers': '*',
      'Content-Type': 'text/html',
      // What has been as it is for so long, a browser keeps for long.
      'Last-Modified': new Date(0).toUTCString(),
    };
    if (typeof page === 'string') response.writeHead(200, headers).end(page);
    else response.writeHead(302, { ...headers, Location: page.redirect }).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    address: `http://127.0.0.1:${port}`,
    requests,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}
