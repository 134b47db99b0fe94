/**
 * Cuts text into blocks in one forward pass over its lines. The main loop and its two helpers
 * share the cursor `place`, and every branch moves it on by at least one line, or the loop would
 * not end.
 */
export type Block =
  | { kind: 'code'; text: string }
  | { kind: 'ul'; items: string[] }
  | { kind: 'ol'; items: string[]; start: number }
  | { kind: 'p'; lines: string[] };

const FENCE = /^\s*```/;
const BULLET = /^\s*[-*]\s+/;
const NUMBER = /^\s*\d+\.\s+/;

const isProse = (line: string) =>
  line.trim() !== '' && ![FENCE, BULLET, NUMBER].some((mark) => mark.test(line));

/** The little markdown that models are asked for: fenced code, flat lists, paragraphs. All else is text. */
export function parseBlocks(text: string): Block[] {
  const lines = text.split(/\r?\n/);
  const blocks: Block[] = [];
  let place = 0;
  // Number of the last list item so far. Other blocks leave it alone: after "1." and "2.", a later
  // list that begins with 3 goes on at 3, while one that begins with 7 starts at 1.
  let counted = 0;
  const takeWhile = (fits: (line: string) => boolean) => {
    const from = place;
    while (place < lines.length && fits(lines[place] ?? '')) place += 1;
    return lines.slice(from, place);
  };
  const takeItems = (mark: RegExp) =>
    takeWhile((line) => mark.test(line)).map((line) => line.replace(mark, ''));

  while (place < lines.length) {
    const first = lines[place] ?? '';
    if (FENCE.test(first)) {
      place += 1;
      blocks.push({ kind: 'code', text: takeWhile((line) => !FENCE.test(line)).join('\n') });
      // Steps over the closing fence; without one, the code runs to the end of the text.
      place += 1;
    } else if (BULLET.test(first)) {
      blocks.push({ kind: 'ul', items: takeItems(BULLET) });
    } else if (NUMBER.test(first)) {
      // Models put blank lines and code between their steps; the steps are still one list.
      const start = Number.parseInt(first, 10) === counted + 1 ? counted + 1 : 1;
      const items = takeItems(NUMBER);
      counted = start + items.length - 1;
      blocks.push({ kind: 'ol', items, start });
    } else if (isProse(first)) {
      blocks.push({ kind: 'p', lines: takeWhile(isProse) });
    } else {
      place += 1;
    }
  }
  return blocks;
}
