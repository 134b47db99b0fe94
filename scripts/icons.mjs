// Draws the icon files of resources/ from the window's own drawings: node scripts/icons.mjs
import { mkdirSync, writeFileSync } from 'node:fs';
import { build } from 'esbuild';
import { chromium } from 'playwright-core';

/**
 * These modules are TypeScript, which `load` bundles before anything is drawn.
 */
const { buildPelmIconSvgMarkup } = await load('appIcon/markup.ts');
const { buildAnimatedPelmSvg } = await load('mascot/picture.ts');
const { PELM_MASCOT_VARIANTS } = await load('mascot/variants.ts');

const VARIANTS = ['base', 'arm', 'desktop', 'board-creator', 'server'];
const ICO_SIZES = [16, 32, 48, 256];

const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' });
const page = await browser.newPage();
mkdirSync('resources/icons', { recursive: true });
for (const variant of VARIANTS) {
  for (const tier of ['16', '32', 'full']) {
    const file = `resources/icons/${variant}-${tier}`;
    writeFileSync(`${file}.svg`, `${buildPelmIconSvgMarkup(`pelm-${variant}`, tier)}\n`);
    // The full tier is kept as a drawing only; the small ones also become pictures of 16 and 32
    // pixels.
    if (tier !== 'full') writeFileSync(`${file}.png`, await draw(variant, Number(tier)));
  }
}
for (const [variant, file] of [
  ['arm', 'icon-arm'],
  ['desktop', 'icon-desktop'],
  ['base', 'icon'],
]) {
  writeFileSync(`resources/${file}.png`, await draw(variant, 512));
  // The pictures must stand in the order of ICO_SIZES, because `ico` takes each one's side from
  // there by its index.
  writeFileSync(
    `resources/${file}.ico`,
    ico(await Promise.all(ICO_SIZES.map((size) => draw(variant, size)))),
  );
}
await browser.close();

mkdirSync('resources/icons/pelm-animated', { recursive: true });
for (const { id } of PELM_MASCOT_VARIANTS) {
  writeFileSync(`resources/icons/pelm-animated/pelm-${id}.svg`, `${buildAnimatedPelmSvg(id)}\n`);
}

async function load(file) {
  const entryPoints = [`src/window/identity/${file}`];
  // Everything is bundled into one text, since a module from a data address cannot import its
  // neighbours by relative paths.
  const { outputFiles } = await build({ entryPoints, bundle: true, format: 'esm', write: false });
  return import(`data:text/javascript;base64,${Buffer.from(outputFiles[0].contents).toString('base64')}`);
}

/** One picture; each size is drawn from the drawing that is made for it. */
async function draw(variant, size) {
  // So 16 takes the drawing for 16, 32 the one for 32, and 48, 256 and 512 the full one.
  const tier = size <= 20 ? '16' : size <= 36 ? '32' : 'full';
  const url = `data:image/svg+xml,${encodeURIComponent(buildPelmIconSvgMarkup(`pelm-${variant}`, tier))}`;
  const png = await page.evaluate(
    async ([source, side]) => {
      const image = new Image(side, side);
      image.src = source;
      // Without waiting here, the canvas could be drawn before the image is there and stay empty.
      await image.decode();
      const canvas = new OffscreenCanvas(side, side);
      canvas.getContext('2d').drawImage(image, 0, 0, side, side);
      const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
      // What the page returns is passed on as a serialized value, so the bytes travel as base64
      // text.
      return btoa(String.fromCharCode(...bytes));
    },
    [url, size],
  );
  return Buffer.from(png, 'base64');
}

/** An icon file is a list of pictures behind a table of their sizes and places. */
function ico(pictures) {
  // Six bytes of header and 16 for each row: with four pictures the table takes 70 bytes, and the
  // first picture begins at byte 70. Bytes that are not written stay 0, as the format wants for
  // the reserved ones.
  const head = Buffer.alloc(6 + 16 * pictures.length);
  // Type 1 means an icon; 2 would be a cursor.
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(pictures.length, 4);
  let place = head.length;
  for (const [index, picture] of pictures.entries()) {
    const row = 6 + 16 * index;
    // A side of 256 is written as 0.
    head.writeUInt8(ICO_SIZES[index] % 256, row);
    head.writeUInt8(ICO_SIZES[index] % 256, row + 1);
    // One colour plane, then 32 bits for each pixel.
    head.writeUInt16LE(1, row + 4);
    head.writeUInt16LE(32, row + 6);
    head.writeUInt32LE(picture.length, row + 8);
    // Counted from the start of the file: if the first picture has 500 bytes, the second is at
    // 570.
    head.writeUInt32LE(place, row + 12);
    place += picture.length;
  }
  return Buffer.concat([head, ...pictures]);
}
