/*
 * Drives the shared key handling in a real browser without any server: requests to two invented
 * origins are answered from strings, one page standing for the window and one for the hub in its
 * frame. The browser is shared, while each test gets a new page. Keys enter through Playwright's
 * keyboard, and what became of them is read from the log that the host script keeps, by polling,
 * because the frame's messages arrive in their own time.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import embeddedEntry from '../../src/shared/keymap/embeddedEntry?script';
import hostPage from './hostPage?script';

const WINDOW = 'http://window.test';
const HUB = 'http://hub.test';
const FIELDS = '<input><textarea class="xterm-helper-textarea"></textarea>';
/**
 * The last test opens this same address outside a frame, so the lack of a parent is all that
 * differs there.
 */
const hubAddress = `${HUB}/?embed=1&keybindingParentOrigin=${encodeURIComponent(WINDOW)}`;

let browser: Browser;
let page: Page;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findBrowser() });
});
afterAll(() => browser?.close());

beforeEach(async () => {
  page = await browser.newPage();
  // Both origins must be routed before the visit, since loading the window loads the frame too.
  await serve(WINDOW, `${FIELDS}<iframe src="${hubAddress}"></iframe><script>${hostPage}</script>`);
  await serve(HUB, `${FIELDS}<script>${embeddedEntry}</script>`);
  await page.goto(WINDOW);
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => page.close();
});

const serve = (origin: string, body: string) =>
  page.route(`${origin}/**`, (route) => route.fulfill({ contentType: 'text/html', body }));
const logged = () => expect.poll(() => page.evaluate('script.log'));
const hub = () => page.frameLocator('iframe');

async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

it('commands run from a terminal and from text fields, which keep their own keys', async () => {
  await page.locator('textarea').focus();
  await press('Control+k', 'Control+s', 'a');
  const field = page.locator('input');
  await field.focus();
  // The field holds "aB" when Control+a selects it, so "c" replaces both letters. Had the keymap
  // taken Control+a, the field would end as "aBc".
  await press('a', 'Shift+B', 'Control+a', 'Control+b', 'c', 'Control+Shift+U');
  expect(await field.inputValue()).toBe('c');
  await logged().toEqual([
    '(Ctrl+K) was pressed. Waiting for second key of chord...',
    'workbench.action.openKeybindings',
    'workbench.action.toggleSidebarVisibility',
    'workbench.action.output.toggleOutput',
  ]);
});

it('commands run from the hub page in its frame, until the window turns them off', async () => {
  // Waits for the promise in the page; keys pressed earlier could reach a frame that has no
  // bindings yet.
  await page.evaluate('script.frameIsReady');
  const field = hub().locator('input');
  await field.focus();
  await press('x', 'Control+b', 'Control+k', 'y');
  const before = [
    'frame: workbench.action.toggleSidebarVisibility',
    'frame: (Ctrl+K) was pressed. Waiting for second key of chord...',
    'frame: (Ctrl+K, Y) is not a bound command.',
  ];
  await logged().toEqual(before);

  await page.evaluate(`script.configureFrame({ enabled: true, overrides: { 'autopilot.toggle': 'f7' } })`);
  // This message would turn the keys off, so the F7 that still works shows that the frame ignored
  // it.
  await field.evaluate(sendConfigurationToItself);
  await press('F7');
  await logged().toEqual([...before, 'frame: autopilot.toggle']);

  await page.evaluate('script.configureFrame({ enabled: false })');
  await press('Control+b', 'z');
  expect(await field.inputValue()).toBe('xz');
  await logged().toHaveLength(before.length + 1);
});

it('a hub page that stands alone keeps its keys', async () => {
  await page.goto(hubAddress);
  await page.locator('input').focus();
  await page.evaluate(() =>
    addEventListener('keydown', ({ key, defaultPrevented }) => {
      // "b false" means that Control+b reached the end of its way with nobody having cancelled it.
      document.title = `${key} ${defaultPrevented}`;
    }),
  );
  await press('Control+b');
  expect(await page.title()).toBe('b false');
});

/** Runs in the frame, which must listen to its parent only. */
function sendConfigurationToItself() {
  // Playwright sends this function to the frame as text, so it can use nothing from this module.
  return new Promise<void>((resolve) => {
    addEventListener('message', () => resolve(), { once: true });
    postMessage({ type: 'keymap-configuration', isMac: false, enabled: false }, '*');
  });
}
