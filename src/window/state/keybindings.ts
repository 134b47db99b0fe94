/*
 * Derives the user's own keys, the resolved bindings and their labels from the settings atom in
 * turn, so none of them is set by hand.
 */
import { atom } from 'jotai';
import { resolveKeybindings } from '../../shared/keymap/bindings';
import { shortcutLabelsOf } from '../../shared/keymap/display';
import { sectionOf, settingsAtom } from './settings';

/** The user's own keys, by command. */
export const ownKeysAtom = atom((get) => sectionOf(get(settingsAtom), 'keybindings'));
export const keybindingsAtom = atom((get) => resolveKeybindings(get(ownKeysAtom)));

export const getShortcutLabelAtom = atom((get) => shortcutLabelsOf(get(keybindingsAtom)));
