import type { ResolvedKeybinding } from './bindings';

export interface KeybindingConflict {
  /** "prefix": the keys of one command are the beginning of the other's, which can then not be reached. */
  kind: 'exact' | 'prefix';
  commandId: string;
  conflictingCommandId: string;
  conflictingTitle: string;
  normalizedKey: string;
}

/** The conflicts of every command that has some, by command id. */
export function detectDuplicateKeybindings(
  bindings: readonly ResolvedKeybinding[],
): Map<string, KeybindingConflict[]> {
  const bound = bindings.filter((binding) => binding.normalizedKey);
  const conflicts = bound.map((binding): [string, KeybindingConflict[]] => [
    binding.command.id,
    bound.flatMap((other) => (other === binding ? [] : conflictOf(binding, other))),
  ]);
  return new Map(conflicts.filter(([, found]) => found.length > 0));
}

function conflictOf(binding: ResolvedKeybinding, other: ResolvedKeybinding): KeybindingConflict[] {
  const [one, two] = [binding.normalizedKey, other.normalizedKey];
  const isPrefix = one.startsWith(`${two} `) || two.startsWith(`${one} `);
  if (one !== two && !isPrefix) return [];
  return [
    {
      kind: isPrefix ? 'prefix' : 'exact',
      commandId: binding.command.id,
      conflictingCommandId: other.command.id,
      conflictingTitle: other.command.title,
      normalizedKey: two,
    },
  ];
}
