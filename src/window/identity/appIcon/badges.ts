/*
 * Draws the small badge of the mascot as SVG markup, once for each of the three levels of detail.
 * An exported builder per level hands its table to one lookup, which picks the drawing by style
 * and passes it the fill of the lit parts. The result is a bare fragment: it counts on the
 * caller's view box and on a gradient with the given id in the same document.
 */
import type { BadgeStyle } from './variants';

// What each product line wears at the lower right of the mascot's front. The lit parts take the LED gradient
// whose id is given.

type Badge = (lit: string) => string;
/**
 * A record over the styles, so a new style does not compile until each of the three tables draws
 * it.
 */
type Badges = Record<BadgeStyle, Badge>;

export const buildBadgeSvg16 = (style: string, ledId: string) => build(BADGES_16, style, ledId);
export const buildBadgeSvg32 = (style: string, ledId: string) => build(BADGES_32, style, ledId);
export const buildBadgeSvgFull = (style: string, ledId: string) => build(BADGES_FULL, style, ledId);

function build(badges: Badges, style: string, ledId: string): string {
  // An unknown style falls back to the LED. The own-property check keeps a name such as "toString"
  // from finding an inherited function.
  const badge = Object.hasOwn(badges, style) ? badges[style as BadgeStyle] : badges.led;
  // The badge receives a whole attribute, not a colour, so it can be dropped into a rect or a
  // circle alike. The id must match the gradient in the caller's defs, or the lit parts lose their
  // colour.
  return badge(`fill="url(#${ledId})"`);
}

const INK = '#1f2428';

/**
 * Coordinates are units of the 16-unit view box. The LED's 5-unit body at 8,9 holds a 3-unit light
 * at 9,10, which leaves a rim of one unit on each side. The server style also draws its antenna
 * here, whereas the two larger levels leave that to the mascot's layers.
 */
const BADGES_16: Badges = {
  led: (lit) =>
    `<rect x="8" y="9" width="5" height="5" rx="1.2" fill="${INK}"/><rect x="9" y="10" width="3" height="3" rx="1" ${lit}/>`,
  chip: (lit) =>
    `<rect x="8" y="9" width="5" height="5" rx=".6" fill="${INK}"/><rect x="9" y="10" width="3" height="3" ${lit}/>`,
  window: (lit) =>
    `<rect x="7" y="9" width="7" height="5" rx=".6" fill="${INK}"/><rect x="8" y="10" width="5" height="3" ${lit}/>`,
  pcb: (lit) =>
    `<rect x="8" y="9" width="5" height="5" rx=".8" fill="#144522"/><circle cx="10.5" cy="11.5" r="1.5" ${lit}/>`,
  server: (lit) =>
    `<path d="M11.5 2v3" stroke="#e5eaef"/><circle cx="11.5" cy="2" r="1" ${lit}/>` +
    `<rect x="7" y="9" width="6" height="5" rx=".8" fill="${INK}"/><rect x="8" y="11" width="4" height="1" ${lit}/>`,
};

/**
 * Body and light share a centre: the LED's body gives 16.8 + 9.4 / 2 = 21.5 across, and its light
 * 19.4 + 4.2 / 2 = 21.5. Move both together.
 */
const BADGES_32: Badges = {
  led: (lit) =>
    `<rect x="16.8" y="17.2" width="9.4" height="9.4" rx="2.2" fill="${INK}"/><rect x="19.4" y="19.8" width="4.2" height="4.2" rx=".9" ${lit}/>`,
  chip: (lit) =>
    `<path d="M19.6 16v1.6M23.4 16v1.6M19.6 26.2v1.6M23.4 26.2v1.6M15.6 20h1.6M15.6 23.8h1.6M25.8 20h1.6M25.8 23.8h1.6" stroke="#e59a3c" stroke-width="1.2"/>` +
    `<rect x="17" y="17.4" width="9" height="9" rx="1.5" fill="${INK}"/><rect x="19.3" y="19.7" width="4.4" height="4.4" rx=".6" ${lit}/>`,
  window: (lit) =>
    `<rect x="15.8" y="17.6" width="11.4" height="9" rx="1.5" fill="${INK}"/><circle cx="17.9" cy="19.3" r=".7" ${lit}/><circle cx="20" cy="19.3" r=".7" fill="#c8d0d8"/>` +
    `<rect x="17.3" y="20.9" width="8.4" height="4.3" rx=".5" ${lit}/>`,
  pcb: (lit) =>
    `<rect x="16.8" y="17.2" width="9.4" height="9.4" rx="1.8" fill="#175226" stroke="${INK}" stroke-width=".9"/><circle cx="21.5" cy="21.9" r="2.3" ${lit} stroke="${INK}" stroke-width=".8"/>`,
  server: (lit) =>
    `<rect x="16" y="17.4" width="10.8" height="9" rx="1.7" fill="${INK}"/><rect x="18" y="19.4" width="6.8" height="1.7" rx=".5" ${lit}/><rect x="18" y="22.7" width="6.8" height="1.7" rx=".5" ${lit}/>`,
};

/**
 * Positions on the large canvas, where LED, chip and board are centred on 640,648. The chip's pins
 * come before its body because the body has to cover their inner ends: the upper pins run down to
 * 570 and the body starts at 560.
 */
const BADGES_FULL: Badges = {
  led: (lit) =>
    `<rect x="548" y="556" width="184" height="184" rx="42" fill="${INK}"/><rect x="598" y="606" width="84" height="84" rx="16" ${lit}/>`,
  chip: (lit) =>
    `<path d="M596 530v40M640 530v40M684 530v40M596 726v40M640 726v40M684 726v40M522 614h40M522 682h40M718 614h40M718 682h40" stroke="#d98a36" stroke-width="18" stroke-linecap="round"/>` +
    `<rect x="552" y="560" width="176" height="176" rx="28" fill="${INK}"/><rect x="596" y="604" width="88" height="88" rx="12" ${lit}/>`,
  window: (lit) =>
    `<rect x="526" y="566" width="228" height="174" rx="28" fill="${INK}"/><circle cx="562" cy="598" r="11" ${lit}/><circle cx="596" cy="598" r="11" fill="#c8d0d8"/>` +
    `<rect x="550" y="624" width="180" height="92" rx="10" ${lit}/>`,
  pcb: (lit) =>
    `<rect x="548" y="556" width="184" height="184" rx="30" fill="#1b5e2b" stroke="${INK}" stroke-width="16"/><circle cx="640" cy="648" r="44" ${lit} stroke="${INK}" stroke-width="14"/>`,
  server: (lit) =>
    `<rect x="530" y="562" width="220" height="176" rx="32" fill="${INK}"/><rect x="568" y="600" width="144" height="34" rx="10" ${lit}/><rect x="568" y="666" width="144" height="34" rx="10" ${lit}/>`,
};
