/*
 * Composes the inner markup of the icon, without the svg element around it. A variant supplies the
 * palette and a tier supplies the face colours and the layer function; four gradients are written
 * first and the layers refer to them by id. SVG paints in document order, so the order of the
 * joined strings decides what covers what. Callers must wrap the result in a view box of the same
 * tier, since each tier has its own coordinates.
 */
import { buildBadgeSvg16, buildBadgeSvg32, buildBadgeSvgFull } from './badges';
import type { AppIconOpticalTier, AppIconVariant, IconPalette } from './variants';
import { PALETTES } from './variants';

/** The ids of the four gradients; each drawing on a page needs its own. */
export interface GradientIds {
  /**
   * An id is written unescaped both as an attribute and inside url(#...), so it must consist of
   * plain name characters.
   */
  bg: string;
  led: string;
  front: string;
  side: string;
}

/**
 * The full drawing starts at 100,100, and its background tile has the same origin and the same 824
 * units, so the view box crops exactly to the tile.
 */
export const VIEW_BOXES: Record<AppIconOpticalTier, string> = {
  '16': '0 0 16 16',
  '32': '0 0 32 32',
  full: '100 100 824 824',
};

/** The picture of one variant at one level of detail: gradients, then the layers from back to front. */
export function drawAppIcon(variant: AppIconVariant, tier: AppIconOpticalTier, ids: GradientIds): string {
  const palette = PALETTES[variant];
  const [front, side] = FACES[tier];
  // Background and LED colours vary with the variant, while front and side depend on the tier
  // alone, so the mascot keeps its face in all product lines.
  const gradients = [
    gradient(ids.bg, palette.bg0, palette.bg1),
    gradient(ids.led, palette.led0, palette.led1),
    gradient(ids.front, ...front),
    gradient(ids.side, ...side),
  ];
  // The server flag is taken from the variant and not from the badge style: it controls the
  // antenna and the room made for it.
  return `<defs>${gradients.join('')}</defs>${LAYERS[tier](palette, ids, variant === 'server')}`;
}

/**
 * Each pair is the top colour followed by the bottom one, in the order in which the gradient
 * function takes them.
 */
const FACES: Record<AppIconOpticalTier, [front: [string, string], side: [string, string]]> = {
  '16': [
    ['#ffffff', '#f0f3f6'],
    ['#dde4ec', '#bfc9d4'],
  ],
  '32': [
    ['#fffef9', '#eef2f6'],
    ['#dde4ec', '#bcc7d4'],
  ],
  full: [
    ['#fffef9', '#f3f5f7'],
    ['#e5eaef', '#cdd6df'],
  ],
};

/**
 * Runs straight down. With no gradientUnits given, SVG measures it on the box of the shape being
 * filled, so two shapes of different height that share an id each show the full run from top to
 * bottom.
 */
const gradient = (id: string, top: string, bottom: string) =>
  `<linearGradient id="${id}" x1="0" y1="0" x2="0" y2="1"><stop offset="0" stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>`;

type Layers = (palette: IconPalette, ids: GradientIds, isServer: boolean) => string;

const INK = '#1f2428';
const SHADOW = '#091826';

/**
 * Each function returns the layers from back to front: tile, bevel, then the mascot with its badge
 * in front. The tiers are separate drawings and not scaled copies, so a change to one has to be
 * redrawn in the others.
 */
const LAYERS: Record<AppIconOpticalTier, Layers> = {
  '16': ({ bevelOpacity, badgeStyle }, ids, isServer) => {
    // On whole pixels, so that the face stays sharp.
    const mascot =
      '<path d="M3.5 5 5 3.5h7.5v7L11 12.5H3.5z" fill="#fff" stroke="#fff" stroke-linejoin="round"/>' +
      `<path d="m11 4.8 2-1.8v7.7l-2 2.1z" fill="url(#${ids.side})"/>` +
      `<rect x="3" y="4.5" width="8" height="8.5" rx="1.3" fill="url(#${ids.front})"/>` +
      `<path d="M4 5h1v2H4zM8 5h1v2H8z" fill="${INK}"/>` +
      `<path d="M5 8.5h3" stroke="${INK}"/>`;
    // For the server a height y becomes 0.65 + 0.94y: the front's lower edge moves from 13 to
    // 12.87 and the outline's upper point from 3.5 to 3.94. The badge stays outside the group, so
    // neither it nor its antenna is squeezed.
    return (
      `<rect width="16" height="16" rx="4" fill="url(#${ids.bg})"/>` +
      `<rect x=".5" y=".5" width="15" height="15" rx="3.5" fill="none" stroke="#fff" stroke-opacity="${bevelOpacity}" stroke-width=".6"/>` +
      // The antenna needs room above the mascot.
      (isServer ? `<g transform="translate(0 .65) scale(1 .94)">${mascot}</g>` : mascot) +
      buildBadgeSvg16(badgeStyle, ids.led)
    );
  },

  '32': ({ bevelOpacity, badgeStyle }, ids, isServer) => {
    // How far the server's mascot moves down to clear the antenna. The shadow follows by 0.4 of
    // that, from 26.2 to about 26.68. The badge is part of the mascot string here and moves along
    // with it.
    const drop = isServer ? 1.2 : 0;
    const mascot =
      '<path d="M6.8 9.8 10.2 6.6h15v14.6l-3.4 3.6h-15z" fill="#fff" stroke="#fff" stroke-width="1.6" stroke-linejoin="round"/>' +
      `<path d="m21.2 9.2 4.8-4v16.2l-4.8 4.2z" fill="url(#${ids.side})"/>` +
      `<rect x="5.9" y="8.9" width="16.2" height="16.7" rx="3" fill="url(#${ids.front})"/>` +
      `<rect x="9" y="13.2" width="2.5" height="3.5" rx=".9" fill="${INK}"/><rect x="15.6" y="13.2" width="2.5" height="3.5" rx=".9" fill="${INK}"/>` +
      '<g fill="#fff" opacity=".65"><circle cx="10.7" cy="14.1" r=".5"/><circle cx="17.3" cy="14.1" r=".5"/></g>' +
      `<path d="M11 19.1c1.5 1.3 3.7 1.3 5.2 0" fill="none" stroke="${INK}" stroke-width="1.3" stroke-linecap="round"/>` +
      buildBadgeSvg32(badgeStyle, ids.led);
    // The antenna precedes the mascot and stays outside the moved group, so it keeps its place
    // while the body sinks beneath it.
    return (
      `<rect width="32" height="32" rx="8" fill="url(#${ids.bg})"/>` +
      `<rect x=".8" y=".8" width="30.4" height="30.4" rx="7.2" fill="none" stroke="#fff" stroke-opacity="${bevelOpacity}" stroke-width=".9"/>` +
      `<ellipse cx="15.5" cy="${26.2 + 0.4 * drop}" rx="9.4" ry="1.5" fill="${SHADOW}" opacity=".24"/>` +
      (isServer
        ? `<path d="M21.4 4.4v3.8" stroke="#dfe6ee" stroke-width="1.4"/><circle cx="21.4" cy="3.7" r="1.9" fill="url(#${ids.led})"/><circle cx="20.8" cy="3.1" r=".5" fill="#fff" opacity=".7"/>`
        : '') +
      (isServer ? `<g transform="translate(0 ${drop})">${mascot}</g>` : mascot)
    );
  },

  // Nothing is shifted at this size. The antenna's foot at 300 lies behind the body, which is
  // painted later and starts at 278. Limbs and body are each drawn twice, dark and wide and then
  // light: strokes of 76 and 44 leave an edge of 16 on both sides of a limb.
  full: ({ bevelOpacity, badgeStyle }, ids, isServer) =>
    `<rect x="100" y="100" width="824" height="824" rx="190" fill="url(#${ids.bg})"/>` +
    `<rect x="112" y="112" width="800" height="800" rx="178" fill="none" stroke="#fff" stroke-opacity="${bevelOpacity}" stroke-width="12"/>` +
    `<ellipse cx="500" cy="812" rx="230" ry="30" fill="${SHADOW}" opacity=".26"/>` +
    (isServer
      ? `<path d="M650 300V216" stroke="${INK}" stroke-width="20" stroke-linecap="round"/><circle cx="650" cy="196" r="34" fill="url(#${ids.led})" stroke="${INK}" stroke-width="14"/>`
      : '') +
    // Limbs: the left arm waves, the right one hangs.
    `<g stroke-linecap="round" fill="none"><g stroke="${INK}" stroke-width="76">${LIMBS}</g><g stroke="#f7f9fa" stroke-width="44">${LIMBS}</g></g>` +
    `<path d="${BODY}" stroke="${INK}" stroke-width="36" stroke-linejoin="round"/><path d="${BODY}" fill="#fff"/>` +
    `<path d="m630 350 104-72v378l-88 86h-16z" fill="url(#${ids.side})"/>` +
    `<rect x="280" y="338" width="374" height="404" rx="56" fill="url(#${ids.front})"/>` +
    `<path d="M654 394v292" stroke="${INK}" stroke-width="12" stroke-linecap="round"/>` +
    `<rect x="362" y="450" width="54" height="84" rx="26" fill="${INK}"/><rect x="524" y="450" width="54" height="84" rx="26" fill="${INK}"/>` +
    `<path d="M414 594c32 30 80 30 112 0" fill="none" stroke="${INK}" stroke-width="24" stroke-linecap="round"/>` +
    buildBadgeSvgFull(badgeStyle, ids.led),
};

/**
 * Has no stroke of its own, since the two groups around it set colour and width. It may stand
 * below the layers because they read it when called, after the module has loaded.
 */
const LIMBS = '<path d="M288 560 214 470M728 540l66 84M400 740v58M580 740v58"/>';
/**
 * Outline of front, top and side in one closed path. Its lower edge is 278 + 378 + 86 = 742, the
 * same as the front's 338 + 404, so the two must change together.
 */
const BODY = 'M336 338 396 278h338v378l-88 86H336a56 56 0 0 1-56-56V394a56 56 0 0 1 56-56z';
