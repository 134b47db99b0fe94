/*
 * Runs the window's commands against a test window and checks what reaches the store, the widgets
 * and the core. The first test sends key strokes through a real ChordDispatcher and also calls
 * commands directly; the second calls commands alone. Both depend on order, since each step starts
 * from the view and focus that the one before it left.
 */
import { expect, test } from 'vitest';
import { resolveKeybindings } from '../../shared/keymap/bindings';
import { ChordDispatcher } from '../../shared/keymap/chordDispatcher';
import { HubLink } from '../hub/hubLink';
import { activeSettingsCategoryAtom } from '../settings/opening';
import { dockCellsOf, sessionsAtom, workbenchViewAtom } from '../state/cells';
import { Projects } from '../state/projects/projects';
import { Sessions } from '../state/sessions/sessions';
import { project, session, testWindow } from '../state/testWindow';
import { windowCommands } from './commands';

test('keys close and clear only a terminal that shows, and close nothing while they are held', () => {
  const { window, called } = testWindow();
  const cleared: string[] = [];
  // Records the ids whose terminal would be cleared, so the test can tell a clear that was
  // withheld from one that ran.
  window.widgets.clear = (id) => void cleared.push(id);
  const projects = new Projects(window);
  projects.applyAllProjectsSnapshot([project('busy'), project('empty')]);
  const sessions = new Sessions(window, projects);
  window.store.set(sessionsAtom, [session('agent', 'busy')]);
  const commands = windowCommands(window, new HubLink(window), sessions);
  const keys = new ChordDispatcher({ isMac: false, onExecute: (id) => commands[id]?.() });
  keys.setBindings(resolveKeybindings({}, false));
  // Ctrl+Shift+W is the default key for closing a terminal off the Mac. isRepeat stands for the
  // key being held down.
  const press = (isRepeat = false) =>
    keys.handleStroke({ key: 'w', ctrl: true, shift: true, alt: false, meta: false }, { isRepeat });

  // This project has no session, so the first press finds nothing to close although 'agent' exists
  // in the other project.
  sessions.openGroup('empty');
  press();
  sessions.handleSelectSession('agent');
  // The session keeps its focus but the hub covers it, so neither the key nor the clear command
  // may touch it.
  window.store.set(workbenchViewAtom, 'projects-hub');
  press();
  commands['workbench.action.terminal.clear']?.();
  window.store.set(workbenchViewAtom, 'coding-area');
  // The view is right again, but a maximized bottom dock takes the place of the terminals, so
  // clearing must still do nothing.
  const { bottomDockOpen, maximizedDock } = dockCellsOf(window.persona);
  window.store.set(bottomDockOpen, true);
  window.store.set(maximizedDock, 'bottom');
  commands['workbench.action.terminal.clear']?.();
  expect(cleared).toEqual([]);
  // Selecting the session brings its terminal back on stage, and the same command now clears it.
  sessions.handleSelectSession('agent');
  commands['workbench.action.terminal.clear']?.();
  expect(cleared).toEqual(['agent']);
  // A held key is consumed, so nothing else acts on it, yet it closes nothing. The fresh press
  // after it does.
  expect(press(true).consumed).toBe(true);
  expect(called('killPty')).toEqual([]);
  press();
  expect(called('killPty')).toEqual([['agent']]);
});

test('the keys of the settings close what they have opened, and lead from one page to the other', () => {
  const { window } = testWindow();
  const commands = windowCommands(window, new HubLink(window), new Sessions(window, new Projects(window)));
  // Each entry is the view and the category after one command, so the list shows the whole path.
  // The second openSettings closes the page, while openKeybindings on an open workbench page
  // switches category instead of closing.
  const shown = ['openSettings', 'openSettings', 'openKeybindings', 'openSettings', 'openKeybindings'].map(
    (name) => {
      commands[`workbench.action.${name}`]?.();
      return `${window.store.get(workbenchViewAtom)} ${window.store.get(activeSettingsCategoryAtom)}`;
    },
  );
  expect(shown).toEqual([
    'settings workbench',
    'coding-area workbench',
    'settings keybindings',
    'settings workbench',
    'settings keybindings',
  ]);
  // The keybindings page is already showing here, so its own command closes it.
  commands['workbench.action.openKeybindings']?.();
  expect(window.store.get(workbenchViewAtom)).toBe('coding-area');
});
