/*
 * Starts the real application on a test display and ends its parts from outside: the core, the
 * browser, the window or the display. The tests then check whether the browser comes back or the
 * whole application goes. Every test gets a fresh `Application`, while the display is shared,
 * except where a test closes one of its own.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Application } from '../shell/application';
import { openTestDisplay, type TestDisplay } from '../support/testDisplay';

let display: TestDisplay;
let application: Application;
beforeAll(async () => {
  display = await openTestDisplay();
});
beforeEach(() => {
  application = new Application({ DISPLAY: process.env.DISPLAY ?? '' });
});
afterEach(() => application.dispose());
afterAll(() => display.close());

const findWindow = () => display.findWindow('--class', 'Pelm');

test('a browser with real windows ends with the program that started it', async () => {
  const core = await application.launch();
  await application.page('kest-arm');
  expect(await findWindow()).toMatch(/^\d+$/);
  // SIGKILL leaves the core no chance to clean up, so the browser has to notice by other means
  // that its parent is gone.
  core.kill('SIGKILL');
  await application.ended();
});

test('a browser that other programs end comes back each time, and neither core nor backend is called "node"', async () => {
  const core = await application.launch();
  await application.page('kest-arm');
  // Linux keeps at most 15 characters of a process name in `comm`; `pelm-backend` has 12 and is
  // read whole.
  const names = application.processes().map((pid) => readFileSync(`/proc/${pid}/comm`, 'utf8').trim());
  expect(names).toEqual(expect.arrayContaining(['pelm', 'pelm-backend']));
  for (let times = 0; times < 4; times++) {
    await application.killBrowser('SIGTERM');
    await application.openingPage('kest-arm');
  }
  // While it comes back, too.
  await application.killBrowser('SIGTERM');
  // Waits merely for the new process and not for its page, so the signal hits the browser while it
  // is still starting.
  process.kill(await vi.waitUntil(() => application.browserProcess()), 'SIGTERM');
  await application.page('kest-arm');

  // Closing the window is the user's way out: the core exits with code 0 and no signal, and
  // nothing is started again.
  await display.input('key', '--window', await findWindow(), 'alt+F4');
  expect(await once(core, 'exit')).toEqual([0, null]);
  await application.ended();
});

test('a window comes back to its place when the browser fails, but not for ever', async () => {
  // A browser that was started again has a new window id, so that line is removed and only
  // position, size and screen are compared.
  const place = async () =>
    (await display.input('getwindowgeometry', '--shell', await findWindow())).replace(/WINDOW=.*/, '');

  await application.launch();
  const page = await application.page('kest-arm');
  await display.input('windowmove', '--sync', await findWindow(), '12', '34');
  // The pointer leaves the window's frame for the page, by which the core learns of the new place before it answers.
  await page.evaluate(`document.addEventListener('mouseenter', () => {
    window.answered = codingArea.getWindowPersona();
  })`);
  await display.input('mousemove', '500', '10', 'mousemove', '--sync', '500', '500');
  await expect.poll(() => page.evaluate('window.answered')).toBe('kest-arm');
  const before = await place();
  // Only failures within a minute are too many, and a page can take long to load.
  await application.killBrowser();
  await application.openingPage('kest-arm');
  await expect.poll(place).toBe(before);
  expect(application.complaints).toContain('[Browser] Ended (SIGKILL) and is started again');

  // The window comes back once more after this failure, and the next one ends the application.
  await application.killBrowser();
  await application.openingPage('kest-arm');
  await application.killBrowser();
  await application.ended();
});

test('without its screen the application ends', async () => {
  // Opening a display changes `DISPLAY` in the environment. The new value goes to the application
  // of this test, and the old one is put back at once for the shared display.
  const { DISPLAY } = process.env;
  const own = await openTestDisplay();
  const gone = new Application({ DISPLAY: process.env.DISPLAY ?? '' });
  process.env.DISPLAY = DISPLAY;
  await gone.launch();
  await gone.page('kest-arm');
  await own.close();
  await gone.ended();
  await gone.dispose();
});
