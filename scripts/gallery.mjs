// Draws a gallery page and saves its picture:
//   node scripts/gallery.mjs src/ui/gallery/blocks.tsx out.png [1520x940] [page query, such as "?lang=zh-TW"] [what to press …]
// An element marked data-force="hover" (or "active", "focus") is drawn in that state.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';

const [entry, picture, size = '1520x940', query = '', ...presses] = process.argv.slice(2);
const [width, height] = size.split('x').map(Number);
const folder = mkdtempSync(join(tmpdir(), 'gallery-'));

await build({
  entryPoints: [entry],
  outfile: join(folder, 'page.js'),
  bundle: true,
  format: 'iife',
  jsx: 'automatic',
  loader: { '.woff2': 'file', '.woff': 'empty' },
  logLevel: 'warning',
});
writeFileSync(
  join(folder, 'index.html'),
  '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css"><div id="root"></div><script src="page.js"></script>',
);

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
try {
  const page = await browser.newPage({ viewport: { width, height } });
  page.on('pageerror', (error) => console.error(error));
  page.on('console', (message) => /React DevTools/.test(message.text()) || console.log(message.text()));
  await page.goto(pathToFileURL(join(folder, 'index.html')).href + query);
  await forceStates(page);
  await page.evaluate(() => document.fonts.ready);
  for (const selector of presses) await page.click(selector);
  await page.waitForTimeout(600);
  await page.screenshot({ path: picture });
} finally {
  await browser.close();
  rmSync(folder, { recursive: true });
}

async function forceStates(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('DOM.enable');
  await session.send('CSS.enable');
  const { root } = await session.send('DOM.getDocument', { depth: -1 });
  const { nodeIds } = await session.send('DOM.querySelectorAll', {
    nodeId: root.nodeId,
    selector: '[data-force]',
  });
  for (const nodeId of nodeIds) {
    const { attributes } = await session.send('DOM.getAttributes', { nodeId });
    const state = attributes[attributes.indexOf('data-force') + 1];
    const forcedPseudoClasses = { active: ['hover', 'active'], focus: ['focus', 'focus-visible'] }[state] ?? [
      state,
    ];
    await session.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses });
  }
}
