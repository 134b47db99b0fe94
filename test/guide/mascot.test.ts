/*
 * Opens a gallery of mascot pictures in a browser and checks which parts move, how a variant gives
 * way to another, and that pictures keep their names apart. One page serves all the tests, with
 * its clock paused before loading, so its timers advance only when a test runs them. The
 * reduced-motion test stands last because its setting stays on the page.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildGalleryPage } from '../../scripts/galleryPage.mjs';
import { findBrowser } from '../../src/core/desktop/browser/machine';
import { MOTIONS } from '../../src/window/identity/mascot/motions';
import { PELM_MASCOT_VARIANTS } from '../../src/window/identity/mascot/variants';

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const gallery = await buildGalleryPage('src/window/identity/gallery/mascots.tsx');
  browser = await chromium.launch({ executablePath: findBrowser() });
  // Few of the pictures are in sight, so few are drawn.
  page = await browser.newPage({ viewport: { width: 200, height: 100 } });
  // The clock has to be in place before the page loads, or the page's own timers would run on real
  // time.
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  await page.goto(gallery.url);
  gallery.remove();
});
afterAll(() => browser?.close());

/** The names of the parts that move in a variant's first picture. */
const movingParts = (id: string) =>
  page
    .getByTestId(id)
    .locator('svg')
    .first()
    .evaluate((picture, variant) => {
      const names = picture
        .getAnimations({ subtree: true })
        .map((one) => (one as CSSAnimation).animationName);
      // What follows the variant is the part: a name ending in "-running-trip-puff" gives "puff".
      // The set folds names that several elements share, and sorting lets a test compare the whole
      // list.
      return [...new Set(names.map((name) => name.split(`-${variant}-`)[1]))].sort();
    }, id);

test('an idle mascot yawns after a while, and keys and presses switch it', async () => {
  const mascot = page.getByTestId('playful').getByRole('button');
  const shown = () => expect.poll(() => mascot.getAttribute('data-pelm-variant'));
  await shown().toBe('idle');
  await page.clock.runFor(25_000);
  await shown().toBe('idle-yawn');
  await mascot.press('Space');
  await shown().toBe('idle');
  await mascot.dispatchEvent('click');
  await shown().toBe('idle-yawn');
});

test('every motion finds its part, and pictures share no name', async () => {
  for (const { id } of PELM_MASCOT_VARIANTS) {
    // Motions without "at", or with an empty one, are not looked for.
    const meant = Object.entries(MOTIONS[id]).filter(([, { at = {} }]) => Object.keys(at).length > 0);
    // More parts may move than are listed; only a missing one fails, with the variant's id in the
    // message.
    expect(await movingParts(id), id).toEqual(expect.arrayContaining(meant.map(([name]) => name)));
  }
  const ids = await page.locator('linearGradient').evaluateAll((all) => all.map(({ id }) => id));
  expect(new Set(ids).size).toBe(ids.length);
});

test('with reduced motion the figure stands still, while faces and small things play on', async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  for (const id of ['idle', 'running', 'success-flip', 'fail', 'deploying', 'syncing', 'reconnecting']) {
    expect(await movingParts(id), id).toEqual([]);
  }
  expect(await movingParts('running-trip')).toEqual(['face-dizzy', 'face-run', 'puff', 'stars']);
});
