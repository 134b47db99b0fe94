/*
 * Checks that the scrollback keeps exactly the end of the output, and that a replay loses
 * questions and reports but no other sequences.
 */
import { expect, test } from 'vitest';
import { SCROLLBACK_CHARACTERS, Scrollback, sanitizeReplayScrollback } from './scrollback';

test('the last output is kept, in chunks of any size', () => {
  const scrollback = new Scrollback();
  let all = '';
  for (let i = 0; i < 4000; i++) {
    // Chunks run from empty to 245 characters, as for 3999, which is repeated 49 times.
    const chunk = `${i},`.repeat(i % 50);
    all += chunk;
    scrollback.append(chunk);
  }
  scrollback.append('end');
  expect(scrollback.text).toBe(`${all}end`.slice(-SCROLLBACK_CHARACTERS));
});

test.each([
  ['questions', '\x1b[c\x1b[>0c\x1b[6n\x1b[?2026$p\x1b[?u\x1b[>q\x1b[18t\x1bP+q544e\x1b\\\x1bP$qm\x1b\\'],
  ['colour questions', '\x1b]10;?\x07\x1b]11;?\x1b\\\x1b]4;1;?\x07\x1b]7501;?\x07'],
  ['the clipboard', '\x1b]52;c;aGk=\x07'],
  ['exit reports', '\x1b]633;kest-exit-1:0\x07'],
])('a replay leaves out %s', (_what, sequences) => {
  // Setting the background stays, though asking for it goes.
  const kept = '\x1b[1;31mred\x1b]11;#000000\x07\x1b[2;1H';
  expect(sanitizeReplayScrollback(`a${sequences}${kept}`)).toBe(`a${kept}`);
});
