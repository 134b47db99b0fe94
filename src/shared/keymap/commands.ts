/**
 * Holds the table of commands that keys can run, with the keys each has by default.
 * resolveKeybindings walks it in order, puts the user's text in place of defaultKey where there is
 * one, and parses the result for the platform; the dispatcher then matches strokes against that
 * list and reports the id of the command found. The defaults must not conflict with each other,
 * which a test checks. Since several chords begin with "mod+k", no default may be "mod+k" alone:
 * it would run at once and cut all of them off.
 */
export type CommandCategory = 'workbench' | 'navigation' | 'terminal' | 'agent' | 'debug';

/** Something that a key press can run in a workbench window. */
export interface KeybindingCommand {
  /**
   * Ties the parts together: the user's overrides are keyed by it, the dispatcher hands it to
   * onExecute, and conflicts and shortcut labels are looked up by it. It has to be unique, because
   * two entries with one id would share an override, and in the maps keyed by id the later would
   * replace the earlier. After a rename, an override stored under the old id is no longer found,
   * and the command falls back to its default key.
   */
  id: string;
  /** English. Windows show the catalogue's text of "keymap.command.", the id and ".title". */
  title: string;
  /**
   * Plays no part in matching or in finding conflicts: keys are compared across the whole table,
   * so "f5" under "debug" would clash with "f5" under "terminal". An entry with a new category
   * compiles only once CommandCategory lists it.
   */
  category: CommandCategory;
  /** The keys unless the user chose others. "mod" is Command on macOS and Control elsewhere. */
  defaultKey: string;
  /**
   * Plain text that neither matching nor conflict detection reads; a conflict names the other
   * command by its title.
   */
  description: string;
  /** A key that is held down runs it only once. */
  ignoresRepeats?: true;
}

/** Where two commands have the same keys, the earlier one runs. */
export const DEFAULT_KEYBINDING_COMMANDS: readonly KeybindingCommand[] = [
  {
    id: 'workbench.action.openSettings',
    title: 'Open Settings',
    category: 'workbench',
    defaultKey: 'mod+,',
    description: 'Open the settings screen and settings.json',
  },
  {
    id: 'workbench.action.openKeybindings',
    title: 'Open Keyboard Shortcuts',
    category: 'workbench',
    defaultKey: 'mod+k mod+s',
    description: 'Open Keymap & Hotkeys settings',
  },
  {
    id: 'workbench.action.toggleSidebarVisibility',
    title: 'Toggle Projects & Terminals Sidebar',
    category: 'workbench',
    defaultKey: 'mod+b',
    description: 'Show or collapse the left Projects & Terminals sidebar',
  },
  {
    id: 'workbench.action.togglePanel',
    title: 'Toggle Bottom Dock',
    category: 'workbench',
    defaultKey: 'mod+j',
    description: 'Show or hide the bottom workbench dock',
  },
  {
    id: 'workbench.action.toggleAuxiliaryBar',
    title: 'Toggle Right Dock',
    category: 'workbench',
    defaultKey: 'mod+alt+b',
    description: 'Show or hide the right workbench dock (GUI Simulator / I/O Twin)',
  },
  {
    id: 'workbench.view.terminals',
    title: 'Switch to Terminals View',
    category: 'navigation',
    defaultKey: 'mod+1',
    description: 'Focus the Coding Area multi-agent terminals view',
  },
  {
    id: 'workbench.view.projects',
    title: 'Switch to Project Hub',
    category: 'navigation',
    defaultKey: 'mod+2',
    description: 'Open the embedded Kest Project Hub',
  },
  {
    id: 'workbench.view.boardDoctor',
    title: 'Switch to Board Doctor',
    category: 'navigation',
    defaultKey: 'mod+3',
    description: 'Open Hardware Setup & Bootloader Doctor',
  },
  {
    id: 'workbench.action.terminal.new',
    title: 'New Agent Terminal Session',
    category: 'terminal',
    defaultKey: 'mod+n',
    description: 'Open the New Agent Terminal Session dialog',
  },
  {
    id: 'workbench.action.terminal.kill',
    title: 'Close Active Terminal',
    category: 'terminal',
    defaultKey: 'mod+shift+w',
    description: 'Terminate and remove the currently focused terminal session',
    ignoresRepeats: true,
  },
  {
    id: 'workbench.action.terminal.focusNext',
    title: 'Focus Next Terminal',
    category: 'terminal',
    defaultKey: 'ctrl+pagedown',
    description: 'Switch focus to the next terminal in the active project',
  },
  {
    id: 'workbench.action.terminal.focusPrevious',
    title: 'Focus Previous Terminal',
    category: 'terminal',
    defaultKey: 'ctrl+pageup',
    description: 'Switch focus to the previous terminal in the active project',
  },
  {
    id: 'workbench.action.splitEditor',
    title: 'Cycle Split Layout',
    category: 'terminal',
    defaultKey: 'mod+\\',
    description: 'Cycle between Single, 2-Pane Split, 3-Pane Split, and 2x2 Grid',
  },
  {
    id: 'workbench.action.terminal.clear',
    title: 'Clear Active Terminal',
    category: 'terminal',
    defaultKey: 'mod+k mod+l',
    description: 'Clear the scrollback buffer of the active terminal',
  },
  {
    id: 'workbench.action.terminal.rename',
    title: 'Rename Active Terminal',
    category: 'terminal',
    defaultKey: 'f2',
    description: 'Rename the currently active terminal session',
  },
  {
    id: 'agent.handoverLastReply',
    title: 'Hand Over Last Reply',
    category: 'agent',
    defaultKey: 'mod+k mod+h',
    description: 'Hand over the active agent terminal last reply to another agent',
  },
  {
    id: 'agent.copyLastReply',
    title: 'Copy Last Reply',
    category: 'agent',
    defaultKey: 'mod+k mod+c',
    description: 'Copy the active agent terminal last reply to clipboard',
  },
  {
    id: 'agent.summarizeActivity',
    title: 'Summarize Recent Activity',
    category: 'agent',
    defaultKey: 'mod+k mod+a',
    description: 'Generate an on-demand activity summary for the active agent terminal',
  },
  {
    id: 'autopilot.toggle',
    title: 'Toggle Autopilot',
    category: 'agent',
    defaultKey: 'mod+k mod+p',
    description: 'Enable or disable experimental Autopilot mode',
  },
  {
    id: 'autopilot.openManagement',
    title: 'Open Autopilot Goals & Report',
    category: 'agent',
    defaultKey: 'mod+k mod+g',
    description: 'Open the central Autopilot Management modal',
  },
  {
    id: 'workbench.action.debug.start',
    title: 'Toggle Deploy & Target Apps',
    category: 'debug',
    defaultKey: 'f5',
    description: 'Open or focus the Deploy & Target Apps panel',
  },
  {
    id: 'workbench.action.output.toggleOutput',
    title: 'Toggle Diagnostics & Logs',
    category: 'debug',
    defaultKey: 'mod+shift+u',
    description: 'Open or focus the Crash Diagnostics & Logs panel',
  },
];
