import type { ResolvedKeybinding } from './bindings';
import { isFunctionKey, MODIFIERS } from './keyNames';
import { detectIsMacPlatform } from './platform';
import { type KeyStroke, parseKeybinding } from './strokes';

const KEY_LABELS = new Map([
  ['pageup', 'PgUp'],
  ['pagedown', 'PgDn'],
  ['arrowup', 'Up'],
  ['arrowdown', 'Down'],
  ['arrowleft', 'Left'],
  ['arrowright', 'Right'],
  ['escape', 'Esc'],
  ['delete', 'Del'],
]);
const MAC_MODIFIERS = { ctrl: '⌃', alt: '⌥', shift: '⇧', meta: '⌘' };
const OTHER_MODIFIERS = { ctrl: 'Ctrl', alt: 'Alt', shift: 'Shift', meta: 'Win' };

/** A binding as people read it: "⇧⌘W" on macOS, "Ctrl+Shift+W" elsewhere. */
export function formatKeybinding(text: string, isMac = detectIsMacPlatform()): string {
  if (!text.trim()) return 'Unbound';
  const chord = parseKeybinding(text, isMac);
  return chord ? chord.map((stroke) => formatStrokeForDisplay(stroke, isMac)).join(' ') : text;
}

/** Answers the keys of a command as people read them; empty when it has none. */
export type ShortcutLabels = (commandId: string) => string;

export function shortcutLabelsOf(
  bindings: readonly ResolvedKeybinding[],
  isMac = detectIsMacPlatform(),
): ShortcutLabels {
  const keys = new Map(bindings.map(({ command, rawKey }) => [command.id, rawKey]));
  return (commandId) => {
    const rawKey = keys.get(commandId);
    return rawKey ? formatKeybinding(rawKey, isMac) : '';
  };
}

export function formatStrokeForDisplay(stroke: KeyStroke, isMac = detectIsMacPlatform()): string {
  const names = isMac ? MAC_MODIFIERS : OTHER_MODIFIERS;
  const held = MODIFIERS.filter((modifier) => stroke[modifier]).map((modifier) => names[modifier]);
  return [...held, formatKeyNameForDisplay(stroke.key)].join(isMac ? '' : '+');
}

export function formatKeyNameForDisplay(key: string): string {
  if (isFunctionKey(key)) return key.toUpperCase();
  return KEY_LABELS.get(key) ?? key.charAt(0).toUpperCase() + key.slice(1);
}

/** A text that names a key as macOS has it, with the keys that work here; without any, the mention goes. */
export function withShortcut(text: string, named: string, shortcut: string): string {
  if (shortcut) return text.replace(named, () => shortcut);
  return text.replace(` (${named})`, '').replace(`（${named}）`, '').replace(` · ${named}`, '');
}
