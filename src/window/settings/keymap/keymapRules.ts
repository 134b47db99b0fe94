/*
 * Holds the keymap rules that the panel and the chord editor share, free of any drawing: the texts
 * of a command, what a search finds, what gets stored, and which conflicts a chord would cause.
 */
import type { ResolvedKeybinding } from '../../../shared/keymap/bindings';
import type { KeybindingCommand } from '../../../shared/keymap/commands';
import { detectDuplicateKeybindings, type KeybindingConflict } from '../../../shared/keymap/conflicts';
import { formatKeybinding } from '../../../shared/keymap/display';
import { chordToString, type KeyStroke } from '../../../shared/keymap/strokes';
import { t } from '../../../shared/language';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';

export const titleOf = (commandId: string) => t(`keymap.command.${commandId}.title`);
export const descriptionOf = (commandId: string) => t(`keymap.command.${commandId}.description`);

/**
 * The keys are searched both as stored and as displayed, so either notation finds them. A blank
 * query matches every binding.
 */
export function matchesBinding({ command, rawKey }: ResolvedKeybinding, query: string): boolean {
  const { id, category } = command;
  return [titleOf(id), id, descriptionOf(id), category, rawKey, formatKeybinding(rawKey)].some((text) =>
    text.toLowerCase().includes(query.trim().toLowerCase()),
  );
}

/** The user's own keys after one change. The default's text is not stored. */
export function withOverride(
  stored: JsonValue | undefined,
  command: KeybindingCommand,
  text: string,
): JsonObject {
  // Spreading false adds nothing, so a missing or malformed stored value starts an empty object.
  // The copy leaves the stored one untouched.
  const overrides: JsonObject = { ...(isPlainObject(stored) && stored), [command.id]: text };
  // Without an entry the default applies. The texts are compared, not the keys, so another
  // spelling of the default is kept as an override. An empty text stays as an entry unless the
  // default is empty too.
  if (text === command.defaultKey) delete overrides[command.id];
  return overrides;
}

/** What would be in the way if the command had this chord. */
export function conflictsOfCandidate(
  bindings: readonly ResolvedKeybinding[],
  commandId: string,
  chord: KeyStroke[],
): KeybindingConflict[] {
  // Only this command's binding is exchanged, in a new list, and the chord and its normalized text
  // change together so that they agree. The check then runs over all commands, as it does in the
  // panel.
  const tried = bindings.map((binding) =>
    binding.command.id === commandId ? { ...binding, chord, normalizedKey: chordToString(chord) } : binding,
  );
  return detectDuplicateKeybindings(tried).get(commandId) ?? [];
}
