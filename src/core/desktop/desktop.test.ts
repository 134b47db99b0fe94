import { expect, test } from 'vitest';
import { askedBySystem } from './desktop';

test.each([
  ['chrome://newtab/', 'darwin', 'window'],
  ['about:blank', 'darwin', 'window'],
  ['https://example.com/', 'darwin', 'link'],
  ['file:///Users/anna/report.html', 'darwin', 'link'],
  ['chrome://newtab/', 'linux', undefined],
  ['https://example.com/', 'win32', undefined],
] as const)('a page %s that nobody asked for on %s means: %s', (url, platform, expected) => {
  expect(askedBySystem(url, platform)).toBe(expected);
});
