/*
 * Pins how terminal text is normalised, unindented and hashed, with the raw input beside the
 * expected result.
 */
import { expect, test } from 'vitest';
import { cleanTerminalText, dedent, printableText, resultSignature } from './terminalText';

const LINES = [
  ['a\r\nb\rc\x1b\x07\x9b\td', 'a\nb\nc\td'],
  ['  • item', '  - item'],
  ['⏺ Done\u00a0now\u200b \ue0b0', 'Done now'],
  ['❯ prompt', '> prompt'],
  ['│ 1 │ 2 ┃', '| 1 | 2 |'],
  ['text\n──────\n\nmore', 'text\n\nmore'],
  ['├── a ▌', '+-- a'],
] as const;

test.each(LINES)('%j reads %j', (raw, clean) => {
  expect(cleanTerminalText(raw)).toBe(clean);
});

test('keeps what is no control character', () => {
  expect(printableText('漢字 é 😀\n')).toBe('漢字 é 😀\n');
});

test('removes the common indentation', () => {
  // Blank rows do not count for the common indentation, which is 4 here, so b keeps two of its six
  // spaces.
  expect(dedent(['', '    a', '', '      b', '    c  '])).toBe('a\n\n  b\nc');
  expect(dedent(['', ' '])).toBe('');
});

test('a screen has the same signature whatever blanks surround it', () => {
  const signature = resultSignature(['', 'a  ', 'b', '']);
  expect(signature).toMatch(/^[\da-f]{64}$/);
  expect(resultSignature(['a', 'b'])).toBe(signature);
  // Trimming the joined text removes only the first row's indentation; the space before b stays
  // and changes the hash.
  expect(resultSignature([' a', ' b'])).not.toBe(signature);
});
