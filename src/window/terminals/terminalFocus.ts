/*
 * Tells whether the keyboard is in an xterm terminal, judged by its hidden textarea.
 */
import { useSyncExternalStore } from 'react';

export const hasTerminalFocus = (): boolean =>
  document.activeElement?.classList.contains('xterm-helper-textarea') === true;

export const useTerminalFocus = (): boolean =>
  useSyncExternalStore(onFocusChange, hasTerminalFocus, () => false);

function onFocusChange(tell: () => void): () => void {
  const end = new AbortController();
  // focusout also catches a focus that goes nowhere; one abort removes both listeners.
  for (const type of ['focusin', 'focusout']) addEventListener(type, tell, { signal: end.signal });
  return () => end.abort();
}
