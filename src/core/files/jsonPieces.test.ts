/*
 * Checks that the joined pieces equal the output of JSON.stringify, including undefined members,
 * quotes and text long enough for several pieces.
 */
import { expect, test } from 'vitest';
import { jsonPieces } from './jsonPieces';

test('the pieces together are the JSON of the value', () => {
  const text = 'line "1"\n測試'.repeat(20_000);
  const value = {
    a: [1, null, undefined, []],
    b: undefined,
    c: {},
    'd"': text,
    e: { f: [text, { g: false }] },
  };
  const pieces = [...jsonPieces(value)];
  expect(pieces.join('')).toBe(JSON.stringify(value));
  expect(pieces.length).toBeGreaterThan(2);
});
