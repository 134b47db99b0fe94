import { isPlainObject } from '../../shared/settings/plainObjects';

const PIECE_LENGTH = 64 * 1024;

/**
 * A value as JSON in pieces of moderate length, made as they are asked for: megabytes are then written without
 * holding up everything else that the process does. The value must not change meanwhile.
 */
export function* jsonPieces(value: unknown): Generator<string> {
  let piece = '';
  for (const token of tokens(value)) {
    piece += token;
    if (piece.length < PIECE_LENGTH) continue;
    yield piece;
    piece = '';
  }
  yield piece;
}

function* tokens(value: unknown): Generator<string> {
  if (Array.isArray(value)) {
    yield* group(
      '[',
      value.map((item) => ['', item] as const),
      ']',
    );
  } else if (isPlainObject(value)) {
    const members = Object.entries(value).filter(([, member]) => member !== undefined);
    yield* group(
      '{',
      members.map(([name, member]) => [`${JSON.stringify(name)}:`, member] as const),
      '}',
    );
  } else {
    yield JSON.stringify(value) ?? 'null';
  }
}

function* group(
  open: string,
  items: (readonly [label: string, value: unknown])[],
  close: string,
): Generator<string> {
  yield open;
  for (const [index, [label, value]] of items.entries()) {
    yield index === 0 ? label : `,${label}`;
    yield* tokens(value);
  }
  yield close;
}
