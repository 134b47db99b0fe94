/** Small enough that one part holds up neither the pipe nor the page's next picture. */
export const PART_LENGTH = 64 * 1024;

/** Parts of a text in order; a pair of surrogates stays together. */
export function* cutText(text: string, length = PART_LENGTH): Generator<string> {
  let start = 0;
  while (start < text.length) {
    let end = Math.min(start + length, text.length);
    if (end < text.length && isHighSurrogate(text.charCodeAt(end - 1))) end -= 1;
    yield text.slice(start, end);
    start = end;
  }
}

function isHighSurrogate(code: number): boolean {
  return code >= 0xd800 && code < 0xdc00;
}
