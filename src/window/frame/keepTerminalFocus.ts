import type { MouseEvent } from 'react';

const PRESSED_IN_PASSING = 'button, .session-card, .pane-header, .sash, .status-bar';

/** A button pressed with the pointer leaves the keyboard with the terminal that has it. */
export function keepTerminalFocus(event: MouseEvent): void {
  const isTerminal = document.activeElement?.classList.contains('xterm-helper-textarea');
  const pressed = event.target instanceof Element && event.target.closest(PRESSED_IN_PASSING);
  if (isTerminal && pressed) event.preventDefault();
}
