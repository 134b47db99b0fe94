/*
 * Checks which strokes count as the browser's own, which ones match a menu key, and which key
 * codes zooming uses. Strokes are written as text, such as "Ctrl Shift C", and `press` turns them
 * into the few event fields that the functions read, so no DOM is needed.
 */
import { expect, test } from 'vitest';
import { zoomKey } from '../pages/pageKeys';
import { isBrowserShortcut, isStroke } from './keys';

/** Of letters that are not Latin. */
const PLACES: Record<string, string> = { с: 'KeyC', С: 'KeyC', ц: 'KeyW' };

test.each([
  ['Alt ArrowLeft', false, true],
  ['Alt Backspace', false, true],
  ['Ctrl e', false, true],
  ['Ctrl Tab', true, true],
  ['Meta q', false, true],
  ['Meta Shift w', true, true],
  ['Meta t', true, true],
  ['Meta c', false, false],
  ['Ctrl с', false, false],
  ['Ctrl ц', false, true],
  ['Ctrl Shift C', false, true],
  ['Ctrl Shift С', false, true],
  ['Ctrl Shift V', false, false],
  ['Shift C', false, false],
])('%s is the browser’s own on a Mac: %s, elsewhere: %s', (stroke, onMac, elsewhere) => {
  const event = press(stroke);
  // The Cyrillic "с" has the place KeyC and so counts as the editing key "c": false on both
  // systems.
  expect([isBrowserShortcut(event, true), isBrowserShortcut(event, false)]).toEqual([onMac, elsewhere]);
});

test.each([
  ['Ctrl =', true],
  ['Ctrl Shift +', true],
  ['Ctrl +', true],
  ['Ctrl Alt +', false],
  ['Ctrl Shift *', false],
  ['+', false],
])('%s zooms in, which the menu has on "=": %s', (stroke, expected) => {
  // The rule has no Shift, yet "Ctrl Shift +" matches, because for "+" against "=" the Shift state
  // is ignored.
  const zoomIn = { key: '=', ctrl: true, alt: false, shift: false, meta: false };
  expect(isStroke(press(stroke), zoomIn)).toBe(expected);
});

function press(stroke: string) {
  // Reversed, the key comes first: "Ctrl Shift C" gives "C", then Shift and Ctrl.
  const [key = '', ...modifiers] = stroke.split(' ').reverse();
  const has = (name: string) => modifiers.includes(name);
  return {
    key,
    code: PLACES[key] ?? '',
    ...{ ctrlKey: has('Ctrl'), altKey: has('Alt'), shiftKey: has('Shift'), metaKey: has('Meta') },
    getModifierState: () => false,
  };
}

test('a Mac zooms by its own key codes', () => {
  expect(zoomKey(1, 'darwin')).toMatchObject({ text: '+', nativeVirtualKeyCode: 24, modifiers: 4 });
  expect(zoomKey(1, 'linux')).toEqual({
    ...{ key: '=', code: 'Equal', windowsVirtualKeyCode: 187, nativeVirtualKeyCode: 187 },
    modifiers: 2,
  });
});
