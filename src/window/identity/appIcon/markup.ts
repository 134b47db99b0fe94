/*
 * Wraps the icon drawing in a standalone SVG document and, on request, packs that into a data URL.
 * The exported functions differ in how they choose tier and name, and they meet in one private
 * builder.
 */
import { drawAppIcon, VIEW_BOXES } from './drawing';
import { type AppIconOpticalTier, resolveCanonicalVariant } from './variants';

/**
 * The full tier comes out 1024 wide from a view box of 824, so it is enlarged by about 1.24.
 */
const DOCUMENT_SIZES: Record<AppIconOpticalTier, number> = { '16': 16, '32': 32, full: 1024 };
/**
 * Fixed ids suffice while each result is loaded as a picture of its own; placed inline in one
 * page, two of them would share gradients.
 */
const DOCUMENT_IDS = { bg: 'bg', led: 'led', front: 'pelm-front', side: 'pelm-side' };

export const buildPelmIcon16SvgMarkup = (variant: string) => document('16', variant);
export const buildPelmIcon32SvgMarkup = (variant: string) => document('32', variant);

/** The icon as a picture of its own. */
export function buildPelmIconSvgMarkup(variant: string, tier: string = 'full'): string {
  // Any tier other than '16' and '32' gives the full drawing.
  return document(tier === '16' || tier === '32' ? tier : 'full', variant);
}

export function getPelmIconDataUrl(variant: string, tier: string = '32'): string {
  // Encoding is required: a bare # from a colour would start the URL's fragment and cut the
  // picture off.
  return `data:image/svg+xml;utf8,${encodeURIComponent(buildPelmIconSvgMarkup(variant, tier))}`;
}

/** The page's own icon. */
export function getPersonaFaviconDataUrl(persona: string | undefined): string {
  return getPelmIconDataUrl(persona === 'kest-desktop' ? 'kest-desktop' : 'kest-arm', '32');
}

function document(tier: AppIconOpticalTier, variant: string): string {
  const size = DOCUMENT_SIZES[tier];
  const drawing = drawAppIcon(resolveCanonicalVariant(variant), tier, DOCUMENT_IDS);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="${VIEW_BOXES[tier]}">${drawing}</svg>`;
}
