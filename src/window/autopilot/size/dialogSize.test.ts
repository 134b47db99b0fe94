/*
 * Checks how a stored dialog size is fitted to the window or rejected when the module loads.
 */
import { createStore } from 'jotai';
import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => void vi.unstubAllGlobals());

// In a window 500 wide the limit is 500 - 24 = 476, which beats the minimum of 520.
test.each([
  ['{"width":5000,"height":5000}', [1280, 800], { width: 1256, height: 776 }],
  ['{"width":100,"height":400.4}', [1280, 800], { width: 520, height: 400 }],
  ['{"width":100,"height":900}', [500, 360], { width: 476, height: 336 }],
  ['{"width":900,"height":100}', [300, 200], { width: 320, height: 260 }],
  ['{"width":0,"height":600}', [1280, 800], null],
  ['{"width":"800","height":600}', [1280, 800], null],
  ['{', [1280, 800], null],
])('the stored size %s in a window of %j is %j', async (stored, [width, height], size) => {
  vi.stubGlobal('innerWidth', width);
  vi.stubGlobal('innerHeight', height);
  vi.stubGlobal('localStorage', { getItem: () => stored });
  // The size is read while the module is evaluated, so each case needs a new import after its
  // stubs.
  vi.resetModules();
  const { dialogSizeAtom } = await import('./dialogSize');
  expect(createStore().get(dialogSizeAtom)).toEqual(size);
});
