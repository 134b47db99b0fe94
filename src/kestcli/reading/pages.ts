export interface PageWish {
  /** Where the page begins. */
  cursor: number;
  maxBytes: number;
  limit?: number;
}

/** As many items as fit, and one at least. `next_cursor` is null on the last page. */
export function pageOf<T>(all: T[], { cursor, maxBytes, limit = all.length }: PageWish) {
  const items: T[] = [];
  let bytes = 0;
  for (const item of all.slice(cursor, cursor + limit)) {
    bytes += Buffer.byteLength(JSON.stringify(item)) + 1;
    if (bytes > maxBytes && items.length > 0) break;
    items.push(item);
  }
  return { items, total: all.length, next_cursor: nextCursor(cursor + items.length, all.length) };
}

/** The same for a text, counted in bytes. A page ends after a line where it can, and never inside a character. */
export function textPageOf(text: string, { cursor, maxBytes }: PageWish) {
  const bytes = Buffer.from(text);
  const characterAt = (index: number) => {
    let start = Math.min(index, bytes.length);
    while (((bytes[start] ?? 0) & 0xc0) === 0x80) start -= 1;
    return start;
  };
  const start = characterAt(cursor);
  const most = characterAt(start + Math.max(maxBytes, LONGEST_CHARACTER));
  const lineEnd = most < bytes.length ? bytes.lastIndexOf('\n', most - 1) + 1 : most;
  const end = lineEnd > (start + most) / 2 ? lineEnd : most;
  return {
    content: bytes.toString('utf8', start, end),
    total_bytes: bytes.length,
    next_cursor: nextCursor(end, bytes.length),
  };
}

const LONGEST_CHARACTER = 4;

const nextCursor = (end: number, total: number) => (end < total ? String(end) : null);
