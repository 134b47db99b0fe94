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

/** The page with blanks in place of comments and of the code of scripts; everything else keeps its place. */
function onlyTags(page: string): string {
  return page.replace(/<!--.*?-->|<\?[^>]*>|(<script\b[^>]*>).*?<\/script\s*>/gis, (all, opening = '') =>
    opening.padEnd(all.length),
  );
}
