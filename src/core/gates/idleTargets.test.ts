import { expect, test } from 'vitest';
import { watchIdleTargets } from './idleTargets';

test('a target is idle when make did nothing for a check, not when inner calls share what one of them has built', () => {
  const found = new Set<string>();
  const watch = watchIdleTargets(found);
  const idle = [
    "make: 'test' is up to date.",
    "gmake: `libshop.a' is up to date.",
    "make: Nothing to be done for 'all'.",
    "make[2]: 'check' is up to date.",
  ];
  const usual = [
    "make[1]: Nothing to be done for 'lint'.",
    "make[2]: 'libcart.a' is up to date.",
    "make[1]: Leaving directory '/shop'",
    'make: *** [Makefile:2: unit] Error 1 (ignored)',
    "echo make: 'e2e' is up to date.",
  ];
  for (const line of [...usual, ...idle])
    for (const half of [line.slice(0, 9), `${line.slice(9)}\n`]) watch(half);
  expect([...found]).toEqual(['test', 'libshop.a', 'all', 'check']);
});
