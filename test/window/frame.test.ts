/*
 * Runs the window's frame in a browser page built from the gallery, where sample code records
 * requests in log.asked and drawn sessions in log.drawn, and pushStatus plays the part of the
 * core. The tests share one page: the record of requests is emptied before each test, but session
 * states, the size of the window and the clock carry over. Tests that change a status or open a
 * panel therefore put it back where a later one depends on it. The last test replaces the whole
 * document and has to stay last.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { buildGalleryPage } from '../../scripts/galleryPage.mjs';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import dialogLightDismiss from '../../src/ui/layers/dialogLightDismiss?script';

// The frame with sample data in a real page, with real pointer and keys.

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const gallery = await buildGalleryPage('src/window/frame/gallery/workspace.tsx');
  browser = await chromium.launch({ executablePath: findBrowser() });
  page = await browser.newPage({ viewport: { width: 1520, height: 940 } });
  await page.goto(gallery.url);
  // The page has loaded by now, so the files built for it can go.
  gallery.remove();
});
afterAll(() => browser?.close());

// Setting the length empties the array that the page goes on writing to; a new array would not be
// seen by code that holds the old one.
beforeEach(() => page.evaluate('log.asked.length = 0'));

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const asked = () => page.evaluate<string[]>('log.asked');
/**
 * Prefers the aria-label and falls back to the text, so buttons with only an icon can be named as
 * well.
 */
const focusedName = () =>
  page.evaluate(
    () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent,
  );
/** What lasts only for a moment stays until `page.clock.resume()`. */
const stopClock = async () => page.clock.pauseAt(await page.evaluate<number>('Date.now() + 60_000'));

test('a status push draws the marks of its session, and nothing else of the window', async () => {
  // Those out of sight come one by one, also while somebody goes on pressing.
  await expect.poll(() => page.evaluate('document.body.click(), new Set(log.drawn).size')).toBe(6);
  const changed = await page.evaluate(async () => {
    const page = globalThis as unknown as {
      log: { drawn: string[] };
      pushStatus: (id: string, status: string) => void;
    };
    // Collects the session of each changed node by its nearest card. Changes outside a card give
    // undefined, which is filtered from the result.
    const cards = new Set<string | undefined>();
    new MutationObserver((changes) => {
      for (const { target } of changes) {
        const element = target instanceof Element ? target : target.parentElement;
        cards.add(element?.closest<HTMLElement>('[data-session-id]')?.dataset.sessionId);
      }
    }).observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
    // Emptied right before the push, so drawings from the loading of the page do not count.
    page.log.drawn.length = 0;
    page.pushStatus('boot-layout-offsets', 'completed');
    // Waits for the first change, then 100 ms more, so that a card drawn late by mistake would
    // still be recorded.
    while (cards.size === 0) await new Promise(requestAnimationFrame);
    await new Promise((resolve) => setTimeout(resolve, 100));
    return { drawn: [...new Set(page.log.drawn)], cards: [...cards].filter(Boolean) };
  });
  expect(changed).toEqual({ drawn: ['boot-layout-offsets'], cards: ['boot-layout-offsets'] });
});

test('a menu is walked with the arrow keys and gives the focus back', async () => {
  await button('Application menu').click();
  await page.keyboard.press('ArrowDown');
  expect(await focusedName()).toContain('Settings');
  await page.keyboard.press('End');
  expect(await focusedName()).toContain('Open pelm-desktop Window');
  await page.keyboard.press('Enter');
  // The choice is recorded as a request; the gallery opens no second window.
  expect(await asked()).toEqual(['window kest-desktop']);
  await button('Application menu').click();
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('menu').count()).toBe(0);
  await expect.poll(focusedName).toBe('Application menu');
});

test('a bar button unfolds its name when the pointer rests, not before', async () => {
  const dashboard = page.getByTestId('topbar-dashboard-btn');
  await page.clock.install({ time: 0 });
  // With the clock standing, the rest of the pointer is measured exactly: after 499 ms the name is
  // still folded, and one more millisecond makes the 500 that unfold it.
  await page.clock.pauseAt(60_000);
  await dashboard.hover();
  await page.clock.runFor(499);
  expect(await dashboard.getAttribute('data-nav-expanded')).toBe('false');
  await page.clock.runFor(1);
  await expect.poll(() => dashboard.getAttribute('data-nav-expanded')).toBe('true');
  await page.clock.resume();
  await dashboard.click();
  expect(await dashboard.getAttribute('data-nav-expanded')).toBe('false');
  expect(await asked()).toEqual(['dashboard']);
});

test('a question is answered once, however often the button is pressed', async () => {
  await stopClock();
  // Time stands still between the two presses, so the second meets a question that is already
  // being answered. One request is recorded, and Deny is locked along with Approve until the clock
  // goes on.
  await button('Approve').dblclick();
  expect(await asked()).toEqual(['answer gateway-telemetry approve']);
  expect(await button('Deny').isDisabled()).toBe(true);
  await page.clock.resume();
  await expect.poll(() => button('Deny').isEnabled()).toBe(true);
});

test('who has waited longest for a permission is said once a request, and nobody in a goal', async () => {
  const spoken = page.locator('.status-bar > [role="status"]');
  const heard: string[] = [];
  // Makes a function of the test callable from the page, so each announcement reaches heard at
  // once, even if the region is emptied again before a poll could read it.
  await page.exposeFunction('hear', (text: string) => heard.push(text));
  await spoken.evaluate((region) => {
    const { hear } = globalThis as unknown as { hear: (text: string | null) => void };
    // An emptied region is no announcement and is passed over.
    const notice = () => region.textContent && hear(region.textContent);
    new MutationObserver(notice).observe(region, { childList: true, characterData: true, subtree: true });
  });
  // The prompt number tells requests of one session apart: the same number again is the same
  // request, a higher one is new.
  const asks = (id: string, prompt: number) =>
    page.evaluate(`pushStatus('${id}', 'waiting_permission', ${prompt})`);
  const goesOn = (id: string) => page.evaluate(`pushStatus('${id}', 'running')`);
  const hears = (...names: string[]) =>
    expect.poll(() => heard).toEqual(names.map((name) => `Needs Permission: ${name}`));
  // The first session asks earliest and is still not announced, which is the case of the goal in
  // the title; touch-latency is heard instead.
  await asks('boot-layout-offsets', 1);
  await asks('touch-latency', 1);
  await hears('touch-latency');
  await asks('i18n-strings', 1);
  // Repeats request 1, so it is neither said again nor moved back in the queue. When touch-latency
  // goes on, i18n-strings has waited longer than #1 and is next.
  await asks('touch-latency', 1);
  await asks('#1', 1);
  await goesOn('touch-latency');
  await hears('touch-latency', 'i18n-strings');
  // A new request starts the waiting anew: i18n-strings falls behind #1, which is now announced.
  await asks('i18n-strings', 2);
  await hears('touch-latency', 'i18n-strings', '#1');

  // With the end of a dialog all that stands behind it is new to a screen reader.
  await stopClock();
  // An announcement is taken out of the region after a while, here within 2000 ms.
  await page.clock.runFor(2000);
  await expect.poll(() => spoken.textContent()).toBe('');
  await page.evaluate("document.body.appendChild(document.createElement('dialog')).showModal()");
  await goesOn('#1');
  await expect.poll(() => spoken.textContent()).toContain('i18n-strings');
  // While a modal dialog is open the text stays, even for 5000 ms. The countdown takes effect
  // after the dialog has gone, and 2000 ms are then enough.
  await page.clock.runFor(5000);
  expect(await spoken.textContent()).toContain('i18n-strings');
  await page.evaluate("document.querySelector('dialog:modal').remove()");
  await page.clock.runFor(2000);
  await expect.poll(() => spoken.textContent()).toBe('');
  await page.clock.resume();
  // Ends the requests still open, so the next test starts without them.
  for (const id of ['boot-layout-offsets', 'i18n-strings']) await goesOn(id);
});

test('a press that was meant for something else answers no question that comes up beneath it', async () => {
  const card = page.locator('.session-card[data-session-id="touch-latency"]');
  const approve = card.getByRole('button', { name: 'Approve' });
  await stopClock();
  // The second round sends a new request for the same card, which has to start the protection
  // again.
  for (const number of [1, 2]) {
    await page.evaluate(`pushStatus('touch-latency', 'waiting_permission', ${number})`);
    // Force skips Playwright's wait for an enabled button, so the press lands on the question in
    // the moment it appears. No request may come of it.
    await approve.click({ force: true });
    expect(await asked()).toEqual([]);
  }
  await page.clock.resume();
  await expect.poll(() => approve.isEnabled()).toBe(true);
  await stopClock();
  // A card above it grows.
  await page.evaluate("pushStatus('boot-layout-offsets', 'waiting_permission', 1)");
  // The growing card moves this button under a pointer that may have aimed at something else, so
  // it is locked again although its question is old.
  expect(await approve.isDisabled()).toBe(true);
  await page.clock.resume();
  await approve.click();
  expect(await asked()).toEqual(['answer touch-latency approve']);
  await page.evaluate("pushStatus('boot-layout-offsets', 'completed')");
  // Without a prompt number there is no request that could be answered from here, so the card
  // offers its terminal in place of Approve.
  await page.evaluate("pushStatus('touch-latency', 'waiting_permission')");
  await card.getByRole('button', { name: 'Open terminal' }).waitFor();
  expect(await approve.count()).toBe(0);
});

test('terminals and dock come back with the split that they had, in whichever order', async () => {
  const toggle = (panel: string) => page.locator('.status-bar').getByRole('button', { name: panel }).click();
  const dock = page.locator('.dock--bottom');
  const height = async () => (await dock.boundingBox())?.height ?? 0;
  await toggle('deploy');
  await expect.poll(height).toBeGreaterThan(150);
  const usual = await height();
  const { x = 0, y = 0 } = (await dock.boundingBox()) ?? {};
  await page.mouse.move(x + 300, y);
  await page.mouse.down();
  // The upper edge is pulled up by 60 pixels, in steps as a hand would do, and the dock has to
  // grow by the same 60.
  await page.mouse.move(x + 300, y - 60, { steps: 3 });
  await page.mouse.up();
  await expect.poll(height).toBe(usual + 60);
  // Hides the terminals, adds gui.sim, takes deploy away and back, and shows the terminals again.
  // The dragged height must survive this, and the line after the check closes both panels.
  for (const panel of ['terminals', 'gui.sim', 'deploy', 'deploy', 'terminals']) await toggle(panel);
  await expect.poll(height).toBe(usual + 60);
  for (const panel of ['gui.sim', 'deploy']) await toggle(panel);
});

test('a name is typed in its card; Escape and the old name change nothing', async () => {
  const name = button('touch-latency');
  const field = page.getByRole('textbox', { name: 'Rename…' });
  // Escape drops the text and an unchanged name asks for nothing, so of three rounds one is
  // recorded, with the outer spaces removed.
  for (const [text, key] of [
    ['other', 'Escape'],
    ['touch-latency', 'Enter'],
    [' touch delay ', 'Enter'],
  ] as const) {
    await name.dblclick();
    await field.fill(text);
    await field.press(key);
    expect(await field.count()).toBe(0);
  }
  expect(await asked()).toEqual(['rename touch-latency touch delay']);
});

test('a dialog starts in its first field, keeps what was typed and gives the focus back', async () => {
  await button('Settings for hmi-panel-line3').click();
  const name = page.getByLabel('Project name');
  expect(await name.evaluate((field) => field === document.activeElement)).toBe(true);
  await name.fill('taken');
  // The refused name keeps the dialog open with its text; Escape then closes it, and the focus
  // returns to the button that opened it.
  await name.press('Enter');
  await page.getByRole('alert').getByText('Another project has this name.').waitFor();
  expect(await name.inputValue()).toBe('taken');
  await page.keyboard.press('Escape');
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0);
  await expect.poll(focusedName).toBe('Settings for hmi-panel-line3');
});

test('the permission question stays whole in a narrow window', async () => {
  await page.setViewportSize({ width: 1024, height: 640 });
  const question = page.locator('.status-bar-permission');
  const bar = page.locator('.status-bar-facts');
  // When scrollWidth is no more than clientWidth, nothing in the bar is cut off. The toolchain
  // entry gives up its place for that.
  await expect.poll(() => bar.evaluate((row) => row.scrollWidth <= row.clientWidth)).toBe(true);
  expect(await question.innerText()).toContain('gateway-telemetry');
  expect(await page.locator('.status-bar-toolchain').isVisible()).toBe(false);
});

test('without the platform’s help a dialog closes only on a press that begins and ends outside', async () => {
  await page.setContent('<dialog style="width: 200px; height: 100px; margin: 100px">text</dialog>');
  // Without closedBy the browser appears to lack its own light dismiss, so the installed script
  // has to do the work.
  await page.evaluate(
    `delete HTMLDialogElement.prototype.closedBy; ${dialogLightDismiss};
     const dialog = document.querySelector('dialog'); dialog.showModal(); script.installDialogLightDismiss(dialog);`,
  );
  const isOpen = () => page.locator('dialog').evaluate((dialog: HTMLDialogElement) => dialog.open);
  // The dialog begins 100 pixels from the left and is a little over 200 wide, so 150 lies inside
  // it and 500 and 510 outside.
  const drag = async (from: number, to: number, mouse?: 'right') => {
    await page.mouse.move(from, 150);
    await page.mouse.down({ button: mouse });
    await page.mouse.move(to, 150);
    await page.mouse.up({ button: mouse });
    return isOpen();
  };
  // A press that starts inside, as when text is selected, or that ends inside leaves it open, and
  // so does the right button. A small slip from 500 to 510 still counts as outside.
  expect(await drag(150, 500)).toBe(true);
  expect(await drag(500, 150)).toBe(true);
  expect(await drag(500, 500, 'right')).toBe(true);
  expect(await drag(500, 510)).toBe(false);
});
