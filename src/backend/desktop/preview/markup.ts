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

/** Puts markup at the start of a page's head and at the end of its body, also where it has no such tags. */
export function withInserts(page: string, atStart: string, atEnd: string): string {
  const tags = onlyTags(page);
  const head = /<head(?=[\s>])[^>]*>/i.exec(tags);
  // The first base element counts, and that has to be ours. Anything before the doctype would change the layout.
  const isHeadFirst = head && !/<base[\s/>]/i.test(tags.slice(0, head.index));
  const before = isHeadFirst ? head : /^\s*<!doctype[^>]*>/i.exec(tags);
  const start = before ? before.index + before[0].length : 0;
  const closing = tags.slice(start).search(/<\/body\s*>/i);
  const end = closing < 0 ? page.length : start + closing;
  return [page.slice(0, start), atStart, page.slice(start, end), atEnd, page.slice(end)]
    .join('\n')
    .trimStart();
}

/** Bundlers write addresses from the root, which a base element does not reach. */
export function withRelativeAddresses(page: string, isAsset: (path: string) => boolean): string {
  const addresses = onlyTags(page).matchAll(/(\s(?:src|href)\s*=\s*["']?)\/(?!\/)([^"'\s>]*)/gi);
  let result = '';
  let from = 0;
  for (const { 1: attribute = '', 2: path = '', index } of addresses) {
    if (!isAsset(path)) continue;
    result += page.slice(from, index + attribute.length);
    from = index + attribute.length + 1;
  }
  return result + page.slice(from);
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
  return page.replace(/<!--.*?-->|(<script\b[^>]*>).*?<\/script\s*>/gis, (all, opening = '') =>
    opening.padEnd(all.length),
  );
}
