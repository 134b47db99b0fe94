/*
 * Writes escape sequences to a small HeadlessTerminal, waits for flush and compares the rows it
 * reads back. The cases cover huge repeat counts, long-running output, combining marks and the
 * list that is cut off at the right of a full screen. Reading must come before dispose, since a
 * disposed terminal returns no rows.
 */
import { expect, test } from 'vitest';
import { HeadlessTerminal } from './headlessTerminal';

async function screenAfter(output: string, cols = 10): Promise<string[]> {
  const terminal = new HeadlessTerminal(cols, 3);
  terminal.write(output, () => {});
  await terminal.flush();
  const screen = terminal.readScreen();
  terminal.dispose();
  return screen;
}

test.each([
  ['S', ['', ' !', '']],
  ['T', ['', ' !', '']],
  ['L', ['a', '!', '']],
  ['M', ['a', '!', '']],
  ['I', ['a', 'b        !', '']],
  ['Z', ['a', '!', '']],
  ['b', ['bbbbbbbbbb', 'bbbbbbbbbb', 'b!']],
])('the largest count of sequence %s does what the screen can show', async (final, screen) => {
  // The "!" shows where the cursor ended: after "I" in the last of ten columns, after "Z", "L" and
  // "M" in the first.
  expect(await screenAfter(`a\r\nb\x1b[2147483647${final}!`)).toEqual(screen);
});

test('sequences that take long let others have their turn, and nothing is lost between two turns', async () => {
  const terminal = new HeadlessTerminal(100, 30);
  let turns = 0;
  // The timer can fire only when parsing gives up the thread, so its count shows the turns others
  // got.
  const timer = setInterval(() => turns++, 1);
  // The 24,000 characters of scrolling are far more than one piece, and 1024 is no multiple of the
  // six in a sequence, so cuts fall inside sequences.
  terminal.write(`${'\x1b[999S'.repeat(4000)}${'😀'.repeat(40)}`, () => {});
  await terminal.flush();
  clearInterval(timer);
  expect(turns).toBeGreaterThan(5);
  expect(terminal.readScreen().join('')).toBe('😀'.repeat(40));
  terminal.dispose();
});

test('a letter keeps its marks, and no cell takes endless ones', async () => {
  // The marks take no column: "e" is in the first, the wide letter in the second and third, and
  // "!" in the fifth.
  expect(await screenAfter('e\u0323\u0302中\x1b[5G!')).toEqual(['e\u0323\u0302中 !', '', '']);
  // The letter and eight marks remain.
  expect((await screenAfter(`e${'\u0301'.repeat(100_000)}`))[0]).toHaveLength(9);
});

/** Eighteen columns: the border stands in the fourteenth. */
const beside = (...rows: [left: string, right: string][]) =>
  rows.map(([left, right]) => `${left}\x1b[14G│${right}`).join('\r\n');
/**
 * Switches to the alternate screen, where alone a list is looked for, and puts the cursor at the
 * top left.
 */
const FULL_SCREEN = '\x1b[?1049h\x1b[H';

test.each([
  [
    'a list beside the conversation is no part of it',
    FULL_SCREEN + beside(['訂單 a │ b', '  ✕ '], ['│ cell │ 單', 'x.ts'], ['─'.repeat(13), ' +1']),
    ['訂單 a │ b', '│ cell │ 單', '─────────────'],
  ],
  [
    'what is as wide as the screen stays whole',
    `${FULL_SCREEN}${beside(['', '  ✕ '])}\r\n${'─'.repeat(18)}\r\n❯ a draft, long`,
    ['', '─'.repeat(18), '❯ a draft, long'],
  ],
  [
    'the panes of other programs stay',
    FULL_SCREEN + beside(['let a = 1', '✕'], ['let b = 2', 'b']),
    ['let a = 1    │✕', 'let b = 2    │b', ''],
  ],
  ['output stays', beside(['', '  ✕ '], ['a', 'b']), ['             │  ✕', 'a            │b', '']],
])('%s', async (_, output, rows) => expect(await screenAfter(output, 18)).toEqual(rows));

test('of a full screen that has become narrower nothing beyond its edge is read', async () => {
  const terminal = new HeadlessTerminal(24, 2);
  terminal.write(`${FULL_SCREEN}a screen of 24 columns..`, () => {});
  await terminal.flush();
  terminal.resize(18, 2);
  // Erasing reaches only the new edge, so old text stays in the line beyond column 18 and would
  // hide the "✕" at its end.
  terminal.write(`\x1b[H\x1b[K${beside(['❯ a', '  ✕ '], ['b', 'x.ts'])}`, () => {});
  await terminal.flush();
  expect(terminal.readScreen()).toEqual(['❯ a', 'b']);
  // This reader does not cut at the border and keeps trailing blanks, hence all 18 columns.
  expect(terminal.readWithoutFaint(0, 1)).toEqual(['❯ a          │  ✕ ']);
  terminal.dispose();
});
