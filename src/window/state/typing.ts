import { t } from '../../shared/language';
import {
  activeSessionIdAtom,
  enabledPanelsAtom,
  sessionsAtom,
  visiblePaneIdsAtom,
  workbenchViewAtom,
} from './cells';
import type { WindowContext } from './context';
import { showNotice } from './notice';
import type { Sessions } from './sessions';

const ENTER_DELAY_MS = 250;

/**
 * Types a line for the user and submits it a moment later, but only into the terminal for which it was meant: one
 * that was closed, restarted or asks for a permission meanwhile gets nothing.
 */
export function submitLine(
  window: WindowContext,
  sessions: Sessions,
  sessionId: string,
  text: string,
): boolean {
  const launch = sessions.launchOf(sessionId);
  const stillMeant = () => {
    const session = sessions.find(sessionId);
    return (
      !!session && session.lastStatus !== 'waiting_permission' && sessions.launchOf(sessionId) === launch
    );
  };
  if (!stillMeant()) {
    showNotice(window.store, t('terminal.notTyped'));
    return false;
  }
  window.core.writePty(sessionId, text);
  setTimeout(() => {
    if (stillMeant()) window.core.writePty(sessionId, '\r');
    else showNotice(window.store, t('terminal.notSubmitted'));
  }, ENTER_DELAY_MS);
  return true;
}

/** Sends a command of a panel or the status bar to the terminal that the user works in. */
export function sendCommandToActiveTerminal(
  window: WindowContext,
  sessions: Sessions,
  command: string,
): void {
  const { store, core } = window;
  store.set(workbenchViewAtom, 'coding-area');
  store.set(enabledPanelsAtom, (panels) => ({ ...panels, terminals: true }));
  const target =
    store.get(activeSessionIdAtom) ?? store.get(visiblePaneIdsAtom)[0] ?? store.get(sessionsAtom)[0]?.id;
  if (!target) return;
  const line = /^([^\r]+)\r$/.exec(command)?.[1];
  if (line === undefined) core.writePty(target, command);
  else submitLine(window, sessions, target, line);
}
