/** The words for a modifier key, and the modifier that each stands for. "mod" depends on the platform. */
export const MODIFIER_KEYS: ReadonlyMap<string, Modifier> = new Map([
  ['control', 'ctrl'],
  ['ctrl', 'ctrl'],
  ['shift', 'shift'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['opt', 'alt'],
  ['meta', 'meta'],
  ['cmd', 'meta'],
  ['command', 'meta'],
  ['super', 'meta'],
  ['win', 'meta'],
  ['os', 'meta'],
]);

export type Modifier = 'ctrl' | 'alt' | 'shift' | 'meta';

/** The order in which modifiers are written. */
export const MODIFIERS: readonly Modifier[] = ['ctrl', 'alt', 'shift', 'meta'];

export const KEY_ALIASES: ReadonlyMap<string, string> = new Map([
  [' ', 'space'],
  ['spacebar', 'space'],
  ['esc', 'escape'],
  ['return', 'enter'],
  ['del', 'delete'],
  ['ins', 'insert'],
  ['pgup', 'pageup'],
  ['pgdn', 'pagedown'],
  ['pgdown', 'pagedown'],
  ['up', 'arrowup'],
  ['down', 'arrowdown'],
  ['left', 'arrowleft'],
  ['right', 'arrowright'],
  ['plus', '+'],
  ['minus', '-'],
  ['comma', ','],
  ['period', '.'],
  ['slash', '/'],
  ['backslash', '\\'],
  ['backquote', '`'],
  ['grave', '`'],
]);

/** The symbols above the keys of a US keyboard, each followed by the key that bears it. */
export const SHIFTED_KEY_BASE = pairs('!1 @2 #3 $4 %5 ^6 &7 *8 (9 )0 _- += {[ }] |\\ :; "\' <, >. ?/ ~`');

/** The same keys by their place on the keyboard. */
export const PUNCTUATION_CODE_BASE: ReadonlyMap<string, string> = new Map([
  ['Minus', '-'],
  ['Equal', '='],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backquote', '`'],
]);

export function isFunctionKey(key: string): boolean {
  return /^f\d+$/i.test(key);
}

/** One name for each key, however it is written. */
export function normalizeKeyName(text: string): string {
  const name = text === ' ' ? text : text.trim().toLowerCase();
  return KEY_ALIASES.get(name) ?? name;
}

/** The key that was held with Shift, in place of the symbol that this gives. */
export function normalizeShiftedKey(key: string, shift: boolean, code = ''): string {
  if (!shift) return key;
  return digitOfCode(code) ?? PUNCTUATION_CODE_BASE.get(code) ?? SHIFTED_KEY_BASE.get(key) ?? key;
}

/** The letter, digit or punctuation that a key bears on a US keyboard. */
export function characterOfCode(code: string): string | undefined {
  return (
    /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() ?? digitOfCode(code) ?? PUNCTUATION_CODE_BASE.get(code)
  );
}

function digitOfCode(code: string): string | undefined {
  return /^Digit(\d)$/.exec(code)?.[1];
}

function pairs(text: string): ReadonlyMap<string, string> {
  return new Map(text.split(' ').map((pair) => [pair.charAt(0), pair.charAt(1)]));
}
