import { isPlainObject } from '../settings/plainObjects';
import { DEFAULT_KEYBINDING_COMMANDS, type KeybindingCommand } from './commands';
import { detectIsMacPlatform } from './platform';
import { chordToString, type KeyStroke, parseKeybinding, strokesMatch } from './strokes';

/** A command with the keys that run it now. */
export interface ResolvedKeybinding {
  command: KeybindingCommand;
  /** As written in the settings or the defaults; empty when no key runs the command. */
  rawKey: string;
  /** The canonical text; empty without keys and for a text that is no binding. */
  normalizedKey: string;
  chord: KeyStroke[];
  invalid: boolean;
  isCustom: boolean;
}

export type ChordMatch =
  | { status: 'exact'; binding: ResolvedKeybinding }
  | { status: 'prefix'; prefix: KeyStroke[] }
  | { status: 'none' };

/** Lays the user's own keys, a record of command id to binding text, over the defaults. */
export function resolveKeybindings(overrides: unknown, isMac = detectIsMacPlatform()): ResolvedKeybinding[] {
  const own = new Map(isPlainObject(overrides) ? Object.entries(overrides) : []);
  return DEFAULT_KEYBINDING_COMMANDS.map((command) => {
    const rawKey = own.has(command.id) ? String(own.get(command.id) ?? '').trim() : command.defaultKey;
    const chord = parseKeybinding(rawKey, isMac);
    return {
      command,
      rawKey,
      normalizedKey: chordToString(chord ?? []),
      chord: chord ?? [],
      invalid: rawKey !== '' && !chord,
      isCustom: rawKey !== command.defaultKey,
    };
  });
}

/** What the strokes pressed so far are: a whole binding, the start of one, or neither. */
export function matchChordSequence(
  strokes: readonly KeyStroke[],
  bindings: readonly ResolvedKeybinding[],
): ChordMatch {
  if (strokes.length === 0) return { status: 'none' };
  const begun = bindings.filter(({ chord }) =>
    strokes.every((stroke, index) => chord[index] && strokesMatch(stroke, chord[index])),
  );
  const binding = begun.find(({ chord }) => chord.length === strokes.length);
  if (binding) return { status: 'exact', binding };
  return begun.length > 0 ? { status: 'prefix', prefix: [...strokes] } : { status: 'none' };
}
