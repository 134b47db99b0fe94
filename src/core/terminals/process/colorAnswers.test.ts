/*
 * Checks that questions for colours in a program's output get one reply each, however the output
 * is cut.
 */
import { expect, test } from 'vitest';
import { ColorAnswers, hexToOscRgb } from './colorAnswers';

test('each question for a colour is answered once, also one that comes in parts', () => {
  const written: string[] = [];
  const palette = { foreground: '#000000', background: '#ffffff' };
  const answers = new ColorAnswers({ write: (text) => void written.push(text) }, () => palette);
  const ask = (...chunks: string[]) => {
    for (const chunk of chunks) answers.take(chunk);
    // Taking the replies out leaves the next call only its own.
    return written.splice(0);
  };
  const text = '\x1b]10;rgb:0000/0000/0000\x1b\\';
  const ground = '\x1b]11;rgb:ffff/ffff/ffff\x1b\\';
  const question = 'a\x1b]10;?\x07\x1b[1mb\x1b]11;?\x1b\\c';
  expect(ask(question)).toEqual([text, ground]);
  // Spread out, the question arrives one character at a time.
  expect(ask(...question)).toEqual([text, ground]);
  palette.background = '#1e1e2e';
  expect(ask('\x1b]11;?\x1b', '\\')).toEqual(['\x1b]11;rgb:1e1e/1e1e/2e2e\x1b\\']);
  // No replies here: the first sets a colour, the second lacks its semicolon, the third has
  // another number.
  expect(ask('\x1b]11;#123456\x07', '\x1b]11', '?\x07', '\x1b]110;?\x07')).toEqual([]);
});

test.each([
  ['#FBFBFB', 'rgb:fbfb/fbfb/fbfb'],
  ['#1f8', 'rgb:1111/ffff/8888'],
  ['rgba(0, 0, 0, 0.2)', 'rgb:fbfb/fbfb/fbfb'],
])('the colour %s for a program', (color, answer) => {
  expect(hexToOscRgb(color)).toBe(answer);
});
