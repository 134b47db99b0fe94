// Output is foreign text, and the terminal library does whatever it says, a thousand million times if asked.
// These limits hold for the core's terminal and the page's alike, so that both show the same.

interface ScreenSize {
  readonly cols: number;
  readonly rows: number;
}

const LARGEST: ScreenSize = { cols: 1000, rows: 500 };
/** More than any script or emoji puts on one character. */
const MOST_MARKS = 8;
/** No character before this one combines with another. */
const FIRST_MARK = 0x300;

/** The sequences that the library carries out once for each of their count: final letter, and the most that shows. */
const MOST_BY_SEQUENCE: Record<string, (size: ScreenSize) => number> = {
  S: ({ rows }) => rows,
  T: ({ rows }) => rows,
  L: ({ rows }) => rows,
  M: ({ rows }) => rows,
  I: ({ cols }) => cols,
  Z: ({ cols }) => cols,
  b: ({ cols, rows }) => cols * rows,
};

export function atMostLargestScreen({ cols, rows }: ScreenSize): ScreenSize {
  return { cols: Math.min(cols, LARGEST.cols), rows: Math.min(rows, LARGEST.rows) };
}

export function limitOutputToScreen(terminal: ScreenSize): void {
  // The public hook of the parser gets only a copy of the counts.
  const inside: Inside = Reflect.get(terminal, '_core');
  for (const [final, most] of Object.entries(MOST_BY_SEQUENCE)) {
    inside.registerCsiHandler({ final }, ({ params }) => {
      params[0] = Math.min(params[0] ?? 0, most(terminal));
      return false;
    });
  }
  limitMarks(inside);
}

/** What the library's terminals have besides what it declares. */
interface Inside {
  registerCsiHandler(id: { final: string }, handle: (counts: { params: Int32Array }) => boolean): unknown;
  unicodeService: { wcwidth(codePoint: number): number };
  _inputHandler: { print(codePoints: Uint32Array, start: number, end: number): void };
}

/** Drops the marks beyond those that a character may have: drawing them takes the page minutes. */
function limitMarks({ _inputHandler: input, unicodeService: unicode }: Inside): void {
  const print = input.print.bind(input);
  let marks = 0;
  input.print = (codePoints, start, end) => {
    let kept = start;
    for (let at = start; at < end; at++) {
      const codePoint = codePoints[at] ?? 0;
      marks = codePoint >= FIRST_MARK && unicode.wcwidth(codePoint) === 0 ? marks + 1 : 0;
      if (marks <= MOST_MARKS) codePoints[kept++] = codePoint;
    }
    print(codePoints, start, kept);
  };
}
