/*
 * Shows sample sessions in panes of different widths and checks which tools and answers each
 * offers and where the keyboard focus ends up. The page records requests in asked, which is
 * emptied before each test. Everything else carries over, such as the narrowed pane 11 and the
 * replaced window.open, as all tests use one page.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { buildGalleryPage } from '../../scripts/galleryPage.mjs';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { PATIENCE } from '../shell/application';

// Panes of several widths with sample sessions, in a real page.

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const gallery = await buildGalleryPage('src/window/terminals/gallery/panes.tsx');
  browser = await chromium.launch({ executablePath: findBrowser() });
  page = await browser.newPage({ viewport: { width: 1420, height: 940 } });
  await page.goto(gallery.url);
  gallery.remove();
  // The terminals draw after the page has loaded, so the tests wait for the first rows of text.
  await page.locator('.xterm-rows').first().waitFor(PATIENCE);
});
afterAll(() => browser?.close());

beforeEach(() => page.evaluate('asked.length = 0'));

const asked = () => page.evaluate<string[]>('asked');
const pane = (number: number) => page.locator(`[data-session-id="pane-${number}"]`);
/**
 * Hidden tools stay in the document, so the visible children alone tell what a pane offers at its
 * width.
 */
const toolsOf = (number: number) =>
  pane(number)
    .locator('.pane-tools > :visible')
    .evaluateAll((tools) => tools.map((tool) => tool.getAttribute('aria-label')));
/**
 * A missing box gives NaN, which is less than nothing, so the comparison fails instead of passing
 * unnoticed.
 */
const right = (box: { x: number; width: number } | null) => (box ? box.x + box.width : Number.NaN);
const focusedPane = () =>
  page.evaluate(() => document.activeElement?.closest<HTMLElement>('[data-session-id]')?.dataset.sessionId);

test('each agent has the tools that it understands', async () => {
  const shell = pane(9);
  expect(await toolsOf(9)).toEqual([
    'Search in terminal (xterm search)',
    'Run agent command in terminal',
    'Restart terminal & agent',
    'Close terminal session',
  ]);
  await shell.getByRole('button', { name: 'Run agent command' }).click();
  // The button is called by what it passes on: the recorded true stands for a restart that
  // continues, while the menu in the next test records false.
  await pane(0).getByRole('button', { name: '--continue' }).click();
  expect(await asked()).toEqual([
    'handleLaunchAgentInSession pane-9 claude',
    'handleRestartSession pane-0 true',
  ]);
});

test('a narrow pane that asks keeps the answers and folds its tools', async () => {
  expect(await toolsOf(3)).toEqual(['Actions']);
  await pane(3).getByRole('button', { name: 'Actions' }).click();
  // The keys walk the folded menu to the restart without --continue. Denying afterwards must leave
  // the focus in the same pane.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await pane(3).getByRole('button', { name: 'Deny' }).click();
  expect(await asked()).toEqual(['handleRestartSession pane-3 false', 'answerPermission pane-3 deny']);
  expect(await focusedPane()).toBe('pane-3');
});

test('narrow panes keep their answers and tools whole, in a goal run too', async () => {
  // In a goal run the tools need more room than the narrowest panes that show them otherwise.
  await pane(11).evaluate(({ parentElement }) => parentElement?.style.setProperty('width', '340px'));
  for (const number of [10, 11, 12]) {
    const header = await pane(number).locator('.pane-header').boundingBox();
    for (const name of ['Approve', 'Deny', 'Actions']) {
      // A button that sticks out of its header would be cut off, so right edges are compared, with
      // the name and pane in the message.
      const button = await pane(number).getByRole('button', { name, exact: true }).boundingBox();
      expect(right(button), `${name} in pane ${number}`).toBeLessThan(right(header));
    }
  }
});

test('a question that only its terminal answers has one button, which leads there', async () => {
  expect(
    await pane(13)
      .getByRole('button', { name: /Approve|Deny/ })
      .count(),
  ).toBe(0);
  await pane(13).getByRole('button', { name: 'Answer' }).click();
  // The button moves the focus into the pane and sends no answer, so the record stays empty.
  expect([await focusedPane(), await asked()]).toEqual(['pane-13', []]);
});

test('no header is higher than another, whatever its session does', async () => {
  const heights = await page
    .locator('.pane-header')
    .evaluateAll((headers) => headers.map((header) => header.getBoundingClientRect().height));
  // The set keeps distinct heights: 56 and 36 must both occur, and a session state that stretched
  // its header would add a third.
  expect(new Set(heights)).toEqual(new Set([56, 36]));
});

test('a name is changed in its place, and a field in use keeps the keyboard', async () => {
  await pane(1).locator('.pane-name').dblclick();
  // Gives the terminal time to take the focus back, if it were to. The text is then typed at
  // whatever has the focus, not at a field looked up by the test, so a stolen focus would lose the
  // name.
  await page.waitForTimeout(150);
  await page.keyboard.type(' offsets ');
  await page.keyboard.press('Enter');
  expect(await asked()).toEqual(['handleRenameSession pane-1 offsets']);
});

test('addresses in the output open in the browser, and words say where they lead', async () => {
  // Records the address instead of opening a window.
  await page.evaluate('window.open = (address) => asked.push(address)');
  const link = async (text: string) => {
    const word = pane(8).locator('.xterm-rows').getByText(text);
    await word.hover({ force: true });
    // The terminal recognises a link under the resting pointer, so the click comes a moment after
    // the hover.
    await page.waitForTimeout(100);
    await word.click({ force: true });
  };
  await link('http://localhost:8080');
  await link('report');
  expect(await asked()).toEqual(['http://localhost:8080', 'https://report.test/']);
  // The word report does not show its target, so the title of the terminal has to name it.
  expect(await pane(8).locator('.terminal-host').getAttribute('title')).toBe('https://report.test/');
});
