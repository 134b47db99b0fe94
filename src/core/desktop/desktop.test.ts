import { expect, test } from 'vitest';
import { isActivation } from './desktop';

test.each([
  ['chrome://newtab/', 'darwin', true],
  ['https://example.com/', 'darwin', false],
  ['chrome://newtab/', 'linux', false],
] as const)('a window of %s on %s is a click on the dock’s icon: %s', (url, platform, expected) => {
  expect(isActivation(url, platform)).toBe(expected);
});
