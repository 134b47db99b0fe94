// Output is foreign text, and the terminal library does whatever it says, a thousand million times if asked.
// These limits hold for the core's terminal and the page's alike, so that both show the same.

interface ScreenSize {
  readonly cols: number;
  readonly rows: number;
}

const LARGEST: ScreenSize = { cols: 1000, rows: 500 };
/** More than any script or emoji puts on one character. */
const MOST_MARKS = 16;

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

/** To be called once the terminal's version of Unicode has been chosen. */
export function limitOutputToScreen(terminal: ScreenSize): void {
  // The public hook of the parser gets only a copy of the counts.
  const inside: Inside = Reflect.get(terminal, '_core');
  for (const [final, most] of Object.entries(MOST_BY_SEQUENCE)) {
    inside.registerCsiHandler({ final }, ({ params }) => {
      params[0] = Math.min(params[0] ?? 0, most(terminal));
      return false;
    });
  }
  limitMarks(inside.unicodeService._activeProvider);
}

/** What the library's terminals have besides what it declares. */
interface Inside {
  registerCsiHandler(id: { final: string }, handle: (counts: { params: Int32Array }) => boolean): unknown;
  unicodeService: { _activeProvider: UnicodeRules };
}

interface UnicodeRules {
  /** Bits: whether it joins the cell before; two for its width; the rest comes back with the next character. */
  charProperties(codePoint: number, preceding: number): number;
}

const JOINS = 1;
const ONE_CELL_WIDE = 2;
const COUNT_SHIFT = 3;

/** A mark too many begins a cell of its own. */
function limitMarks(rules: UnicodeRules): void {
  const usual = rules.charProperties.bind(rules);
  rules.charProperties = (codePoint, preceding) => {
    const properties = usual(codePoint, preceding);
    if (!(properties & JOINS)) return properties;
    const marks = (preceding >> COUNT_SHIFT) + 1;
    return marks > MOST_MARKS ? ONE_CELL_WIDE : properties | (marks << COUNT_SHIFT);
  };
}
