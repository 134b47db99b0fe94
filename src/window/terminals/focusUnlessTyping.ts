import type { PersistentTermSession } from './persistentTermSession';

const IN_USE = 'input, textarea, select, [contenteditable], [role="menu"], [role="dialog"]';

/** Gives the terminal the keyboard, but never takes it from a field or a menu in use, or from a tour's card. */
export function focusUnlessTyping({ wrap }: PersistentTermSession): void {
  const inUse = document.activeElement?.closest(IN_USE);
  if (!inUse || inUse.classList.contains('xterm-helper-textarea')) wrap.focus();
}
