import { atom } from 'jotai';
import type { WindowContext } from '../state/context';
import { hasTerminalFocus } from '../terminals/terminalFocus';

const PAUSE_MS = 5_000;

const lastKeyAtom = atom(Number.NEGATIVE_INFINITY);

/** Notes when a key has gone to a terminal. */
export function followTyping({ store }: WindowContext): void {
  const note = () => hasTerminalFocus() && store.set(lastKeyAtom, performance.now());
  document.addEventListener('keydown', note, { capture: true, passive: true });
}

/** Somebody is in the middle of a sentence there: a terminal also has the focus while its user only waits. */
export const isTypingInTerminal = ({ store }: WindowContext): boolean =>
  hasTerminalFocus() && performance.now() - store.get(lastKeyAtom) < PAUSE_MS;
