import { MODIFIER_KEYS, MODIFIERS, normalizeKeyName, normalizeShiftedKey } from './keyNames';
import { detectIsMacPlatform } from './platform';

/** One key press. */
export interface KeyStroke {
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
  /** In lower case; with Shift, the character without it. */
  key: string;
}

const MODIFIER_GLYPHS = { '⌘': 'meta', '⌃': 'ctrl', '⌥': 'alt', '⇧': 'shift' } as const;

/** Reads "mod+k mod+s": the strokes of a chord, or undefined when one of them is no stroke. */
export function parseKeybinding(text: string, isMac = detectIsMacPlatform()): KeyStroke[] | undefined {
  const strokes = splitChordParts(text).map((part) => parseKeyStroke(part, isMac));
  const valid = strokes.filter((stroke) => stroke !== undefined);
  return valid.length > 0 && valid.length === strokes.length ? valid : undefined;
}

/** Strokes are separated by blanks or commas; a comma after "+", "-" or a modifier glyph is a key. */
export function splitChordParts(text: string): string[] {
  if (text.trim() === ',') return [','];
  return text.split(/\s+|(?<![-+⌘⌃⌥⇧]),\s*/).filter(Boolean);
}

export function parseKeyStroke(text: string, isMac = detectIsMacPlatform()): KeyStroke | undefined {
  const stroke: KeyStroke = { ctrl: false, alt: false, shift: false, meta: false, key: '' };
  const words = text.trim().replace(/[⌘⌃⌥⇧]/g, (glyph) => {
    if (isGlyph(glyph)) stroke[MODIFIER_GLYPHS[glyph]] = true;
    return '';
  });
  // A separator that stands where a part would begin is that part: "ctrl++" ends with the key "+".
  const parts = [...words.matchAll(/(.[^-+]*)[-+]?/gs)].map(([, part = '']) => part.trim().toLowerCase());
  const key = normalizeKeyName(parts.pop() ?? '');
  for (const part of parts) {
    const modifier = modifierOf(part, isMac);
    if (!modifier) return undefined;
    stroke[modifier] = true;
  }
  if (!key || modifierOf(key, isMac)) return undefined;
  return { ...stroke, key: normalizeShiftedKey(key, stroke.shift) };
}

/** The one way to write a chord, which reads the same on every platform. */
export function chordToString(chord: readonly KeyStroke[]): string {
  return chord.map(strokeToString).join(' ');
}

export function strokeToString(stroke: KeyStroke): string {
  return [...MODIFIERS.filter((modifier) => stroke[modifier]), stroke.key].join('+');
}

export function strokesMatch(one: KeyStroke, other: KeyStroke): boolean {
  return strokeToString(one) === strokeToString(other);
}

function isGlyph(text: string): text is keyof typeof MODIFIER_GLYPHS {
  return Object.hasOwn(MODIFIER_GLYPHS, text);
}

function modifierOf(word: string, isMac: boolean) {
  if (word === 'mod') return isMac ? 'meta' : 'ctrl';
  return MODIFIER_KEYS.get(word);
}
