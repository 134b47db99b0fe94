/*
 * Builds the table from command ids to what they do in one window. The entries read the store at
 * the moment they run, so one table serves for the life of the window and follows changes of
 * focus, view and layout. Commands that act on a session pass through small guards that do nothing
 * when no session is focused or, for closing and clearing, when its terminal is not in sight.
 */
import { openAutopilot } from '../autopilot/state/dialog';
import { isSidebarCollapsedAtom, renamingSessionIdAtom } from '../frame/cells';
import { dockLayoutAtom, dockStateAtom } from '../frame/docks/dockCells';
import { handleToggleCodingPanel, toggleZone } from '../frame/docks/dockLayout';
import type { HubLink } from '../hub/hubLink';
import { openAgentResult } from '../results/resultAction';
import { toggleVavSettings } from '../settings/opening';
import { layoutModeAtom, sessionsAtom, workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { newSessionPresetAtom } from '../state/sessions/newSession';
import { LAYOUT_MODES } from '../state/sessions/panes';
import {
  activeProjectSessionsAtom,
  effectiveVisibleIdsAtom,
  focusedSessionAtom,
} from '../state/sessions/sessionLists';
import type { Sessions } from '../state/sessions/sessions';
import type { Commands } from './keymap';

/** What the keymap's commands do in this window. */
export function windowCommands(window: WindowContext, hub: HubLink, sessions: Sessions): Commands {
  const { store, widgets } = window;
  // Wraps an action so that the focused session is looked up at each run, not when the table is
  // built. Without a focused session the command does nothing.
  const withFocused = (run: (sessionId: string) => void) => () => {
    const focused = store.get(focusedSessionAtom);
    if (focused) run(focused.id);
  };

  // Three things must hold for a terminal to be in sight: the coding area is the current view, the
  // docks leave room for the terminals pane, and the session is among the visible ones of the
  // layout.
  const isOnStage = (sessionId: string) =>
    store.get(workbenchViewAtom) === 'coding-area' &&
    store.get(dockLayoutAtom).showTerminalsPane &&
    store.get(effectiveVisibleIdsAtom).includes(sessionId);

  // For commands that take something away. Focus alone is not enough, because a session stays
  // focused while another view or a maximized dock covers it.
  const withShown = (run: (sessionId: string) => void) => withFocused((id) => isOnStage(id) && run(id));

  const focusNeighbour = (step: 1 | -1) => {
    const own = store.get(activeProjectSessionsAtom);
    // A project without sessions falls back to those of the whole window, so the keys still lead
    // somewhere.
    const list = own.length > 0 ? own : store.get(sessionsAtom);
    const at = list.findIndex(({ id }) => id === store.get(focusedSessionAtom)?.id);
    // Adding the length keeps the index from going negative: with three sessions, stepping back
    // from 0 gives (0 - 1 + 3) % 3 = 2, and stepping on from 2 gives 0. If the focused session is
    // not in the list, the first one is taken; an empty list gives undefined and ends below.
    const next = list[at < 0 ? 0 : (at + step + list.length) % list.length];
    if (!next) return;
    sessions.handleSelectSession(next.id);
    widgets.focus(next.id);
  };

  const terminals: Commands = {
    'workbench.view.terminals': () => sessions.showTerminals(),
    'workbench.action.terminal.new': () => store.set(newSessionPresetAtom, {}),
    'workbench.action.terminal.kill': withShown((id) => void sessions.handleCloseSession(id)),
    'workbench.action.terminal.clear': withShown((id) => widgets.clear(id)),
    'workbench.action.terminal.rename': withFocused((id) => {
      // The sidebar is expanded before the card is revealed and its name opened for editing, so
      // that the editing does not start in a collapsed sidebar.
      store.set(isSidebarCollapsedAtom, false);
      sessions.revealCard(id);
      store.set(renamingSessionIdAtom, id);
    }),
    'workbench.action.terminal.focusNext': () => focusNeighbour(1),
    'workbench.action.terminal.focusPrevious': () => focusNeighbour(-1),
    'agent.handoverLastReply': withFocused((id) => openAgentResult(window, id, 'handover')),
    'agent.copyLastReply': withFocused((id) => openAgentResult(window, id, 'copy')),
    'agent.summarizeActivity': withFocused((id) => openAgentResult(window, id, 'summary')),
    'workbench.action.splitEditor': () => {
      // Goes to the next layout and from the last back to the first. A mode that is not in the
      // list has index -1, which also leads to the first.
      const at = LAYOUT_MODES.indexOf(store.get(layoutModeAtom));
      sessions.handleChangeLayoutMode(LAYOUT_MODES[(at + 1) % LAYOUT_MODES.length] ?? 'tabs');
    },
  };

  // The updaters work out the next dock state from the current one. Those that toggle a single
  // panel also need the second argument that dockStateAtom passes them.
  const docks: Commands = {
    'workbench.action.togglePanel': () => store.set(dockStateAtom, (state) => toggleZone(state, 'bottom')),
    'workbench.action.toggleAuxiliaryBar': () =>
      store.set(dockStateAtom, (state) => toggleZone(state, 'right')),
    'workbench.action.debug.start': () =>
      store.set(dockStateAtom, (state, allowed) => handleToggleCodingPanel(state, allowed, 'deploy')),
    'workbench.action.output.toggleOutput': () =>
      store.set(dockStateAtom, (state, allowed) => handleToggleCodingPanel(state, allowed, 'output')),
  };

  return {
    'workbench.action.toggleSidebarVisibility': () =>
      store.set(isSidebarCollapsedAtom, (isCollapsed) => !isCollapsed),
    'workbench.action.openSettings': () => toggleVavSettings(window, 'workbench'),
    'workbench.action.openKeybindings': () => toggleVavSettings(window, 'keybindings'),
    'workbench.view.projects': () => hub.handleOpenProjectHub(),
    'workbench.view.boardDoctor': () => hub.handleSwitchStudioSubView('board-doctor'),
    'autopilot.toggle': () => openAutopilot(store),
    'autopilot.openManagement': () => openAutopilot(store),
    ...terminals,
    ...docks,
  };
}
