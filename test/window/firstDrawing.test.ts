/*
 * Measures the parts of the frame while the page's script is held back, lets the script go on, and
 * expects the same rectangles once the workbench has drawn its buttons.
 */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium, type Route } from 'playwright-core';
import { expect, test } from 'vitest';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { repoRoot } from '../shell/application';

const PARTS = [
  '.top-bar',
  '.persona-icon',
  '.sidebar',
  '.sidebar-hub',
  '.terminal-sheet-empty',
  '.status-bar',
];

test('the frame stands before the window’s script has been loaded, where the workbench then draws it', async () => {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    const page = await browser.newPage();
    // The handler hands the route over without answering it, so main.js stays pending until the
    // test continues it.
    const script = new Promise<Route>((resolve) => {
      void page.route(/main\.js$/, resolve);
    });
    const places = () =>
      Promise.all(
        PARTS.map((part) =>
          page.locator(part).evaluate((element) => element.getBoundingClientRect().toJSON()),
        ),
      );
    const address = pathToFileURL(join(repoRoot, 'dist/window/index.html')).href;
    // The load event would wait for the held script, so the navigation is taken as done when the
    // response arrives.
    await page.goto(`${address}?persona=kest-desktop`, { waitUntil: 'commit' });
    const first = await places();
    expect(await page.locator('body').innerText()).toBe('');
    await (await script).continue();
    await page.locator('.top-bar button').first().waitFor();
    expect(await places()).toEqual(first);
  } finally {
    await browser.close();
  }
});
