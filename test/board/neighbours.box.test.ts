/*
 * Drives the application's window to deploy and control programs from several projects on one box,
 * and compares the state of the board around each step. The projects are registered once through
 * the backend, which is reached from inside the page, and the tests then press the buttons in the
 * dock as a user would. The second group of tests works on the programs that the first test has
 * deployed twice, so it cannot run alone.
 */
import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openBoardWindow } from './boardWindow';
import { BoardBox } from './box/boardBox.mjs';

// Several projects on one board: whatever is done with one, the others' programs stay as they are.

const PROGRAMS = { meter: 'am64x-app', gate: 'gate', pump: 'server' };
const SERVICE = { exec_mode: 'service', project_type: 'backend-service' };

let box: BoardBox;
let window: Awaited<ReturnType<typeof openBoardWindow>>;
let page: Page;

beforeAll(async () => {
  box = await BoardBox.start({ oneLogin: true });
  // Both folders get the same Makefile, whose product is named server. The two projects therefore
  // claim the same program on the board, which the refusal of valve depends on.
  window = await openBoardWindow(['pump', 'valve'], (folder) => {
    mkdirSync(join(folder, 'src'));
    cpSync('resources/starters/c-service/src/main.c', join(folder, 'src/main.c'));
    writeFileSync(join(folder, 'Makefile'), 'CC = cc\nserver: src/main.c\n\t$(CC) -o server src/main.c\n');
  });
  page = window.page;
  // A single wait can cover a build and a deploy, so the limit is far above the usual one.
  page.setDefaultTimeout(90_000);
  for (const project of [
    { name: 'meter', lang: 'rust-api', ...SERVICE },
    { name: 'gate', lang: 'c', ...SERVICE },
    { name: 'overlay', lang: 'dts-overlay', project_type: 'bsp-driver-dts' },
    { name: 'pump', mode: 'import', exec_mode: 'service' },
    { name: 'valve', mode: 'import', exec_mode: 'service' },
  ]) {
    await ask('/api/projects', { path: window.folderOf(project.name), ...project });
  }
  await page.getByRole('button', { name: 'deploy', exact: true }).click();
});
afterAll(async () => {
  // The window is missing if the setup failed before it opened; the box must still be disposed of
  // then.
  await window?.close();
  await box.dispose();
});

/**
 * The request is made by the page itself, at the address the page knows. The body is turned into
 * JSON twice: once as the text to send, and once more with the options, so that it can stand as a
 * literal in the evaluated code.
 */
async function ask(path: string, body: object): Promise<void> {
  const address = await page.evaluate('codingArea.getStudioBackendUrl()');
  const headers = { 'Content-Type': 'application/json' };
  const request = JSON.stringify({ method: 'POST', headers, body: JSON.stringify(body) });
  const answer = `fetch('${address}${path}', ${request}).then((response) => response.json())`;
  expect(await page.evaluate(answer)).toMatchObject({ ok: true });
}

const dock = () => page.locator('[data-tour-target="bottom-dock"]');
const press = (name: string, within = dock()) => within.getByRole('button', { name, exact: true }).click();
const shows = (text: string | RegExp, within = dock()) => within.getByText(text).first().waitFor();
const application = (id: string) => dock().locator(`[data-board-application="${id}"]`);

async function deploy(project: string): Promise<void> {
  await page.locator('[data-tour-target="project-target-selector"]').selectOption({ label: project });
  // The button carries the name of the project, so the press waits until the selection has taken
  // effect.
  await press(`Deploy & Verify (${project})`);
}

/** Acts on one program, or on none, and looks at all that runs and lies on the board besides. */
async function apart(id: string, act: () => Promise<void>): Promise<void> {
  // Lists the running programs with their process ids and the digests of programs, units and boot
  // files. A neighbour that was merely restarted shows by its new id. The lines of the agent, of
  // grep itself and of the program acted on are left out. The closing true is needed because grep
  // fails when no line remains.
  const others = () =>
    box.run(`{ ps -o pid,args | grep /usr/local/bin/; sha256sum /usr/local/bin/* /etc/systemd/system/* /boot/*; } 2>/dev/null |
  grep -v 'ipc-board\\|grep\\|/${id}'; true`);
  const before = others();
  await act();
  expect(others()).toBe(before);
}

test('each project deploys beside the others, or is told whose program stands in its way', async () => {
  for (const [project, id] of Object.entries(PROGRAMS)) {
    await apart(id, async () => {
      await deploy(project);
      await shows(/RUNNING \(PID/, application(id));
      // The changed path makes the second build differ from the first, so that a previous version
      // exists and the button for going back appears.
      const source = join(window.folderOf(project), 'src', project === 'meter' ? 'main.rs' : 'main.c');
      writeFileSync(source, readFileSync(source, 'utf8').replaceAll('healthz', 'health'));
      await deploy(project);
      await shows('Rollback (.prev)', application(id));
    });
  }
  // No program is called none, so nothing is left out and the whole board has to stay as it was.
  await apart('none', async () => {
    await deploy('valve');
    await shows(`belongs to another project: ${window.folderOf('pump')}`);
    await deploy('overlay');
    await shows('nothing was sent');
  });
});

test.for(Object.values(PROGRAMS))('what is done with "%s" touches no other program', async (id) => {
  const control = async (button: string, action: string) => {
    await press(button, application(id));
    await shows(`${action} completed (${id})`);
  };
  await apart(id, async () => {
    await control('Promote systemd', 'PROMOTE-SYSTEMD');
    await control('Restart', 'RESTART');
    await press('Diagnose', application(id));
    await shows(`Diagnosed ${id}`);
    // After the diagnosis, the tab with the applications is opened again, because the next buttons
    // are there.
    await dock().getByRole('tab', { name: 'deploy.apps' }).click();
    await control('Rollback (.prev)', 'ROLLBACK');
    await control('Start', 'START');
    // Removal comes last, since no further step could act on the program after it. It is sent to
    // the backend directly, with the path of this one file.
    await ask('/api/apps/control', { action: 'remove-unmanaged', target_path: `/usr/local/bin/${id}` });
  });
});
