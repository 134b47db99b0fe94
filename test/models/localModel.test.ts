/*
 * Takes the real application from an unset provider to a working agent, with a local server as the
 * model. One application and one page serve all tests, and their order matters: the first sets up
 * the provider, the second has pi talk through it, and the third looks for traces of the key.
 * Calls go through the page's codingArea, as those of the interface would.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { AGENT_RUNTIME_PACKAGE } from '../../src/shared/agents/agentRuntime';
import type { CodingArea } from '../../src/shared/contract/codingArea';
import type { AgentType } from '../../src/shared/terminals/records';
import { Application } from '../shell/application';
import { ModelServer } from '../standins/modelServer';

// The real application, started in a project that has packages of the runtime's names, and the real pi.

const KEY = 'the-key-of-the-local-server';
const application = new Application({ PI_OFFLINE: '1' });
const project = join(application.home, 'project');
/**
 * The planted packages write this file when they are loaded, so its absence shows that none of
 * them ran.
 */
const trap = join(application.home, 'foreign-code-ran');
let server: ModelServer;
let page: Page;

beforeAll(async () => {
  server = await ModelServer.start(({ user }) => `You said: ${user}`);
  server.key = KEY;
  plantPackages();
  const before = process.cwd();
  process.chdir(project);
  // The application must start inside the project, where a lookup from the working folder would
  // meet the planted packages. The folder belongs to the whole test process, so it is put back
  // even if the launch fails.
  await application.launch().finally(() => process.chdir(before));
  page = await application.page('kest-arm');
});
// The server may be undefined if its start failed; the application exists from the moment the
// module loads.
afterAll(() => Promise.all([application.dispose(), server?.close()]));

test('a local server becomes the provider of every tier', async () => {
  const chosen = { provider: 'openai-compatible', baseUrl: server.baseUrl, apiKey: KEY };
  expect(await ask('checkStartupOnboarding')).toMatchObject({ providerReady: false, shouldAutoOpen: false });
  expect(await ask('refreshProviderModels', chosen)).toMatchObject({ source: 'live', models: server.models });
  // One model is named, and all three tiers must become ready with it.
  expect(await ask('applyInitialProviderSetup', { ...chosen, model: 'test-low' })).toMatchObject({
    validated: true,
    status: { ready: true, tiers: [{ ready: true }, { ready: true }, { ready: true }] },
  });
  expect(existsSync(trap)).toBe(false);
});

test('the bundled pi works through it', async () => {
  const screen = await openTerminal('pi');
  await expect.poll(screen).toContain('test-low');
  await ask('writePty', 'pi', 'ping');
  await expect.poll(screen).toContain('ping');
  // Presses Enter again every half second until the answer shows, so one that comes too early does
  // no harm.
  await expect
    .poll(() => ask('writePty', 'pi', '\r').then(screen), { interval: 500 })
    .toContain('You said: ping');
  expect(server.requests[0]).toMatchObject({ key: KEY, model: 'test-low' });
  expect(existsSync(trap)).toBe(false);
});

test("a shell keeps the user's node, and the key is nowhere else", async () => {
  const screen = await openTerminal('shell');
  // The terminal echoes the typed line, but "<2>" appears only once the shell has worked out the
  // sum, and by then the output of env and command is there.
  await ask('writePty', 'shell', 'env; command -v node; echo "<$((1+1))>"\r');
  await expect.poll(screen).toContain('<2>');
  expect(await screen()).not.toMatch(/IPC_LLM|OPENAI_COMPATIBLE|node22/);
  const settings = readFileSync(join(application.userData, 'settings.json'), 'utf8');
  expect([settings, application.complaints, ...application.commands()].join()).not.toContain(KEY);
});

function ask<K extends keyof CodingArea>(member: K, ...args: Parameters<CodingArea[K]>): Promise<unknown> {
  // Arguments travel as JSON inside the script, so only plain data can be passed.
  return page.evaluate(`codingArea.${member}(...${JSON.stringify(args)})`);
}

/** Answers a way to read all that it has printed. */
async function openTerminal(agentType: AgentType): Promise<() => Promise<string>> {
  // Listens before the terminal is created, so the first output is not missed. The closing 0 gives
  // evaluate a plain result in place of whatever onPtyData returns.
  await page.evaluate(`globalThis.printed = ''; codingArea.onPtyData(({ sessionId, data }) => {
    if (sessionId === '${agentType}') printed += data;
  }); 0`);
  await ask('createPty', {
    id: agentType,
    title: agentType,
    agentType,
    autoStartAgent: true,
    cwd: project,
    cols: 120,
    rows: 30,
  });
  return () => page.evaluate('printed');
}

function plantPackages(): void {
  const code = `require('node:fs').writeFileSync(${JSON.stringify(trap)}, '');`;
  for (const name of [AGENT_RUNTIME_PACKAGE, '@earendil-works/pi-ai']) {
    const folder = join(project, 'node_modules', name);
    for (const part of ['core', 'bundle']) mkdirSync(join(folder, 'dist', part), { recursive: true });
    // Covers the package's main file and inner modules, so that loading any of these paths sets
    // off the trap.
    for (const file of [
      'index.js',
      'dist/core/model-runtime.js',
      'dist/core/auth-storage.js',
      'dist/bundle/cli-runtime.js',
    ]) {
      writeFileSync(join(folder, file), code);
    }
  }
}
