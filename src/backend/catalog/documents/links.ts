import { posix } from 'node:path';

/**
 * Documents leave the repository that their links point into. Such a link becomes its text and the name of the file;
 * links to other places, and everything in fenced code, stay as they are.
 */
export function _rewrite_repo_relative_links(body: string, sourceFile: string): string {
  const folder = posix.dirname(sourceFile.replaceAll('\\', '/'));
  let isFenced = false;
  return body
    .split('\n')
    .map((line) => {
      const isFence = /^\s*(```|~~~)/.test(line);
      if (isFence) isFenced = !isFenced;
      return isFence || isFenced ? line : rewriteLine(line, folder);
    })
    .join('\n');
}

const LINK = /!?\[([^\]]*)\]\(([^\s)]+)\)/g;
/** A scheme, a place in the same document, or an absolute path. */
const LEADS_ELSEWHERE = /^([a-z][a-z0-9+.-]*:|#|\/)/i;

function rewriteLine(line: string, folder: string): string {
  return line.replace(LINK, (link: string, text: string, target: string) => {
    if (LEADS_ELSEWHERE.test(target)) return link;
    const path = posix.join(folder, target.replace(/#.*/, ''));
    return path.startsWith('..') ? text : `${text.trim() || path} (\`${path}\` in the Kest repository)`;
  });
}
