/*
 * Follows shell terminals through the life of the real application: a first project, a reload, a
 * restart and a move to the other window. Every test gets its own application and launches it
 * itself, so that a project can be stored beforehand. `openShell` makes a terminal and `run` types
 * into it and hands back part of the answer. What is mostly compared is `$$`, the process id of
 * the shell: the same number means the same shell is still running, another one means a new shell.
 */
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Application } from '../shell/application';

const BOARD = { project_type: 'arm-embedded-app', lang: 'rust' };
const DESKTOP = { project_type: 'desktop-app', lang: 'ts-react-web' };

let application: Application;
beforeEach(() => {
  application = new Application();
});
afterEach(() => application.dispose());

/** The backend reads its file again whenever it has changed. */
function storeProject(facts: object): void {
  // Home and data folders are usable before the launch. Each call replaces the whole file but
  // keeps id and path, so a second call changes the facts of the same project instead of adding
  // another.
  const [folder, data] = [join(application.home, 'gateway'), join(application.userData, 'backend')];
  for (const path of [folder, data]) mkdirSync(path, { recursive: true });
  const project = { id: 'gateway', name: 'gateway', path: folder, ...facts };
  writeFileSync(join(data, 'studio-state.json'), JSON.stringify({ projects: [project] }));
}

async function openShell(page: Page, title: string): Promise<void> {
  await page.keyboard.press('Control+n');
  const dialog = page.getByRole('dialog');
  await dialog.getByText('System Shell').click();
  await dialog.getByLabel('Title').fill(title);
  // A form whose submit button is disabled ignores Enter, so the button has to be enabled first.
  await dialog.locator('[type="submit"]:enabled').waitFor();
  // The keyboard starts on this list, where Enter does what it does in a field.
  await dialog.getByLabel('Project').focus();
  await page.keyboard.press('Enter');
  await page.locator('.terminal-pane.active', { hasText: title }).waitFor();
}

const paneOf = (page: Page, title: string) => page.locator('.terminal-pane', { hasText: title });
const screenOf = (page: Page, title: string) => paneOf(page, title).locator('.xterm-rows');

/** Types into the terminal once it has the keyboard, and waits for what the shell answers. */
async function run(page: Page, title: string, command: string, answer: RegExp): Promise<string> {
  const rows = screenOf(page, title);
  // A prompt at the end of the screen shows that the shell is ready to read.
  await expect.poll(() => rows.innerText()).toMatch(/[$#%>]\s*$/);
  // xterm keeps its input field out of sight, so waiting for it to be visible would not work.
  await paneOf(page, title).locator('textarea:focus').waitFor({ state: 'attached' });
  await page.keyboard.type(`${command}\n`);
  // The typed command appears on the screen as well, but `shell=$$;` has no digits and does not
  // match. Only the output does, such as `shell=4711;`, of which 4711 is returned. The semicolon
  // keeps a half-drawn number from counting.
  await expect.poll(() => rows.innerText()).toMatch(answer);
  return answer.exec(await rows.innerText())?.[1] ?? '';
}

const panes = (page: Page) => page.locator('.terminal-pane .pane-name').allInnerTexts();

test('a first start leads from the hub through a new project to a running terminal', async () => {
  await application.launch();
  const page = await application.page('kest-arm');
  // The page of the hub may still be on its way: the dialog waits for it.
  await page.getByRole('complementary').getByRole('button', { name: 'New / Import Project' }).click();
  const hub = page.frameLocator('.studio-iframe');
  await hub.getByLabel('Project Name').fill('first');
  await hub.getByLabel('Tech Stack').selectOption({ label: 'Other / Describe…' });
  await hub.getByLabel('Describe languages').fill('shell scripts');
  await hub.getByRole('button', { name: 'Create & Inject' }).click();
  await page.getByRole('main').getByRole('button', { name: 'New Terminal' }).waitFor();
  await openShell(page, 'hello');
  expect(await run(page, 'hello', 'basename "$PWD"; echo "rows=$(stty size);"', /rows=(\d+ \d+);/)).toMatch(
    /\d/,
  );
  // The shell printed the name of its folder, so it started in that of the new project.
  expect(await screenOf(page, 'hello').innerText()).toContain('first');
});

test('terminals survive a reload with their programs, and a new start with their text', async () => {
  storeProject(BOARD);
  const core = await application.launch();
  const page = await application.page('kest-arm');
  await openShell(page, 'builds');
  await openShell(page, 'notes');
  const shell = await run(page, 'notes', 'echo "shell=$$;"', /shell=(\d+);/);
  await page.getByRole('button', { name: '2-Pane' }).click();

  await page.reload();
  expect(await run(page, 'notes', 'echo "again=$$;"', /again=(\d+);/)).toBe(shell);
  expect(await panes(page)).toEqual(['notes', 'builds']);

  // The listener is set before the signal is sent, so the exit cannot be missed.
  const exited = once(core, 'exit');
  core.kill('SIGTERM');
  await exited;
  await application.ended();
  await application.launch();
  const next = await application.page('kest-arm');
  await expect.poll(() => panes(next)).toEqual(['notes', 'builds']);
  // The old text is back, although the shell that wrote it is gone: the next line gets another
  // process id.
  await expect.poll(() => screenOf(next, 'notes').innerText()).toContain(`again=${shell};`);
  expect(await run(next, 'notes', 'echo "new=$$;"', /new=(\d+);/)).not.toBe(shell);
  await next.reload();
  // The text from before the restart must stand above the new one, with any number of lines
  // between. The id is all digits and needs no escaping.
  const both = new RegExp(`again=${shell};[\\s\\S]*new=`);
  await expect.poll(() => screenOf(next, 'notes').innerText()).toMatch(both);
});

test('a project that becomes the other persona’s takes its terminals to that window', async () => {
  storeProject(BOARD);
  await application.launch();
  const arm = await application.page('kest-arm');
  await openShell(arm, 'monitor');
  const shell = await run(arm, 'monitor', 'echo "shell=$$;"', /shell=(\d+);/);
  await application.launch('--kest-desktop');
  const desktop = await application.page('kest-desktop');

  // The running backend gets the same project with other facts, and the terminal must appear in
  // the desktop window without its shell being restarted.
  storeProject(DESKTOP);
  await desktop.getByRole('complementary').getByText('monitor').click();
  expect(await run(desktop, 'monitor', 'echo "still=$$;"', /still=(\d+);/)).toBe(shell);
  // This reads the panes at once, without waiting, after the terminal has answered in the other
  // window.
  expect(await panes(arm)).toEqual([]);
});
