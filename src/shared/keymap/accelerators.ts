/*
 * Turns the text of a keybinding into the accelerator string of a native menu item, or into
 * undefined when a menu should not show those keys. The text is parsed into strokes, a lone stroke
 * that text fields do not need goes on, its key gets its menu name, and the held modifiers are put
 * in front.
 */
import { detectIsMacPlatform } from './platform';
import { parseKeybinding } from './strokes';
import { isTextEditStroke, isTypedStroke } from './textEditing';

const KEY_NAMES = new Map([
  ['space', 'Space'],
  ['enter', 'Return'],
  ['escape', 'Esc'],
  ['backspace', 'Backspace'],
  ['delete', 'Delete'],
  ['insert', 'Insert'],
  ['tab', 'Tab'],
  ['home', 'Home'],
  ['end', 'End'],
  ['pageup', 'PageUp'],
  ['pagedown', 'PageDown'],
  ['arrowup', 'Up'],
  ['arrowdown', 'Down'],
  ['arrowleft', 'Left'],
  ['arrowright', 'Right'],
  ['+', 'Plus'],
]);

/** The keys of a menu item, such as "Control+Shift+W". Chords and keys that people type have none. */
export function keybindingToAccelerator(text: string, isMac = detectIsMacPlatform()): string | undefined {
  const [stroke, ...more] = parseKeybinding(text, isMac) ?? [];
  // "ctrl+c" gives undefined where it copies text, but "Control+C" on macOS, where Command does
  // the copying.
  if (!stroke || more.length > 0 || isTypedStroke(stroke) || isTextEditStroke(stroke, isMac))
    return undefined;
  const key = acceleratorKey(stroke.key);
  if (!key) return undefined;
  const modifiers = [
    stroke.ctrl && 'Control',
    stroke.alt && 'Alt',
    stroke.shift && 'Shift',
    stroke.meta && (isMac ? 'Command' : 'Super'),
  ];
  // A modifier that is not held has left false in the list; the filter drops it before joining.
  return [...modifiers, key].filter(Boolean).join('+');
}

function acceleratorKey(key: string): string | undefined {
  // Function keys count up to f24, so "f25" has no accelerator.
  const isNamedAsItIs = key.length === 1 || /^f([1-9]|1\d|2[0-4])$/.test(key);
  // The map is asked first because "+" is a single character too and would otherwise come out as
  // the very sign that joins the parts.
  return KEY_NAMES.get(key) ?? (isNamedAsItIs ? key.toUpperCase() : undefined);
}
