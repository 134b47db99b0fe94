/*
 * Carries out the commands by which the guide reads this window or points at something in it.
 * Reading the state and clearing the highlight are answered here, under the command's `requestId`.
 * A highlight is answered here only when it is refused; an accepted one goes into
 * `guideHighlightAtom`, and the overlay that this brings up owes the answer.
 */
import { type GuideUiCommand, isDynamicGuideTargetId } from '../../../shared/guide/commands';
import { getUiComponentDoc } from '../../../shared/guide/uiCatalog';
import type { HubLink } from '../../hub/hubLink';
import type { WindowContext } from '../../state/context';
import {
  activePanelOverviewAtom,
  forcedPanelHintAtom,
  guideHighlightAtom,
  isToursDialogOpenAtom,
  runningTourAtom,
} from '../layers';
import { closeToursDialog } from '../tours/toursDialog';
import { isTypingInTerminal } from '../typing';
import { handleSyncTourView } from '../viewSync';
import { inspectVisibleControls } from './inventory';
import { buildUiStateSnapshot } from './snapshot';

/**
 * Narrows the union to the command with this action, so that each helper can read the fields of
 * its own kind.
 */
type Command<A extends GuideUiCommand['action']> = Extract<GuideUiCommand, { action: A }>;

/** Does what the guide asks of this window. The core waits for one answer to each command. */
export async function handleGuideUiCommand(window: WindowContext, hub: HubLink, command: GuideUiCommand) {
  switch (command.action) {
    case 'get_ui_state':
      return describeWindow(window, hub, command);
    case 'highlight_component':
      return highlight(window, hub, command);
    case 'clear_highlight':
      window.store.set(guideHighlightAtom, null);
      return window.core.ackGuideUiCommand({ requestId: command.requestId, ok: true });
  }
}

async function describeWindow(window: WindowContext, hub: HubLink, command: Command<'get_ui_state'>) {
  // Taken before the wait for the hub page, so it shows the window as it was when the command
  // came.
  const snapshot = buildUiStateSnapshot(window);
  const { controls, scope, truncated } = await inspectVisibleControls(hub, command.scope, command.query);
  // The truncation mark is true or left undefined, not false.
  const uiState = {
    ...snapshot,
    visibleControls: controls,
    visibleControlsScope: scope,
    visibleControlsTruncated: truncated || undefined,
  };
  window.core.ackGuideUiCommand({ requestId: command.requestId, ok: true, uiState });
}

/** The overlay answers, once it has found the control or has given up. */
function highlight(window: WindowContext, hub: HubLink, command: Command<'highlight_component'>): void {
  const { persona, store, core } = window;
  const { requestId, sessionId, title, message, focus } = command;
  const componentId = command.componentId.trim();
  const component = getUiComponentDoc(componentId, persona);
  // An id has to be in this persona's catalog or have the form of a live reference; with neither
  // there would be nothing to look for.
  if (!component && !isDynamicGuideTargetId(componentId)) {
    const error = `Component "${componentId}" is not available in ${persona}.`;
    core.ackGuideUiCommand({ requestId, ok: false, componentId, error });
    return;
  }
  // Another view would take the keyboard from the terminal in the middle of a word.
  if (component && component.syncView.workbenchView !== 'coding-area' && isTypingInTerminal(window)) {
    const error = 'The user is typing in a terminal, so the view stays. Say in words where the control is.';
    core.ackGuideUiCommand({ requestId, ok: false, componentId, error });
    return;
  }
  store.set(activePanelOverviewAtom, null);
  store.set(forcedPanelHintAtom, null);
  // Only a catalog component brings its view along. A live control is expected on the screen as it
  // is, so a running tour and the tours dialog are left alone.
  if (component) {
    store.set(runningTourAtom, null);
    // The chat is often opened from there, and the dialog would cover the control.
    if (store.get(isToursDialogOpenAtom)) closeToursDialog(window);
    // Asked for before the request is stored, because the search starts as soon as the overlay
    // mounts.
    handleSyncTourView(window, hub, component.syncView);
  }
  store.set(guideHighlightAtom, { requestId, sessionId, componentId, title, message, focus });
}
