import { isFunctionKey } from './keyNames';
import type { KeyStroke } from './strokes';

/** Select all, copy, paste, cut, undo and redo. */
export const STANDARD_TEXT_EDIT_KEYS: readonly string[] = ['a', 'c', 'v', 'x', 'z', 'y'];

/** A key that types or moves in a text field. */
export function isTypedStroke({ ctrl, alt, meta, key }: KeyStroke): boolean {
  return !ctrl && !alt && !meta && !isFunctionKey(key);
}

/** One of the shortcuts with which people edit text everywhere. */
export function isTextEditStroke({ ctrl, alt, shift, meta, key }: KeyStroke, isMac: boolean): boolean {
  const hasPrimaryOnly = ctrl === !isMac && meta === isMac && !alt && !shift;
  return hasPrimaryOnly && STANDARD_TEXT_EDIT_KEYS.includes(key);
}
