import { atom } from 'jotai';
import { resolveKeybindings } from '../../shared/keymap/bindings';
import { formatKeybinding } from '../../shared/keymap/display';
import { sectionOf, settingsAtom } from './settings';

/** The user's own keys, by command. */
export const ownKeysAtom = atom((get) => sectionOf(get(settingsAtom), 'keybindings'));
export const keybindingsAtom = atom((get) => resolveKeybindings(get(ownKeysAtom)));

/** Answers the keys of a command as people read them; empty when it has none. */
export const getShortcutLabelAtom = atom((get) => {
  const keys = new Map(get(keybindingsAtom).map(({ command, rawKey }) => [command.id, rawKey]));
  return (commandId: string): string => {
    const rawKey = keys.get(commandId);
    return rawKey ? formatKeybinding(rawKey) : '';
  };
});
