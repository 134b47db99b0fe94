/*
 * Checks the icons by rendering them to static markup and searching the resulting text. The cases
 * cover the drawing picked for a size, the lookup of variant names, the page icon's data URL,
 * gradient ids and the escaping of titles.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { getPelmIconDataUrl, getPersonaFaviconDataUrl } from './appIcon/markup';
import { PelmAppIcon } from './appIcon/PelmAppIcon';
import { resolveCanonicalVariant } from './appIcon/variants';
import { PelmIcon } from './glyphs/PelmIcon';

const opticalSize = (markup: string) => /data-optical-size="(\w+)"/.exec(markup)?.[1];

// The sizes sit on both sides of each change: 20 is the last for the 16 drawing and 36 the last
// for the app icon's 32, while the glyph keeps its 24 at 37.
test.each([
  [20, '16', '16'],
  [21, '32', '24'],
  [36, '32', '24'],
  [37, 'full', '24'],
])('a size of %i has a drawing of its own', (size, appIcon, glyph) => {
  expect(opticalSize(renderToStaticMarkup(<PelmAppIcon variant="kest-arm" size={size} />))).toBe(appIcon);
  expect(opticalSize(renderToStaticMarkup(<PelmIcon name="pelm-mascot" size={size} />))).toBe(glyph);
});

// A result is not itself a known name: 'arm' falls back to base, as do another letter case and no
// name.
test.each([
  ['kest-arm', 'arm'],
  ['pelm-server', 'server'],
  ['arm', 'base'],
  ['Kest-Arm', 'base'],
  [undefined, 'base'],
])('the name %s stands for the icon %s', (name, variant) => {
  expect(resolveCanonicalVariant(name)).toBe(variant);
});

test('the page icon is an address that needs no further escaping', () => {
  expect(getPersonaFaviconDataUrl(undefined)).toBe(getPelmIconDataUrl('kest-arm', '32'));
  // A bare # would begin the URL's fragment and cut the picture off there.
  expect(getPersonaFaviconDataUrl('kest-desktop')).toMatch(/^data:image\/svg\+xml;utf8,[^<>#" ]+$/);
});

test('two icons on one page fill from their own gradients', () => {
  const page = renderToStaticMarkup(
    <>
      <PelmAppIcon variant="kest-arm" />
      <PelmAppIcon variant="kest-arm" />
    </>,
  );
  // Each icon has four gradients, so ids shared between the two would leave four in the set, not
  // eight.
  const ids = [...page.matchAll(/<linearGradient id="([\w-]+)"/g)].map((match) => match[1]);
  expect(new Set(ids).size).toBe(8);
});

test('a title is text, never markup', () => {
  const markup = renderToStaticMarkup(<PelmIcon name="pelm-wave" title="<b>hi</b>" />);
  expect(markup).toContain('<title>&lt;b&gt;hi&lt;/b&gt;</title>');
});
