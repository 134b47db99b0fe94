import { expect, it } from 'vitest';
import type { Screen } from '../../desktop/types';
import { placeWindow } from './windowPlacement';

const screen = (x: number, width: number, height: number, primary = true): Screen => {
  const bounds = { x, y: 0, width, height };
  return { id: `${x}`, primary, bounds, workArea: bounds, scaleFactor: 1 };
};
const arm = { x: 100, y: 80, width: 1520, height: 940 };

it.each([
  ['beside the other window', [screen(0, 1920, 1080)], arm, { x: 132, y: 112, width: 1520, height: 940 }],
  ['in the middle', [screen(0, 1280, 720)], undefined, { x: 24, y: 24, width: 1232, height: 672 }],
  [
    'no smaller than its least size',
    [screen(50, 1000, 700)],
    undefined,
    { x: 50, y: 24, width: 1024, height: 652 },
  ],
  [
    'on the screen of the other window',
    [screen(0, 1280, 720), screen(1280, 1920, 1080, false)],
    { ...arm, x: 1700 },
    { x: 1680, y: 112, width: 1520, height: 940 },
  ],
  ['somewhere, when no screen is known', [], undefined, { width: 1520, height: 940 }],
])('opens a window %s', (_where, screens, open, bounds) => {
  expect(placeWindow(screens, open)).toEqual(bounds);
});
