import { createHash } from 'node:crypto';

/** The text with line feeds as line ends and without control characters; tabs stay. */
export function printableText(text: string): string {
  return text.replace(/\r\n?/g, '\n').replace(/[\x00-\x08\x0b-\x1f\x7f-\x9f]/g, '');
}

const WIDE_SPACES = /[\u00a0\u2000-\u200a\u202f\u205f\u3000]/g;
const INVISIBLE =
  /[\u00ad\u200b-\u200f\u2028-\u202e\u2060-\u2064\ufeff\ue000-\uf8ff\u{f0000}-\u{10ffff}]|\ufe0e|\ufe0f/gu;
const DRAWING_ONLY = /^\s*[\u2500-\u259f][\s\u2500-\u259f]*$/;

/** What replaces the marks of a terminal in each line, in this order. */
const LINE_MARKS: readonly (readonly [RegExp, string])[] = [
  [/^(\s*)[●⏺○◉◆◇▸▹▶▷■□▪▫✻✢✽✳✶]\s+/u, '$1'],
  [/^(\s*)[•◦‣⁃∙]\s+/u, '$1- '],
  [/^(\s*)[❯›](?=\s|$)/u, '$1>'],
  [/[\u2580-\u259f]/g, ''],
  [/[│┃║╎╏┆┇┊┋]/g, '|'],
  [/[─━═╌╍┄┅┈┉]/g, '-'],
  [/[\u2500-\u257f]/g, '+'],
];

/** Terminal text normalised for reading, copying, hand-over and summaries. */
export function cleanTerminalText(text: string): string {
  return printableText(text)
    .replace(WIDE_SPACES, ' ')
    .replace(INVISIBLE, '')
    .split('\n')
    .filter((line) => !DRAWING_ONLY.test(line))
    .map((line) => LINE_MARKS.reduce((result, [mark, plain]) => result.replace(mark, plain), line).trimEnd())
    .join('\n');
}

/** The rows as one text, without leading blank rows and without their common indentation. */
export function dedent(rows: readonly string[]): string {
  const start = rows.findIndex((row) => row.trim() !== '');
  const lines = start < 0 ? [] : rows.slice(start);
  const indentation = Math.min(
    ...lines.filter((line) => line.trim() !== '').map((line) => line.search(/\S/)),
  );
  return lines
    .map((line) => line.slice(indentation))
    .join('\n')
    .trim();
}

/** The identity of a screen state or of a text. */
export function resultSignature(rows: readonly string[]): string {
  const text = rows
    .map((row) => row.trimEnd())
    .join('\n')
    .trim();
  return createHash('sha256').update(text, 'utf8').digest('hex');
}
