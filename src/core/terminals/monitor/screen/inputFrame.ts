/**
 * The rows that can hold a dialog. It takes the place of the input box: above one, what looks like a question is
 * only text.
 */
export function rowsBelowInputBox(rows: readonly string[]): readonly string[] {
  return rows.slice(endOfInputBox(rows));
}

/** The first row below the input box; 0 without one. */
export function endOfInputBox(rows: readonly string[]): number {
  return findInputBox(rows)?.end ?? 0;
}

/** The input box at the bottom, whatever stands in it: its first row of text, and the first row below it. */
export function findInputBox(rows: readonly string[]): { start: number; end: number } | undefined {
  const frame = findInputFrame(rows);
  if (frame && holdsInput(rows.slice(frame.top + 1, frame.bottom)))
    return { start: frame.top + 1, end: frame.bottom + 1 };
  const mark = rows.findLastIndex((row) => /^›(?:\s|$)/u.test(row));
  const isLast = rows.slice(mark + 1).every((row) => /^(?:\s|$)/.test(row));
  return mark >= 0 && isLast && !isOption(rows, mark) ? { start: mark, end: mark + 1 } : undefined;
}

/** Claude Code gives hints at the right, directly above its frame, and takes them back by itself. */
export function isHintAboveFrame(rows: readonly string[], row: number): boolean {
  return /^\s{5,}\S/.test(rows[row] ?? '') && isBoxRule(rows[row + 1] ?? '');
}

/** The rules around the input of a tool that draws them: the two lowest. While pi works, the upper one says so. */
export function findInputFrame(rows: readonly string[]): { top: number; bottom: number } | undefined {
  const bottom = rows.findLastIndex(isBoxRule);
  const top = rows
    .slice(0, Math.max(0, bottom))
    .findLastIndex((row) => isBoxRule(row) || /^[─━═]{2,} .+ [─━═]{3,}$/u.test(row));
  return top < 0 ? undefined : { top, bottom };
}

/** The rule of a box that has scrolled tells how many rows are hidden. */
export function isBoxRule(row: string): boolean {
  return /^[─━═]{3,}(?: [↑↓] \d+ more(?: [─━═]*)?)?$/u.test(row.trim());
}

/** A dialog between two rules is indented. */
function holdsInput(rows: readonly string[]): boolean {
  return /^\S/.test(rows[0] ?? '') || rows.every((row) => row.trim() === '');
}

const OPTION_RE = /^[›\s]\s+\d+\.\s/u;
const KEY_HINT_RE =
  /^\s+(?:press )?(?:enter|esc)(?:\/esc)? (?:to )?(?:select|confirm|continue|save|cancel|back|go back)\b/i;

/** Codex begins its input and the option under the cursor with the same mark. */
function isOption(rows: readonly string[], mark: number): boolean {
  const isInMenu = [mark - 1, mark, mark + 1].filter((row) => OPTION_RE.test(rows[row] ?? '')).length > 1;
  return isInMenu || rows.slice(mark + 1).some((row) => KEY_HINT_RE.test(row));
}
