/*
 * Tests the flags made from actuation requests and the faults found in profile files, neither of
 * which needs a board.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectTree } from '../../paths/projectTree.fixture';
import { actuationFlags } from './actuation';
import { validate_board_profile } from './profileValidation';

// The row with $(reboot) shows that an LED's name reaches the shell inside single quotes, and that
// a brightness which is no number becomes 0.
test.each([
  [{}, "--led 'rgb-green' --brightness 255"],
  [{ brightness: -4 }, "--led 'rgb-green' --brightness 0"],
  [{ brightness: '128.9', action: 'other' }, "--led 'rgb-green' --brightness 128"],
  [{ brightness: '; reboot', led: '$(reboot)' }, "--led '$(reboot)' --brightness 0"],
  [{ action: 'simulate_button', button: 'S9' }, '--simulate-button S7'],
])('the request %j tells the agent %s', (request, flags) => {
  expect(actuationFlags(request)).toBe(flags);
});

async function faultsOf(profile: unknown): Promise<string[]> {
  const folder = projectTree({ 'profile.json': JSON.stringify(profile) });
  return (await validate_board_profile(join(folder, 'profile.json'))).errors.map(String);
}

// Having no warnings means that each picture was found on this computer. The verification is null
// because the board is not asked by default.
test("the board's own profile is valid and has its pictures", async () => {
  expect(await validate_board_profile()).toMatchObject({ ok: true, warnings: [], target_verification: null });
});

test('every fault of a profile is named, whatever stands in the place of a record', async () => {
  // The eight are the six missing sections, the empty hotspots and the empty LEDs. Expansion
  // headers may be absent.
  expect(await faultsOf(null)).toHaveLength(8);
  // The first hotspot sits on both ends of the range and gives no fault, even without an id.
  const hotspots = [
    { top_pct: 0, left_pct: 100 },
    { id: 'a', top_pct: 100.5, left_pct: '5' },
  ];
  const leds = [{ name: 'a', path: '/a', safe_default: 0 }, 7];
  const sections = { schema_version: '1', profile_id: 'p', identity: {}, visual_layout: { hotspots } };
  expect(await faultsOf({ ...sections, peripherals: { leds }, expansion_headers: [{ id: 'x' }] })).toEqual([
    "Missing required top-level section: 'capabilities'",
    "Hotspot 'a' has invalid top_pct=100.5 (must be 0..100)",
    `Hotspot 'a' has invalid left_pct="5" (must be 0..100)`,
    'LED entry missing name/path/safe_default: 7',
    'Expansion header entry missing id or pins[]: {"id":"x"}',
  ]);
});
