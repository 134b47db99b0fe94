/*
 * Feeds small inputs to the helpers that clean saved terminal text, read a reported folder and
 * turn settings into widget options, and compares the exact results. The cases need no terminal,
 * since each helper is called with a plain value.
 */
import { expect, test } from 'vitest';
import { reportedFolder } from './programRequests';
import { harmlessText, plainTextTail } from './savedText';
import { optionsOfSettings } from './widgetOptions';

test.each([
  ['a cursor request', 'a\x1b[6nb', 'ab'],
  ['a device request', 'a\x1b[>c\x1b[?1;2c\x1b[?2026$p\x1bP$qm\x1b\\b', 'ab'],
  ['a colour query', 'a\x1b]11;?\x07\x1b]10;?\x1b\\b', 'ab'],
  ['text for the clipboard', 'a\x1b]52;c;c2VjcmV0\x07b', 'ab'],
  ['colours', '\x1b[31ma\x1b[0m', '\x1b[31ma\x1b[0m'],
  ['nothing to see', '\x1b[6n \r\n', ''],
])('saved text with %s', (_what, saved, restored) => {
  expect(harmlessText(saved)).toBe(restored);
});

test('the last lines that say something, as people read them', () => {
  // The title and colours vanish, a lone `\r` parts "two" from "three", and blank lines do not
  // count. That leaves four lines, so a tail of 3 drops "one".
  const text = '\x1b]0;title\x07\x1b[1;32mone\x1b[0m  \r\n\r\n\x1bMtwo\rthree\n   \nfour';
  expect(plainTextTail(text, 3)).toBe('two\nthree\nfour');
});

test.each([
  ['file://host/C:/Users/a%20b', 'C:\\Users\\a b'],
  ['file:///home/u/p', '/home/u/p'],
  [' /tmp ', '/tmp'],
  ['file://%zz/', ''],
])('the folder in %j', (payload, folder) => {
  // A broken escape such as `%zz` has to give an empty string, not an exception.
  expect(reportedFolder(payload)).toBe(folder);
});

test('settings that cannot be used change nothing', () => {
  // The numbers fall just short of their rules: 9 is under 10, 0.8 under 1 and 50 under 100.
  const unusable = {
    font_size: 9,
    line_height: 0.8,
    scrollback: 50,
    cursor_style: 'heart',
    font_family: ' ',
  };
  expect(optionsOfSettings({ ...unusable, cursor_blink: 'no' })).toEqual({});
  expect(optionsOfSettings({ minimum_contrast_ratio: 30 })).toEqual({ minimumContrastRatio: 21 });
  expect(optionsOfSettings({ minimum_contrast_ratio: 0.5 })).toEqual({ minimumContrastRatio: 4.5 });
  // The widget breaks on a fraction of a line.
  expect(optionsOfSettings({ scrollback: 1000.5 })).toEqual({ scrollback: 1001 });
});
