/*
 * Clicks through the life of projects: creating, importing, changing the stack, deleting and
 * filtering. All tests share one hub and one page, so what a test leaves behind is there for the
 * next, and the filter test counts on exactly one C project remaining. Tests that concern files
 * write them with `hub.addFolder` and look at the disk afterwards, so they check what the service
 * did and not just what the page says.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventually, HubService, projectCard } from './hubService';

// What people do with their projects, by clicking, with the service behind the page.

let hub: HubService;
let page: Page;

beforeAll(async () => {
  hub = await HubService.start();
  page = await hub.newPage();
  await page.goto(`${hub.address}?persona=kest-desktop`);
});
afterAll(() => hub?.end());

/**
 * `exact` keeps `C` from also matching `C++`. Playwright ignores it when the name is a regular
 * expression.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * Reads the text once, so callers wrap it in `eventually` to wait for the message they expect.
 */
const toast = () => page.locator('#toast').innerText();

test('a project is created, built and run; its name is text and nothing else', async () => {
  // The name carries markup that would run a script, the `$&` that a string replacement would
  // expand, and quotation marks. The card is looked up by exactly this text, so a change to any
  // part of it fails the test.
  const name = '<img src=x onerror=alert(1)> $& "gate"';
  await button('New Project from Template').click();
  await page.fill('#inpProjName', name);
  await page.selectOption('#selProjLang', 'c');
  await button('Create & Inject Skill').click();
  const card = projectCard(page, name);
  await card.getByRole('button', { name: 'Build & Run' }).click();
  await eventually(() => card.locator('pre').innerText()).toContain('Desktop Native C');
  expect(await page.locator('img[src=x]').count()).toBe(0);
});

test('an imported folder shows what it is, keeps its files through another stack, and goes alone', async () => {
  const sources = { 'go.mod': 'module 閘道\n\ngo 1.20\n', 'main.go': 'package main\n\nfunc main() {}\n' };
  const folder = hub.addFolder('code/閘道', sources);
  hub.addFolder('code/neighbour', { 'main.c': 'int main(void) { return 0; }' });

  await button('Import Existing Project').first().click();
  // The path is entered within quotation marks, and the scan has to find the folder all the same.
  await page.fill('#inpProjPath', `"${folder}"`);
  await button('Scan').click();
  await eventually(() => page.locator('.inspection').innerText()).toContain('Desktop application · Go');
  await button('Import and Add Pelm Harness').click();

  const card = projectCard(page, '閘道');
  await card.getByRole('combobox').selectOption('rust');
  // The message marks the end of the switch. Files read before it could look unchanged merely
  // because nothing had happened yet.
  await eventually(toast).toContain('switched to Rust');
  for (const [file, text] of Object.entries(sources)) {
    expect(readFileSync(join(folder, file), 'utf8')).toBe(text);
  }

  await card.getByRole('button', { name: 'Delete Project' }).click();
  await page.getByLabel('Also permanently delete').check();
  await button('Delete Folder Permanently').click();
  await eventually(() => card.count()).toBe(0);
  // The second folder was put beside the first to show that the deletion does not reach further
  // than its own project.
  expect([existsSync(folder), readdirSync(join(hub.folder, 'code'))]).toEqual([false, ['neighbour']]);
});

test('a folder is imported with the keyboard alone, which stays with a button while that is busy', async () => {
  const folder = hub.addFolder('code/typed', { 'main.py': 'print(1)' });
  await button('Import Existing Project').first().press('Enter');
  // Typing goes to whatever has the focus, so this works only if the dialog puts it in the path
  // field on opening.
  await page.keyboard.type(folder);
  await page.locator('#btnSubmitAddProject').press('Enter');
  await eventually(() => page.locator('.inspection').innerText()).toContain('Python');
  // The same button scans first and imports second. It must still have the focus after the scan,
  // or the next Enter would not reach it.
  await page.locator('#btnSubmitAddProject:focus').waitFor();
  await page.keyboard.press('Enter');
  await projectCard(page, 'typed').waitFor();
});

test('who deletes a folder has seen what else lies in it by then', async () => {
  const folder = hub.addFolder('all', { 'blog/index.js': '', 'thesis.txt': '' });
  await button('New Project from Template').click();
  await page.fill('#inpProjName', 'Shop');
  await page.fill('#inpProjPath', folder);
  await button('Create & Inject Skill').click();
  const card = projectCard(page, 'Shop');
  await card.getByRole('button', { name: 'Delete Project' }).click();
  // The folder appears while the question is already open, so a listing made at its opening would
  // lack `photos/`.
  hub.addFolder('all/photos', { 'cat.jpg': '' });
  await page.getByLabel('Also permanently delete').check();
  // Folders come first, each with a slash. The middle of the pattern lets through any files that
  // creating the project added ahead of `thesis.txt`.
  await eventually(() => page.locator('#delProjFiles').innerText()).toMatch(
    /blog\/\nphotos\/\n(.+\n)*thesis\.txt/,
  );
  // The question is left without deleting, so `Shop` stays in the list for the tests that follow.
  await page.keyboard.press('Escape');
});

test('what the service refuses is said in the dialog, which keeps what was typed', async () => {
  await button('Import Existing Project').first().click();
  await page.fill('#inpProjPath', join(hub.folder, 'nowhere'));
  await page.keyboard.press('Enter');
  await eventually(() => page.getByRole('alert').innerText()).toContain('Directory not found');
  expect(await page.inputValue('#inpProjPath')).toContain('nowhere');
  await page.keyboard.press('Escape');
});

test('a pill shows one language and a search finds paths', async () => {
  const shown = () => page.locator('.project-card').count();
  // No project is in C++, so an empty list shows that the pill compares the whole language and not
  // its beginning.
  await button('C++').click();
  expect(await shown()).toBe(0);
  await button('C').click();
  expect(await shown()).toBe(1);
  // The capitals show that the search ignores case: the data folder of the service is called
  // `data`. The C pill is still pressed, so the count stays at one.
  await page.fill('#inpSearchProjects', 'DATA/projects');
  expect(await shown()).toBe(1);
  await page.fill('#inpSearchProjects', 'elsewhere');
  expect(await page.locator('#projectsGrid').innerText()).toContain('No matching projects');
});

test('a project far down the list gets another stack, too', async () => {
  const data = { mode: 'new', lang: 'go', project_type: 'desktop-app' };
  for (let number = 0; number < 14; number += 1) {
    await page.request.post(`${hub.address}api/projects`, { data: { ...data, name: `Far ${number}` } });
  }
  // The projects were made past the page, through the service, so it is loaded again to show them.
  await page.reload();
  await page.locator('.project-card').last().getByRole('combobox').selectOption('rust');
  await eventually(toast).toContain('switched to Rust');
});
