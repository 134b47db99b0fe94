/*
 * Compares the inner height of the page with the height of its window as the display reports it,
 * so that a bar above the page would show as a difference. When root runs the tests, the
 * application is started with another user's rights, and the test is skipped if that user cannot
 * start it.
 */
import { spawnSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { openTestDisplay } from '../support/testDisplay';
import { Application, PATIENCE, repoRoot } from './application';

// Root's browser runs with switches that hide its warnings from all other tests.
const NOBODY = { uid: 65534, gid: 65534 };
const user = process.getuid?.() === 0 ? NOBODY : undefined;

const canStart = () =>
  !user ||
  spawnSync('unshare', ['--user', process.execPath, '--check', `${repoRoot}/scripts/start.mjs`], user)
    .status === 0;

test('an ordinary user gets a page that fills its window, with no warning bar', async ({ skip }) => {
  skip(!canStart(), 'Only root can read the sources here, or the browser may have no sandbox.');
  const display = await openTestDisplay();
  const application = new Application({ DISPLAY: process.env.DISPLAY ?? '' }, user);
  onTestFinished(async () => {
    await application.dispose();
    await display.close();
  });
  await application.launch();
  const page = await application.page('kest-arm');
  await page.getByTestId('statusbar-guides-btn').waitFor(PATIENCE);
  const geometry = await display.input('getactivewindow', 'getwindowgeometry');
  // A geometry that ends in `1280x800` gives 800. Without a match this is NaN, which equals no
  // page height.
  const height = Number(/x(\d+)$/.exec(geometry)?.[1]);
  expect(await page.evaluate('innerHeight')).toBe(height);
});
