/*
 * Seeds a user data folder, launches the application on it and then checks that data the window
 * cannot make sense of spoils as little as possible. The setup writes the project, the workspace
 * and the goal list before the launch, and both tests share the page it opens. The first test
 * answers the board request itself and changes that answer midway. The second opens the stored
 * goal through the keyboard and looks for its odd words.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { Application } from '../shell/application';

// A real window beside a board that answers nonsense, with a goal that a later version has stored.

const GOAL = {
  ...{ id: 'goal', tag: 'G1', goal: 'Sort the frames', colorKey: 'sepia', level: 9, status: 'archived' },
  participants: [{ sessionId: 'shell', title: 'shell', state: 'dreaming' }],
  commands: [{ id: 'command', kind: 'hint', promptSent: { en: 'Go on' } }],
  report: { completed: 7 },
};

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
  write('autopilot-goals.json', { version: 9, runs: [GOAL] });
  await application.launch();
  page = await application.page('kest-arm');
  await page.setViewportSize({ width: 1520, height: 940 });
});
// The optional call covers a setup that failed before `application` was assigned.
afterAll(() => application?.dispose());

test('a panel that cannot be drawn says so in its place, and comes back with a good answer', async () => {
  // The route handler reads this variable at each request, so the assignment further down changes
  // the answer without a second route. The reply stays valid JSON with `ok: true`; the fault lies
  // in the single null entry.
  let processors: unknown = [null];
  await page.route('**/api/board/twin', (route) =>
    route.fulfill({ json: { ok: true, connected: true, live: { remoteprocs: processors } } }),
  );
  await page.getByRole('button', { name: 'board.io', exact: true }).click();
  const dock = page.locator('[data-tour-target="right-dock"]');
  await dock.getByText('This part could not be shown.').waitFor();

  // The rest of the window has to go on working beside the failed panel. The typed line holds `6 *
  // 7`, so a row with 42 can come from the shell's output but not from the echo of the keys.
  await page.locator('.pane-viewport').click();
  await page.keyboard.type('echo $((6 * 7))\n');
  await page.locator('.xterm-rows', { hasText: '42' }).waitFor();
  await dock.getByRole('tab', { name: 'gui.simulator' }).click();
  await dock.getByRole('tab', { name: 'board.io_twin' }).click();

  processors = [{ id: 'r5f0', name: 'r5f0_0', state: 'running' }];
  await expect
    .poll(async () => {
      // A round without the button just counts the name, so the poll passes whether the panel
      // recovers after a press or has already done so.
      const again = dock.getByRole('button', { name: 'Try again' });
      if (await again.count()) await again.click();
      return dock.getByText('r5f0_0').count();
    })
    .toBeGreaterThan(0);
  await dock.getByRole('tab', { name: /LED/ }).waitFor();
});

test('the report of a goal of a later version shows its words as they stand', async () => {
  await page.keyboard.press('Control+k');
  await page.keyboard.press('Control+g');
  const dialog = page.getByTestId('autopilot-dialog');
  await dialog.getByRole('tab', { name: 'Goal Reports' }).click();
  const report = dialog.getByTestId('autopilot-report-canvas');
  for (const word of ['archived', 'dreaming', 'hint'])
    await report.getByText(word, { exact: true }).waitFor();
  await page.keyboard.press('Escape');
});
