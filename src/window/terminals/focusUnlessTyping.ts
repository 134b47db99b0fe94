import type { PersistentTermSession } from './persistentTermSession';

/** Gives the terminal the keyboard, but never takes it from a field or a menu in use. */
export function focusUnlessTyping({ wrap }: PersistentTermSession): void {
  const inUse = document.activeElement?.closest('input, textarea, select, [contenteditable], [role="menu"]');
  if (!inUse || inUse.classList.contains('xterm-helper-textarea')) wrap.focus();
}
