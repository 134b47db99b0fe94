/*
 * Opens the window's page from disk in an ordinary browser, without the application around it.
 * Each test gets its own page with a saved workspace of two terminals, waits until the active one
 * has drawn, and then uses terminals, settings or a screen that is loaded later.
 */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { repoRoot } from '../shell/application';

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() });
});
afterAll(() => browser?.close());

const session = (id: string) => ({ id, title: id, agentType: 'shell', cwd: '.', createdAt: 0 });
/**
 * Two panes side by side with b active, so typed keys belong to b and a has to stay untouched.
 */
const saved = {
  version: 1,
  layoutMode: 'split-2',
  activeSessionId: 'b',
  visiblePaneIds: ['a', 'b'],
  sessions: [session('a'), session('b')],
};

const textOf = (page: Page, id: string) => page.locator(`[data-session-id="${id}"] .xterm-rows`).innerText();

/** The first request for what is `missing` fails. */
async function openWindow(missing?: RegExp): Promise<Page> {
  const page = await browser.newPage();
  // One request is aborted and the next goes through, so a second attempt can succeed.
  if (missing) await page.route(missing, (route) => route.abort(), { times: 1 });
  // Runs before the page's own scripts, which find the workspace when they start. What is already
  // stored is kept.
  await page.addInitScript((workspace) => {
    localStorage['varnet.browser.workspace.v1'] ??= workspace;
  }, JSON.stringify(saved));
  await page.goto(pathToFileURL(join(repoRoot, 'dist/window/index.html')).href);
  await expect.poll(() => textOf(page, 'b')).toContain('[Browser Preview Mode]');
  return page;
}

test('the page runs in a plain browser, with terminals that echo and settings that stay', async () => {
  const page = await openWindow();
  await page.keyboard.type('ab\n');
  // The typed text has to appear after the prompt, followed by a fresh prompt.
  await expect.poll(() => textOf(page, 'b')).toMatch(/\$ ab\s+\$/);
  expect(await textOf(page, 'a')).not.toContain('ab');

  const stored = await page.evaluate(async () => {
    const { codingArea: core } = window as unknown as {
      codingArea: Record<string, (...args: unknown[]) => unknown>;
    };
    await core.updateSettingPath?.(['terminal', 'font_size'], 15);
    // A lone brace is not valid JSON. The refusal comes back as a result with ok false and does
    // not throw.
    const refused = await core.saveQuickActions?.('{');
    return { settings: await core.getSettings?.(), refused };
  });
  // The size is changed and cursor_style still has its value, so writing one path leaves its
  // neighbours alone.
  expect(stored).toMatchObject({
    settings: { settings: { terminal: { font_size: 15, cursor_style: 'block' } } },
    refused: { ok: false, error: expect.stringContaining('SyntaxError: ') },
  });
});

// A screen can fail by its own file or by one it shares with others; both must lead to the same
// notice.
test.each([
  ['whose own code', /VavSettingsView/],
  ['whose shared code', /part-chunk/],
])('a screen %s could not be loaded is told of, and comes with the next click', async (_, missing) => {
  const page = await openWindow(missing);
  await page.getByTestId('topbar-settings-btn').click();
  const notice = page.getByText('A part of the window could not be loaded.');
  await notice.waitFor();
  // The click on the notice loads the part again, and the search field proves that the screen has
  // come.
  await notice.click();
  await page.getByPlaceholder('Search settings or key path').waitFor();
});
