import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventually, HubService } from './hubService';

// The document library with documents that only this test knows.

let hub: HubService;
let page: Page;
/** What the page has asked of the library, as path and what was sent along. */
const asked: [string, Record<string, unknown>][] = [];

const MANUAL = { doc_id: 'board.manual', title: 'Board manual', version: '1.2.0', source: 'imported' };

beforeAll(async () => {
  hub = await HubService.start();
  page = await hub.newPage();
  await page.route('**/api/doc-library/**', (route) => {
    const { pathname, searchParams } = new URL(route.request().url());
    const path = pathname.replace('/api/doc-library/', '');
    const sent = route.request().postDataJSON() ?? Object.fromEntries(searchParams);
    asked.push([path, sent]);
    const isBad = String(sent.markdown ?? '').includes('bad');
    return route.fulfill({
      json: path === 'verify' && isBad ? { ok: false, errors: ['No title'] } : { ok: true, items: [MANUAL] },
    });
  });
  await page.goto(`${hub.address}?persona=kest-desktop`);
  await page.click('#btnOpenDownloads');
});
afterAll(() => hub?.end());

const requests = (path: string) => asked.filter(([asked]) => asked === path).map(([, sent]) => sent);

test('the list is the persona’s own until all are wanted', async () => {
  await page.click('#docNavAll');
  await eventually(() => requests('resources')).toEqual([{ persona: 'kest-desktop' }]);
  await page.check('#chkDocLibAllPersonas');
  await eventually(() => requests('resources').at(-1)).toEqual({});
  expect(await page.innerText('#docLibScopeBadge')).toBe('All Personas');
});

test('only a document that passes the checks can be imported', async () => {
  await page.click('#btnDocImportOpen');
  await page.click('#btnDocVerifyImport');
  await page.getByText('Select a Markdown file or enter a local path first.').waitFor();
  expect(requests('verify')).toEqual([]);

  const choose = (text: string) =>
    page.setInputFiles('#inpDocImportFile', {
      name: 'a.md',
      mimeType: 'text/markdown',
      buffer: Buffer.from(text),
    });
  const gone = join(hub.addFolder('notes', { 'gone.md': '# Gone' }), 'gone.md');
  await page.setInputFiles('#inpDocImportFile', gone);
  rmSync(gone);
  await page.click('#btnDocVerifyImport');
  await page.getByText('could not be found').waitFor();

  await choose('bad');
  await page.click('#btnDocVerifyImport');
  await page.getByText('No title').waitFor();
  expect(await page.locator('#btnDocCommitImport').count()).toBe(0);
  await choose('# Good');
  await page.click('#btnDocVerifyImport');
  await page.click('#btnDocCommitImport');
  await eventually(() => requests('import')).toEqual([{ markdown: '# Good', overwrite: false }]);
});

test('a document is deleted by the button, not by a press beside the question', async () => {
  const question = page.locator('#docDeleteConfirmDialog');
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.mouse.click(5, 5);
  expect(await question.isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await eventually(() => question.count()).toBe(0);
  expect(requests('delete')).toEqual([]);
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('button', { name: 'Delete Document' }).click();
  await eventually(() => requests('delete')).toEqual([{ doc_id: 'board.manual' }]);
});

test('a desktop window is offered nothing for boards; what only reached the projects is not called a download', async () => {
  await page.click('#docTabServer');
  const tools = page.locator('#dlSkillsToolsBox li');
  expect(await tools.count()).toBe(1);
  await tools.getByRole('button').click();
  await page.getByText('Synced the latest skills, tools, and versioned documents to all projects.').waitFor();
});
