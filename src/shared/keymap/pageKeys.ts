import type { ChordDispatcher } from './chordDispatcher';

/** Gives a page's key press to the keymap before the focused element sees it. */
export function handleKeyDown(event: KeyboardEvent, dispatcher: ChordDispatcher | undefined): void {
  const outcome = dispatcher?.handleKeyEvent(event, {
    isTextInput: isEditableDomTarget(event.target),
    isRepeat: event.repeat,
  });
  if (!outcome?.consumed) return;
  event.preventDefault();
  event.stopPropagation();
}

/** The input through which a terminal takes its keys is no text field: the keymap comes first there. */
export function isEditableDomTarget(target: EventTarget | null): boolean {
  if (!(target instanceof Element) || target.classList.contains('xterm-helper-textarea')) return false;
  if (['input', 'textarea', 'select'].includes(target.tagName.toLowerCase())) return true;
  return target instanceof HTMLElement && target.isContentEditable;
}
