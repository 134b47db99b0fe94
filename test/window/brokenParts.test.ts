import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from '../shell/application';

// A real window whose board answers what no version of it would.

let application: Application;
let page: Page;

beforeAll(async () => {
  application = new Application({ KEST_SKIP_ONBOARDING: '1' });
  const { home, userData } = application;
  const path = join(home, 'gateway');
  for (const folder of [path, join(userData, 'backend')]) mkdirSync(folder, { recursive: true });
  const write = (file: string, content: object) =>
    writeFileSync(join(userData, file), JSON.stringify(content));
  const project = { id: 'gateway', name: 'gateway', path, project_type: 'arm-embedded-app' };
  write('backend/studio-state.json', { projects: [project] });
  const session = { id: 'shell', title: 'shell', agentType: 'shell', cwd: path, projectId: 'gateway' };
  const workspace = { version: 1, activeSessionId: 'shell', visiblePaneIds: ['shell'], sessions: [session] };
  write('coding-area-workspace.json', {
    lastActivePersona: 'kest-arm',
    workspaceByPersona: { 'kest-arm': workspace },
  });
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
});
afterAll(() => application?.dispose());

test('a panel that cannot be drawn says so in its place, and comes back with a good answer', async () => {
  let processors: unknown = [null];
  await page.route('**/api/board/twin', (route) =>
    route.fulfill({ json: { ok: true, connected: true, live: { remoteprocs: processors } } }),
  );
  await page.getByRole('button', { name: 'board.io', exact: true }).click();
  const dock = page.locator('[data-tour-target="right-dock"]');
  await dock.getByText('This part could not be shown.').waitFor();

  await page.locator('.pane-viewport').click();
  await page.keyboard.type('echo $((6 * 7))\n');
  await page.locator('.xterm-rows', { hasText: '42' }).waitFor();
  await dock.getByRole('tab', { name: 'gui.simulator' }).click();
  await dock.getByRole('tab', { name: 'board.io_twin' }).click();

  processors = [{ id: 'r5f0', name: 'r5f0_0', state: 'running' }];
  await expect
    .poll(async () => {
      const again = dock.getByRole('button', { name: 'Try again' });
      if (await again.count()) await again.click();
      return dock.getByText('r5f0_0').count();
    })
    .toBeGreaterThan(0);
  await dock.getByRole('tab', { name: /LED/ }).waitFor();
});
