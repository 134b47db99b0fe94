// Draws a gallery page and saves its picture:
//   node scripts/gallery.mjs src/ui/gallery/blocks.tsx out.png [1520x940] [page query, such as "?lang=zh-TW"] [what to press …]
// An element marked data-force="hover" (or "active", "focus") is drawn in that state.
import { chromium } from 'playwright-core';
import { buildGalleryPage } from './galleryPage.mjs';

/**
 * The places count: to press something, both the size and the query must be given before it.
 */
const [entry, picture, size = '1520x940', query = '', ...presses] = process.argv.slice(2);
const [width, height] = size.split('x').map(Number);

const gallery = await buildGalleryPage(entry);
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
try {
  const page = await browser.newPage({ viewport: { width, height } });
  page.on('pageerror', (error) => console.error(error));
  page.on('console', (message) => /React DevTools/.test(message.text()) || console.log(message.text()));
  await page.goto(gallery.url + query);
  // The nodes to force exist once the page has loaded. An element that a press adds afterwards is
  // not forced.
  await forceStates(page);
  await page.evaluate(() => document.fonts.ready);
  for (const selector of presses) await page.click(selector);
  await page.waitForTimeout(600);
  await page.screenshot({ path: picture });
} finally {
  await browser.close();
  gallery.remove();
}

async function forceStates(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('DOM.enable');
  // The CSS domain refuses to start before the DOM domain is enabled.
  await session.send('CSS.enable');
  const { root } = await session.send('DOM.getDocument', { depth: -1 });
  const { nodeIds } = await session.send('DOM.querySelectorAll', {
    nodeId: root.nodeId,
    selector: '[data-force]',
  });
  for (const nodeId of nodeIds) {
    const { attributes } = await session.send('DOM.getAttributes', { nodeId });
    // The attributes come as one flat list of names and values: in ["class", "x", "data-force",
    // "hover"] the name is at 2 and its state at 3.
    const state = attributes[attributes.indexOf('data-force') + 1];
    // A pressed element is also hovered, and a focused one also shows its focus ring; any other
    // state, such as "hover", is forced alone.
    const forcedPseudoClasses = { active: ['hover', 'active'], focus: ['focus', 'focus-visible'] }[state] ?? [
      state,
    ];
    await session.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses });
  }
}
