export function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#x27;');
}

/** A text as a value inside a script element, which it cannot end. */
export const scriptValue = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c');

/** What may stand before all that counts in a page. Markup before a doctype would change the layout. */
const OPENING =
  /^\s*(<!doctype[^>]*>\s*)?(<html(?=[\s>])("[^"]*"|'[^']*'|[^"'>])*>\s*)?(<head(?=[\s>])[^>]*>)?/i;

/** Puts markup before all that counts in a page, also where it has no such tags. */
export function withStart(page: string, markup: string): string {
  const [opening = ''] = OPENING.exec(onlyTags(page)) ?? [];
  return [page.slice(0, opening.length), markup, page.slice(opening.length)].join('\n').trimStart();
}

/** To a sandboxed page its own scripts are foreign: unless it asks for them as such, each error is "Script error." */
export function withReadableErrors(page: string): string {
  const tags = onlyTags(page);
  const ownScript = /<script(?![^>]*\scrossorigin)(?=[^>]*\ssrc\s*=\s*(?!["']?(?:\/\/|[a-z]+:))\S)/gi;
  return page.replace(ownScript, (opening, at: number) =>
    tags.startsWith(opening, at) ? `${opening} crossorigin` : opening,
  );
}

const BASE = /<base\b[^>]*\shref\s*=\s*["']?([^"'\s>]*)/i;
const PART =
  /<(?:script\b[^>]*\ssrc|link\b(?=[^>]*\srel\s*=\s*["']?(?:stylesheet|modulepreload)\b)[^>]*\shref)\s*=\s*["']?([^"'\s>]+)/gi;

/** The paths at which a page looks for its own scripts and styles, percent-encoded. */
export function ownParts(page: string): string[] {
  const tags = onlyTags(page);
  const own = new URL('http://page.invalid');
  const base = parseUrl(BASE.exec(tags)?.[1] ?? '', own) ?? own;
  const parts = Array.from(tags.matchAll(PART), ([, address = '']) => parseUrl(address, base));
  return parts.flatMap((part) => (part?.origin === own.origin ? [part.pathname] : []));
}

const parseUrl = (address: string, base: URL) =>
  URL.canParse(address, base) ? new URL(address, base) : undefined;

/** The page with blanks in place of comments and of the code of scripts; everything else keeps its place. */
function onlyTags(page: string): string {
  return page.replace(/<!--.*?-->|<\?[^>]*>|(<script\b[^>]*>).*?<\/script\s*>/gis, (all, opening = '') =>
    opening.padEnd(all.length),
  );
}
