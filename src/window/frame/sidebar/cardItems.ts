import { atom } from 'jotai';
import { settingsAtom, workbenchList } from '../../state/settings';

/** What the user wants to see on every terminal card. */
export const terminalCardItemsAtom = atom((get) => workbenchList(get(settingsAtom), 'terminal_card_items'));
