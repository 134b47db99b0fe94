/*
 * Runs `limitOutputToScreen` on real terminals of both kinds with the same input, so that a
 * difference between them shows up as a failure of one. `open` makes a limited terminal and a
 * `write` that resolves once its text has been parsed, which is why the buffer may be read right
 * after awaiting it. Errors caught while parsing arrive at a shared spy on `console.error`. Two
 * tests feed fixed sequences; the last feeds random ones until its time is up.
 */
import unicode11 from '@xterm/addon-unicode11';
import headless from '@xterm/headless';
import widget from '@xterm/xterm';
import { afterEach, expect, test, vi } from 'vitest';
import { limitOutputToScreen } from './screenLimits';

const OPTIONS = { allowProposedApi: true, scrollback: 20, logLevel: 'off' } as const;
/** As the core reads a terminal, and as a window shows it. */
const KINDS = [
  ['core', headless.Terminal],
  ['window', widget.Terminal],
] as const;

const complaints = vi.spyOn(console, 'error').mockImplementation(() => {});
afterEach(() => complaints.mockClear());

function open(Terminal: (typeof KINDS)[number][1], cols: number, rows: number) {
  const terminal = new Terminal({ ...OPTIONS, cols, rows });
  terminal.loadAddon(new unicode11.Unicode11Addon());
  terminal.unicode.activeVersion = '11';
  limitOutputToScreen(terminal);
  const write = (text: string) => new Promise<void>((resolve) => terminal.write(text, resolve));
  return { terminal, write };
}

test.each(KINDS)('in the %s, all up to the last cell can be erased', async (_kind, Terminal) => {
  const { terminal, write } = open(Terminal, 10, 3);
  // The position 999;999 ends up in the last cell, column 10 of row 3. Erasing above leaves the
  // cursor there, so the "!" lands in that cell.
  await write('one\r\ntwo\x1b[999;999H\x1b[1J!');
  // The same on the alternate screen with the "?" form. The cursor then goes home, so this "!"
  // stands first in row 1.
  await write('\x1b[?1049hone\x1b[999;999H\x1b[?1J\x1b[H!');
  const { normal, active } = terminal.buffer;
  const read = (screen: typeof active) => [0, 1, 2].map((row) => screen.getLine(row)?.translateToString());
  expect([read(normal), read(active)]).toEqual([
    [' '.repeat(10), ' '.repeat(10), '         !'],
    ['!         ', ' '.repeat(10), ' '.repeat(10)],
  ]);
  expect(complaints).not.toHaveBeenCalled();
});

test.each(KINDS)('a terminal of the %s goes on after an error', async (_kind, Terminal) => {
  const { terminal, write } = open(Terminal, 10, 3);
  terminal.parser.registerOscHandler(7, () => {
    throw new Error('unforeseen');
  });
  // "a" is printed before the handler throws; "lost" belongs to the same piece and goes with it.
  // The next write continues behind "a".
  await write('a\x1b]7;x\x07lost');
  await write('b');
  expect(terminal.buffer.active.getLine(0)?.translateToString(true)).toBe('ab');
  expect(complaints).toHaveBeenCalledTimes(1);
});

test.each(KINDS)('random output neither fails nor stops a terminal of the %s', async (_kind, Terminal) => {
  const below = (end: number) => Math.floor(Math.random() * end);
  const oneOf = <T>(values: readonly T[]) => values[below(values.length)] as T;
  const character = (first: number, last: number) => String.fromCharCode(first + below(last - first));
  // A missing count, small ones, some beyond the screen, and the largest that a signed 32-bit
  // number holds.
  const count = () => oneOf(['', '0', '1', '2', '3', '5', '80', '999', '2147483647']);
  const sequence = () => {
    const counts = Array.from({ length: below(4) }, count).join(oneOf([';', ';', ':']));
    // Cases 7 to 11 have no branch of their own, so five in twelve are ordinary control sequences.
    switch (below(12)) {
      case 0:
        return `\x1b[?${oneOf(['47', '1047', '1049'])}${oneOf(['h', 'l'])}`;
      case 1:
        return `\x1b[${oneOf(['', '?'])}${oneOf(MODES)}${oneOf(['h', 'l'])}`;
      case 2:
        return `\x1b${character(0x20, 0x7f)}`;
      case 3:
        return character(0, 0x20);
      case 4:
        return oneOf(['text', '中文', 'e\u0301\u0302', '👩‍👧', '\ud83d', '\x9b', 'x'.repeat(below(99))]);
      case 5:
        return `\x1b${oneOf([']', 'P', '_', '^'])}${counts}${oneOf(['$q', '+q', ';?', ';a'])}${oneOf(['m', 'r', ''])}`;
      case 6:
        return `\x1b[${oneOf(['?', '>', '=', '!'])}${counts}${oneOf(['', ' ', '"', '$'])}${character(0x40, 0x7f)}`;
      default:
        return `\x1b[${oneOf(['', '?'])}${counts}${oneOf([...'ABCDEFGHIJKLMPSTXZ@`abdefgmrsu'])}`;
    }
  };
  // Not all of it waits for the end of a text that nothing ends.
  const output = () => Array.from({ length: 30 }, () => sequence() + oneOf(['', '\x18'])).join('');

  const end = Date.now() + RANDOM_MS;
  while (Date.now() < end) {
    const { terminal, write } = open(Terminal, 20, 8);
    const steps: unknown[] = [];
    for (let turn = 0; turn < 20; turn++) {
      const size = [1 + below(30), 1 + below(10)] as const;
      const text = output();
      // Recorded before it runs, so that a failure prints all sizes and texts that led to it; the
      // input is random and could not be repeated otherwise.
      steps.push(size, text);
      terminal.resize(...size);
      await write(text);
      expect(complaints, JSON.stringify(steps)).not.toHaveBeenCalled();
    }
    terminal.dispose();
  }
});

/** For each kind of terminal. */
const RANDOM_MS = 1_500;
const MODES = '1 3 4 6 7 12 20 25 45 66 1000 1004 1006 1048 2004 2026'.split(' ');
