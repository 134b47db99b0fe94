/*
 * Follows the application through its ending: what is still saved, what becomes of a launch that
 * arrives meanwhile, and whether any process stays behind. Each test has a fresh application and a
 * recording backend, whose answer to the shutdown request can be held back to keep the core
 * midway. Signals to the core process start the ending, and the saved workspace file, the exit
 * status and the process list show how it went.
 */
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { claimInstance } from '../../src/core/desktop/singleInstance';
import { Application, PATIENCE } from './application';
import { RecordingBackend } from './recordingBackend';

let application: Application;
let backend: RecordingBackend;

beforeEach(async () => {
  backend = await RecordingBackend.start();
  application = new Application({ KEST_BACKEND_PORT: String(backend.port) });
});
afterEach(async () => {
  await application.dispose();
  backend.stop();
});

/** The browser waits for this event, however busy the page is; after it a page has half a second. */
const saveAtTheEnd = (page: Page) =>
  page.evaluate(`addEventListener('beforeunload', () => {
    console.log('That is all.');
    codingArea.markTourSeen('the last save');
  })`);

it.each<[string, (core: ChildProcess, page: Page) => unknown]>([
  ['the window is closed', (_core, page) => page.close({ runBeforeUnload: true })],
  ['the application is told to end', (core) => core.kill('SIGTERM')],
  [
    'the terminal that it was started in is closed',
    (core) => {
      // The reading end of the pipe goes before the signal is sent, so whatever the core prints
      // while it ends meets a closed pipe, as with a terminal that has gone.
      core.stdout?.destroy();
      core.kill('SIGHUP');
    },
  ],
])('saves once more when %s', async (_, end) => {
  const core = await application.launch();
  const page = await application.page('kest-arm');
  await saveAtTheEnd(page);
  // The listener is attached before the ending begins, or a quick exit could pass unheard. `[0,
  // null]` is status and signal: the core ended by itself and was not struck down by the signal.
  const exited = once(core, 'exit');
  await end(core, page);
  expect(await exited).toEqual([0, null]);
  expect(savedWorkspaces()).toContain('the last save');
});

const savedWorkspaces = () => readFileSync(join(application.userData, 'coding-area-workspace.json'), 'utf8');

it('starts anew for a launch that comes while it ends', async () => {
  const core = await application.launch();
  const page = await application.page('kest-arm');
  await page.evaluate('codingArea.getStudioBackendUrl()');
  let letGo = () => {};
  // `ending` settles once the shutdown request arrives. The promise returned to the backend
  // withholds the answer until `letGo` is called, so the launch below surely falls within the
  // ending.
  const ending = new Promise<void>((begun) => {
    backend.beforeAnswer = ({ url }) => {
      if (url !== '/api/host/shutdown') return;
      begun();
      return new Promise<void>((resolve) => {
        letGo = resolve;
      });
    };
  });
  core.kill('SIGTERM');
  await ending;
  // Without a program to start first, which can take longer than the core waits for the backend.
  const launch = [...core.spawnargs.slice(2), '--kest-desktop'];
  // The arguments keep the debugging port of the first launch, so `application.page` finds the new
  // core at the same address.
  expect(await claimInstance(application.userData, launch)).toBeUndefined();
  const exited = once(core, 'exit');
  letGo();
  await exited;
  const desktop = await application.page('kest-desktop');
  expect(await desktop.evaluate('codingArea.getWindowPersona()')).toBe('kest-desktop');
});

it('starts anew for a launch that comes just before it is told to end, while it still starts', async () => {
  const core = await application.launch();
  await vi.waitUntil(() => application.browserProcess(), PATIENCE);
  // A stopped core can take neither the launch nor SIGTERM, so both are waiting when SIGCONT lets
  // it run. Awaiting `handedOver` before that would wait on a process that cannot answer.
  core.kill('SIGSTOP');
  const handedOver = claimInstance(application.userData, ['--kest-desktop']);
  core.kill('SIGTERM');
  core.kill('SIGCONT');
  expect(await handedOver).toBeUndefined();
  await vi.waitFor(() => expect(savedWorkspaces()).toMatch(/"lastActivePersona": *"kest-desktop"/), PATIENCE);
});

it('leaves no program behind that a page starts while the terminals end', async () => {
  const core = await application.launch();
  const page = await application.page('kest-arm');
  const run = async (id: string, command: string) => {
    await page.evaluate(`codingArea.createPty({ id: '${id}', title: '', agentType: 'shell' })`);
    const isRunning = () => application.commands().some((line) => line.includes(`sleep ${id}`));
    while (!isRunning()) {
      // The leading Ctrl-U clears whatever an earlier try left on the line, so repeated tries do
      // not run together. The id is also the number of seconds to sleep, which makes `sleep 40101`
      // easy to find among the commands.
      await page.evaluate(`codingArea.writePty('${id}', '\\x15${command} sleep ${id}\\r')`);
      await sleep(100);
    }
  };
  // `nohup` lets the program outlive the hangup of its terminal, so closing the terminals alone
  // would not end it.
  await run('40101', 'nohup');
  core.kill('SIGTERM');
  // On a slow machine the window may be gone before.
  await run('40102', 'nohup').catch(() => {});
  await application.ended();
});
