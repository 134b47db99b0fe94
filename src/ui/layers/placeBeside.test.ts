/*
 * Checks `placeBeside` with plain numbers, one row for each rule of placement, so no DOM is
 * needed.
 */
import { expect, test } from 'vitest';
import { placeBeside } from './placeBeside';

const screen = { width: 1000, height: 600 };
const menu = { width: 300, height: 200 };

// In the third row the room below is 600 - 8 - 604 = -12, so the top is 574 - 4 - 200 = 370. In
// the last, 838 is cut to 1000 - 8 - 300 = 692.
test.each([
  ['below its anchor', { left: 100, top: 40, width: 50, height: 28 }, 'start', { left: 100, top: 72 }],
  ['at the right edge', { left: 500, top: 40, width: 50, height: 28 }, 'end', { left: 250, top: 72 }],
  [
    'above a bar at the foot',
    { left: 100, top: 574, width: 50, height: 26 },
    'start',
    { left: 100, top: 370 },
  ],
  ['never past the window', { left: 980, top: 40, width: 16, height: 28 }, 'center', { left: 692, top: 72 }],
] as const)('a floating box stands %s', (_, anchor, align, place) => {
  expect(placeBeside(anchor, menu, screen, align)).toEqual(place);
});
