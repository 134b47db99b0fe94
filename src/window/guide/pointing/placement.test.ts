/*
 * Pins exact card positions for fixed window sizes, so a changed margin or another order in which
 * the sides are tried shows up here.
 */
import { expect, test } from 'vitest';
import { computePopoverPosition } from './placement';

const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });

test.each([
  ['right of a small control', box(100, 100, 200, 40), undefined, [312, 100, 'right']],
  ['below a wide one', box(0, 0, 1280, 40), undefined, [445, 52, 'bottom']],
  ['above the status bar', box(0, 776, 1280, 24), undefined, [445, 484, 'top']],
  ['left of a column at the right edge', box(980, 40, 300, 740), undefined, [578, 40, 'left']],
  ['in the corner of what fills the window', box(0, 0, 1280, 800), undefined, [872, 476, 'bottom']],
  ['in the middle without a control', null, undefined, [445, 260, 'center']],
  ['left of the chat', box(700, 40, 100, 30), 880, [478, 82, 'bottom']],
  ['over a chat that leaves no room', box(700, 40, 100, 30), 400, [812, 40, 'right']],
])('a card stands %s', (_, target, chatLeft, [left, top, placement]) => {
  // Chat at 880: the card must end 12 before it, so left is 880 - 390 - 12 = 478. Chat at 400: not
  // more than 390 + 32, so the full width of 1280 counts.
  const room = { width: 1280, height: 800, chatLeft };
  expect(computePopoverPosition(target, { width: 390, height: 280 }, room)).toEqual({ left, top, placement });
});

test('a tip on a form leaves the buttons below it free', () => {
  const [form, tip] = [box(290, 120, 700, 435), { width: 324, height: 146, keepsBelowFree: true }];
  // 85 below and 120 above are both less than the needed 146 + 24, so the tip ends with the form,
  // at 120 + 435.
  expect(computePopoverPosition(form, tip, { width: 1024, height: 640 }).top + tip.height).toBe(555);
});

test('a tip covers the edge of the status bar rather than the form', () => {
  const [form, tip] = [box(290, 102, 700, 268), { width: 324, height: 146, keepsBelowFree: true }];
  // Above the status bar 157 remain, too little for 170; the whole window leaves 183.
  const room = { width: 1024, height: 553, statusBar: 26 };
  expect(computePopoverPosition(form, tip, room).top).toBe(382);
});
