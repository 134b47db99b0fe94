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

interface LimitedTerminal extends ScreenSize {
  readonly buffer: { readonly active: { readonly cursorX: number; readonly cursorY: number } };
}

export function limitOutputToScreen(terminal: LimitedTerminal): void {
  // The public hook of the parser gets only a copy of the counts.
  const inside: Inside = Reflect.get(terminal, '_core');
  for (const [final, most] of Object.entries(MOST_BY_SEQUENCE)) {
    inside.registerCsiHandler({ final }, ({ params }) => {
      params[0] = Math.min(params[0] ?? 0, most(terminal));
      return false;
    });
  }
  for (const prefix of ['', '?']) {
    inside.registerCsiHandler({ prefix, final: 'J' }, ({ params }) => {
      if (params[0] === ERASE_ABOVE && isLastCell(terminal)) params[0] = ERASE_ALL;
      return false;
    });
  }
  limitMarks(inside);
  outliveErrors(inside);
}

const ERASE_ABOVE = 1;
const ERASE_ALL = 2;

/** From there, erasing what stands above is erasing all; the library fails, as it looks for a row below. */
function isLastCell({ cols, rows, buffer: { active } }: LimitedTerminal): boolean {
  return active.cursorY === rows - 1 && active.cursorX >= cols - 1;
}

/** What the library's terminals have besides what it declares. */
interface Inside {
  registerCsiHandler(
    id: { prefix?: string; final: string },
    handle: (counts: { params: Int32Array }) => boolean,
  ): unknown;
  unicodeService: { wcwidth(codePoint: number): number };
  _inputHandler: {
    print(codePoints: Uint32Array, start: number, end: number): void;
    parse(piece: unknown, hasGoneOn?: boolean): unknown;
    _parser: { reset(): void };
  };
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

/** The library would give nothing more to a terminal in which an error was thrown: the piece's rest is lost instead. */
function outliveErrors({ _inputHandler: input }: Inside): void {
  const parse = input.parse.bind(input);
  input.parse = (piece, hasGoneOn) => {
    try {
      return parse(piece, hasGoneOn);
    } catch (error) {
      console.error('[Terminal]', error);
      input._parser.reset();
    }
  };
}
