import { t } from '../../../shared/language';
import { activeSessionIdAtom, sessionsAtom, visiblePaneIdsAtom } from '../cells';
import type { WindowContext } from '../context';
import { showNotice } from '../notice';
import type { Sessions } from './sessions';

const ENTER_DELAY_MS = 250;

/**
 * Types into a terminal as it was when the user chose it, and submits the line a moment later unless the user is
 * to do so. One that was closed, restarted, left by its agent or asks for a permission meanwhile gets nothing.
 */
export function lineTyper(
  window: WindowContext,
  sessions: Sessions,
  sessionId: string,
): (text: string, submits?: boolean) => boolean {
  const agentHasLeft = () => sessions.find(sessionId)?.lastStatus === 'agent_exited';
  const chosen = { launch: sessions.launchOf(sessionId), agentHasLeft: agentHasLeft() };
  const isStillMeant = () =>
    !!sessions.find(sessionId) &&
    sessions.find(sessionId)?.lastStatus !== 'waiting_permission' &&
    sessions.launchOf(sessionId) === chosen.launch &&
    agentHasLeft() === chosen.agentHasLeft;

  return (text, submits = true) => {
    if (!isStillMeant()) {
      showNotice(window.store, t('terminal.notTyped'));
      return false;
    }
    window.core.writePty(sessionId, text);
    if (!submits) return true;
    setTimeout(() => {
      if (isStillMeant()) window.core.writePty(sessionId, '\r');
      else showNotice(window.store, t('terminal.notSubmitted'));
    }, ENTER_DELAY_MS);
    return true;
  };
}

/** Sends a command of a panel or the status bar to the terminal that the user works in. */
export function handleSendCommandToActiveTerminal(
  window: WindowContext,
  sessions: Sessions,
  command: string,
): void {
  const { store } = window;
  sessions.revealTerminals();
  const target =
    store.get(activeSessionIdAtom) ?? store.get(visiblePaneIdsAtom)[0] ?? store.get(sessionsAtom)[0]?.id;
  if (!target) return;
  window.widgets.focus(target);
  const line = /^([^\r]+)\r$/.exec(command)?.[1];
  lineTyper(window, sessions, target)(line ?? command, line !== undefined);
}
