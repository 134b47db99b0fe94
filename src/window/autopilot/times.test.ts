/*
 * Checks the time formats at their edges: negative durations, rounding that carries into the next
 * minute or hour, and unreadable dates.
 */
import { expect, test } from 'vitest';
import { formatDateTime, formatDuration } from './times';

test.each([
  [-5, '00:00'],
  [59_500, '01:00'],
  [3_599_600, '1:00:00'],
  [3_725_000, '1:02:05'],
])('%d ms read %s', (ms, text) => expect(formatDuration(ms)).toBe(text));

test.each([
  ['', '—'],
  ['soon', 'soon'],
  ['2026-03-02T09:05:01', '2026-03-02 09:05:01'],
])('the time "%s" reads %s', (iso, text) => expect(formatDateTime(iso)).toBe(text));
