/*
 * Assembles one mascot variant into a single SVG string: gradients, style, optional tile, shadow,
 * then body and extras, in that order because later elements paint over earlier ones. The
 * variant's entry gives the label and cycle length, while the size picks line weight and frame
 * rate. One scope string goes to each builder, so that ids, classes and the references to them
 * agree.
 */
import { buildAnimationCss } from './animation';
import { buildBodyMarkup } from './body';
import { buildExtrasMarkup } from './extras';
import { COLORS } from './shapes';
import { getPelmVariantMeta } from './variants';

export const SCOPE_PREFIX = 'pm-';

const SMALL_BELOW = 40;
/** A small mascot needs heavier lines. It also stays for hours, and smooth motion would keep the window drawing. */
const SMALL = { outline: 5.2, framesPerSecond: 10 };
const LARGE = { outline: 3.4, framesPerSecond: undefined };

/** From top to bottom. */
const GRADIENTS = {
  tile: ['#d3ebfb', '#8fc6ee'],
  front: ['#fffffc', '#faf7ee'],
  hot: ['#ffd0cc', '#fff0e8'],
  side: ['#e1e5e9', '#c9cfd6'],
};

interface PictureOptions {
  /**
   * Width and height alike; the viewBox stays at 128, so the drawing scales with it.
   */
  size?: number;
  /** Every name in the picture begins with it. */
  scopeId?: string;
  showTile?: boolean;
}

/** One variant as a picture that holds all it needs, its motion too. */
export function buildAnimatedPelmSvg(variantId: string, options: PictureOptions = {}): string {
  const { size = 128, scopeId, showTile = false } = options;
  const variant = getPelmVariantMeta(variantId);
  // The id is taken from the entry found, not from the argument, so an unknown variantId still
  // draws one consistent variant.
  const { id, labelEn, durationSec } = variant;
  // Size 39 gives an outline of 5.2 at 10 frames per second; size 40 gives 3.4 and no set rate.
  const { outline, framesPerSecond } = size < SMALL_BELOW ? SMALL : LARGE;
  // An empty scopeId falls back too. Characters that would break an id or a class selector are
  // dropped: "a b:1" becomes "ab1".
  const scope = (scopeId || SCOPE_PREFIX + id).replace(/[^\w-]/g, '');
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 128 128" overflow="visible"`,
    ` role="img" aria-label="Pelm mascot: ${labelEn.replaceAll('&', '&amp;')}" data-own-motion="true">`,
    `<defs>${buildGradients(scope)}</defs>`,
    `<style>${buildAnimationCss(id, scope, durationSec, framesPerSecond)}</style>`,
    showTile ? buildTile(scope) : '',
    `<ellipse class="${scope}-shadow" cx="62" cy="119" rx="36" ry="5" fill="${COLORS.ink}" fill-opacity=".13"/>`,
    `<g fill="none" stroke="${COLORS.ink}" stroke-width="${outline}" stroke-linecap="round" stroke-linejoin="round">`,
    buildBodyMarkup(id, scope, variant),
    buildExtrasMarkup(id, scope),
    '</g></svg>',
  ].join('');
}

const buildGradients = (scope: string) =>
  Object.entries(GRADIENTS)
    .map(
      ([name, [top, bottom]]) =>
        `<linearGradient id="${scope}-${name}" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>`,
    )
    .join('');

const buildTile = (scope: string) =>
  `<rect x="1" y="1" width="126" height="126" rx="26" fill="url(#${scope}-tile)"/>` +
  `<rect x="3" y="3" width="122" height="122" rx="24" fill="none" stroke="${COLORS.white}" stroke-opacity=".25" stroke-width="1.5"/>`;
