/*
 * Cuts one sample output at each position to check that pictures stay whole and no text is lost,
 * then checks with fake timers that an unfinished picture is released.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { WholePictures } from './wholePictures';

afterEach(() => vi.useRealTimers());

const [BEGIN, END] = ['\x1b[?2026h', '\x1b[?2026l'];
const OUTPUT = `\x1b[1mfirst${BEGIN}one${BEGIN}two${END}\x1b[2m between ${BEGIN}three${END}`;

test('wherever the output is cut, no picture is handed on in parts, and nothing is lost', () => {
  for (let cut = 0; cut <= OUTPUT.length; cut++) {
    const pictures = new WholePictures();
    const parts: string[] = [];
    let told = 0;
    pictures.take(OUTPUT.slice(0, cut), (part) => parts.push(part));
    pictures.afterwards(() => told++);
    // Text still held back makes the joined parts shorter than the cut, and then the callback must
    // wait for the second take.
    const isWhole = parts.join('').length === cut;
    expect(told).toBe(isWhole ? 1 : 0);
    pictures.take(OUTPUT.slice(cut), (part) => parts.push(part));
    expect([told, parts.join('')]).toEqual([1, OUTPUT]);
    for (const part of parts) expect(part.lastIndexOf(BEGIN)).toBeLessThanOrEqual(part.lastIndexOf(END));
  }
});

test('a picture that does not end is waited for a second, however often its program prints', () => {
  vi.useFakeTimers();
  const pictures = new WholePictures();
  const parts: string[] = [];
  for (const chunk of [BEGIN, 'a', 'b', 'c']) {
    pictures.take(chunk, (part) => parts.push(part));
    // The wait counts from BEGIN: c comes at 900 ms, and the timer fires at 1000 ms, before the
    // loop ends at 1200.
    vi.advanceTimersByTime(300);
  }
  expect(parts).toEqual([`${BEGIN}abc`]);
  pictures.take('d', (part) => parts.push(part));
  expect(parts.at(-1)).toBe('d');
});
