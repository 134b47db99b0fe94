/*
 * Feeds single lines of make output to idleTargetIn and compares the target it finds, or
 * undefined.
 */
import { expect, test } from 'vitest';
import { idleTargetIn } from './idleTargets';

test('a target is idle when make did nothing for a check, not when inner calls share what one of them has built', () => {
  const idle = [
    "make: 'test' is up to date.",
    "gmake: `libshop.a' is up to date.",
    "make: Nothing to be done for 'all'.",
    "make[2]: 'check' is up to date.",
  ];
  // An inner make counts only for an up-to-date target without a dot, which excludes `libcart.a`;
  // the echoed line fails because the pattern is anchored at the start.
  const usual = [
    "make[1]: Nothing to be done for 'lint'.",
    "make[2]: 'libcart.a' is up to date.",
    "make[1]: Leaving directory '/shop'",
    'make: *** [Makefile:2: unit] Error 1 (ignored)',
    "echo make: 'e2e' is up to date.",
  ];
  expect(idle.map(idleTargetIn)).toEqual(['test', 'libshop.a', 'all', 'check']);
  expect(usual.map(idleTargetIn)).toEqual(usual.map(() => undefined));
});
