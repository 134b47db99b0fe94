import { characterOfCode, MODIFIER_KEYS, normalizeKeyName, normalizeShiftedKey } from './keyNames';
import { detectIsMacPlatform } from './platform';
import type { KeyStroke } from './strokes';

/** What is read of a page's keyboard event. */
export type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey' | 'metaKey' | 'isComposing' | 'keyCode'
>;

/** The legacy code of a key that an input method takes. */
const INPUT_METHOD = 229;

/** Undefined for a key that an input method takes and for a modifier that is pressed alone. */
export function keyboardEventToStroke(event: KeyPress, isMac = detectIsMacPlatform()): KeyStroke | undefined {
  const name = event.key?.toLowerCase();
  if (!name || event.isComposing || MODIFIER_KEYS.has(name)) return undefined;
  // With Option held, macOS gives another character or a dead key: "∫" for B.
  const character = isMac && event.altKey && name !== 'process' ? characterOfCode(event.code) : undefined;
  if (!character && (event.keyCode === INPUT_METHOD || name === 'dead' || name === 'process')) {
    return undefined;
  }
  const key = character ?? normalizeKeyName(event.key);
  if (!key) return undefined;
  return {
    ctrl: event.ctrlKey,
    alt: event.altKey,
    shift: event.shiftKey,
    meta: event.metaKey,
    key: normalizeShiftedKey(key, event.shiftKey, event.code),
  };
}
