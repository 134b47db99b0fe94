/*
 * Checks the pure helpers behind the bars: the toolchain label, the shortened path and the
 * switching of optional items. No component is rendered.
 */
import { expect, test } from 'vitest';
import { ALL_TERMINAL_CARD_ITEMS } from '../../../shared/settings/optionalItems';
import { toggleItem } from '../optionalItems';
import { formatCompactPath } from './compactPath';
import { activeToolchainInfo } from './toolchain';

// The rows with empty toolchains rely on the default settings for their targets. Python has no
// branch of its own and so shows the Rust toolchain.
test.each([
  ['kest-arm', { lang: 'go' }, {}, 'Go · linux/arm64'],
  ['kest-arm', { lang: 'cpp' }, {}, 'C++ · zig-musl'],
  ['kest-arm', { lang: 'python' }, {}, 'Rust · aarch64-musl'],
  ['kest-arm', undefined, { rust_target: 'x86_64-unknown-linux-gnu' }, 'Rust · x86_64-unknown-linux-gnu'],
  ['kest-desktop', { lang: 'ts-react-web' }, {}, 'Host · linux x64 · ts-react-web'],
] as const)('in a %s window %o is built with its toolchain', (persona, target, toolchains, label) => {
  const info = activeToolchainInfo({
    persona,
    project: undefined,
    target,
    platformArch: 'linux x64',
    toolchains,
  });
  // Only the short label is compared; the tooltip text depends on the language tables.
  expect(info.shortLabel).toBe(label);
});

// The root is the edge case here: trimming its slash leaves nothing, so the path itself is
// returned.
test.each([
  ['/home/u/work/app/src', '…/app/src'],
  ['/home/u/', '/home/u'],
  ['/', '/'],
  ['', '~'],
])('the folder %s is shortened to %s', (path, compact) => {
  expect(formatCompactPath(path)).toBe(compact);
});

test('an item switched on takes its place in the fixed order; unknown ones go', () => {
  expect(toggleItem(['cwd', 'branch'], 'agent_badge', ALL_TERMINAL_CARD_ITEMS)).toEqual([
    'branch',
    'cwd',
    'agent_badge',
  ]);
  // Switching an item off also drops 'mine', which is not in the fixed list.
  expect(toggleItem(['cwd', 'mine', 'branch'], 'branch', ALL_TERMINAL_CARD_ITEMS)).toEqual(['cwd', 'mine']);
});
