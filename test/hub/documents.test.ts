/*
 * Drives the document dialog in a browser against a running hub service. The tests share one hub
 * and one page up to the last, so their order counts: the import test leaves a document behind
 * that the delete test then removes, and views and dialogs stay as the test before left them. A
 * listener notes each request of that page in `asked`, which lets a test prove that nothing was
 * sent. The last test takes a second page, because it alters an answer of the service.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventually, HubService } from './hubService';

// The dialog of the document library, over the real library of a new installation.

let hub: HubService;
let page: Page;
/** What the page has asked of the library, as path and what was sent along. */
const asked: [string, Record<string, unknown>][] = [];

beforeAll(async () => {
  hub = await HubService.start();
  page = await hub.newPage();
  // The listener stands before `goto`, so the first requests of the page are noted as well.
  // Requests outside the library are kept too, under their full path, and so do not match a short
  // name such as `verify`.
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url());
    // A request without a body gives null here, and its query parameters are taken instead.
    const sent = request.postDataJSON() ?? Object.fromEntries(searchParams);
    asked.push([pathname.replace('/api/doc-library/', ''), sent]);
  });
  await page.goto(`${hub.address}?persona=kest-desktop`);
  await page.click('#btnOpenDownloads');
});
// `hub` is still undefined if the start failed, and the `?.` keeps that first error from being
// followed by a second one.
afterAll(() => hub?.end());

/**
 * The inner `asked` is the path of one entry and hides the list of the same name.
 */
const requests = (path: string) => asked.filter(([asked]) => asked === path).map(([, sent]) => sent);

const row = (text: string) => page.locator('.document-row', { hasText: text });

test('the documents are there from the start, with their sections', async () => {
  await row('Desktop applications').getByRole('button', { name: 'Outline' }).click();
  await page.locator('.document-sections button').first().click();
  await eventually(() => page.innerText('.document-content')).toContain('# Desktop applications');
  expect(await row('phyBOARD').count()).toBe(0);
});

test('the list is the persona’s own until all are wanted', async () => {
  await page.click('#docNavAll');
  // `count` does not wait. Waiting for a row that must come makes sure that the list is drawn
  // before the absence of another is checked.
  await row('GPIO').waitFor();
  expect(await row('phyBOARD').count()).toBe(0);
  await page.check('#chkDocLibAllPersonas');
  await row('phyBOARD-AM64x, boot images').waitFor();
  expect(await page.innerText('#docLibScopeBadge')).toBe('All Personas');
});

test('only a document that passes the checks can be imported', async () => {
  await page.click('#btnDocImportOpen');
  await page.click('#btnDocVerifyImport');
  await page.getByText('Select a Markdown file or enter a local path first.').waitFor();
  // The empty list shows that the page itself turned the attempt down, without asking the service.
  expect(requests('verify')).toEqual([]);

  const choose = (text: string, encoding: BufferEncoding = 'utf8') =>
    page.setInputFiles('#inpDocImportFile', {
      name: 'a.md',
      mimeType: 'text/markdown',
      buffer: Buffer.from(text, encoding),
    });
  // The file is deleted between choosing and checking, so the page holds a choice that it can no
  // longer read.
  const gone = join(hub.addFolder('notes', { 'gone.md': '# Gone' }), 'gone.md');
  await page.setInputFiles('#inpDocImportFile', gone);
  rmSync(gone);
  await page.click('#btnDocVerifyImport');
  await page.getByText('could not be found').waitFor();

  // In Latin-1 the `µ` is one byte, B5, which cannot begin a character in UTF-8, so decoding has
  // to fail.
  await choose('# Draws 250 µA', 'latin1');
  await page.click('#btnDocVerifyImport');
  await page.getByText('a.md is not a Markdown file in UTF-8.').waitFor();

  await choose(' ');
  await page.click('#btnDocVerifyImport');
  await page.getByText('The document has no text.').waitFor();
  expect(await page.locator('#btnDocCommitImport').count()).toBe(0);
  // A good document after three bad ones shows that an earlier refusal does not stick. The delete
  // test needs the `imported.good` row that comes of it.
  await choose('# Good');
  await page.click('#btnDocVerifyImport');
  await page.click('#btnDocCommitImport');
  await row('imported.good').waitFor();
});

test('a document is deleted by the button, not by a press beside the question', async () => {
  const question = page.locator('#docDeleteConfirmDialog');
  await row('imported.good').getByRole('button', { name: 'Delete', exact: true }).click();
  // The point lies in the corner of the page, outside the question, which must stay open.
  await page.mouse.click(5, 5);
  expect(await question.isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  await eventually(() => question.count()).toBe(0);
  // This has to be checked before the real deletion below, which sends a request of its own.
  expect(requests('delete')).toEqual([]);
  await row('imported.good').getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('button', { name: 'Delete Document' }).click();
  await eventually(() => row('imported.good').count()).toBe(0);
});

test('a desktop window is offered nothing for boards; what only reached the projects is not called a download', async () => {
  await page.click('#docTabServer');
  const tools = page.locator('#dlSkillsToolsBox li');
  expect(await tools.count()).toBe(1);
  await tools.getByRole('button').click();
  await page.getByText('Synced the latest skills, tools, and versioned documents to all projects.').waitFor();
});

test('what cannot be drawn says so inside its dialog, and the page around it stays', async () => {
  const other = await hub.newPage();
  // The real answer is passed on with one change: an object stands where the description of the
  // first skill belongs, and that cannot be drawn. The route is set before `goto` so that the
  // first loading of the projects is caught.
  await other.route('**/api/projects*', async (route) => {
    const answer = await route.fetch();
    const payload = await answer.json();
    payload.catalog.skills_and_tools[0].description = { en: 'a skill' };
    await route.fulfill({ json: payload });
  });
  await other.goto(hub.address);
  await other.click('#btnOpenDownloads');
  await other.click('#docTabServer');
  await other.locator('#downloadsDialog').getByText('This part could not be shown.').waitFor();
  await other.keyboard.press('Escape');
  // Filling waits for a field that can be used, so this fails if the error took down the page or
  // left the dialog in the way.
  await other.getByPlaceholder('Filter projects').fill('a');
});
