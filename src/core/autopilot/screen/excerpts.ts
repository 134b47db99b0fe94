/** A terminal's rows from top to bottom. */
export type Rows = readonly string[];

export const PERMISSION_MAX_ROWS = 60;
export const PERMISSION_MAX_CHARS = 5000;
export const QUESTION_MAX_ROWS = 120;
export const QUESTION_MAX_CHARS = 8000;

const DETAIL_ROWS = 30;
const DETAIL_CHARS = 1500;
const DRAWN_RULE_RE = /^\s*[─━═╌]+\s*$/u;

export function trimRows(rows: Rows): string[] {
  const trimmed = rows.map((row) => row.trimEnd());
  return trimmed.slice(0, trimmed.findLastIndex((row) => row !== '') + 1);
}

export function contentRows(rows: Rows): string[] {
  return trimRows(rows).filter((row) => row !== '');
}

export function buildExcerpt(rows: Rows, maxRows: number, maxChars: number): string {
  return trimRows(rows).slice(-maxRows).join('\n').slice(-maxChars);
}

/** What decisions and log entries keep of a screen. */
export function dialogDetail(rows: Rows): string {
  return reportExcerpt(contentRows(rows).join('\n'));
}

/** Without drawn rules: in a wide terminal a few of them would take the place of the text. */
export function reportExcerpt(text: string): string {
  const rows = text.split('\n').filter((row) => !DRAWN_RULE_RE.test(row));
  return rows.slice(-DETAIL_ROWS).join('\n').slice(-DETAIL_CHARS);
}
