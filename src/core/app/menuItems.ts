/*
 * Builds the menu bar as plain data and hands each click back to the caller. The user's keys are
 * resolved first into a map from command id to key, from which the items take their accelerators.
 * Items with an action of their own report it through `choose`, while role items carry only a role
 * and a label. Labels are translated during the call, so a change of language or keys shows only
 * in a newly built menu.
 */
import { keybindingToAccelerator } from '../../shared/keymap/accelerators';
import { resolveKeybindings } from '../../shared/keymap/bindings';
import { detectIsMacPlatform } from '../../shared/keymap/platform';
import { t } from '../../shared/language';
import type { AppWindow, MenuItem, MenuRole } from '../desktop/types';

/**
 * One object stands at every divider, so changing it would change all of them.
 */
const separator: MenuItem = { separator: true };

/** Actions whose screens are still to be built: their items are greyed out. */
const WITHOUT_SCREEN = new Set(['about', 'settings', 'guided-tours', 'initial-setup']);

/**
 * The application menu: one for all windows, in the language that holds now. `keybindings` are the user's own
 * keys; `choose` is told the action of the item that was clicked.
 */
export function buildMenuItems(
  keybindings: unknown,
  choose: (action: string, window?: AppWindow) => void,
  isMac = detectIsMacPlatform(),
): MenuItem[] {
  const resolved = resolveKeybindings(keybindings, isMac);
  // Should a command be listed twice, the later entry's key wins.
  const keys = new Map(resolved.map(({ command, normalizedKey }) => [command.id, normalizedKey]));
  // `command` only finds the accelerator; a click reports `action`, so the two names may differ,
  // as for 'new-session'.
  const item = (id: string, label: string, action: string, command = ''): MenuItem => ({
    id,
    label: t(label),
    accelerator: keybindingToAccelerator(keys.get(command) ?? '', isMac),
    enabled: !WITHOUT_SCREEN.has(action),
    click: (window) => choose(action, window),
  });

  // Used on either platform: macOS shows it in the application menu, others near the end of File.
  // The Help menu has its own item with another id, so ids stay distinct within one menu bar.
  const about = item('menu-app-about', 'ui.0bf7f38adc87', 'about');
  const settings = item('menu-app-settings', 'ui.7a04083baf8d', 'settings', 'workbench.action.openSettings');
  const application = [about, separator, settings, separator, ...roles('quit')];
  // Without a macOS application menu, File has to offer settings, about and quit as well.
  const file = [
    item('menu-file-new-session', 'ui.dd0027a507b8', 'new-session', 'workbench.action.terminal.new'),
    item('menu-file-projects-hub', 'ui.d1c39154abdf', 'projects-hub'),
    separator,
    item('menu-file-open-kest-arm', 'persona.menu.openArm', 'open-kest-arm'),
    item('menu-file-open-kest-desktop', 'persona.menu.openDesktop', 'open-kest-desktop'),
    separator,
    item('menu-file-board-doctor', 'ui.37d88d7a4c17', 'board-doctor'),
    separator,
    ...(isMac ? roles('close') : [settings, about, separator, ...roles('quit')]),
  ];
  const edit = [
    ...roles('undo', 'redo'),
    separator,
    ...roles('cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete', 'selectAll'),
  ];
  const view = [
    ...roles('reload', 'forceReload', 'toggleDevTools'),
    separator,
    ...roles('resetZoom', 'zoomIn', 'zoomOut'),
    separator,
    ...roles('togglefullscreen'),
  ];
  const help = [
    item('menu-help-guided-tours', 'guides.menu.openTours', 'guided-tours'),
    item('menu-help-initial-setup', 'onboarding.menu.openSetup', 'initial-setup'),
    separator,
    item('menu-help-about', 'ui.0bf7f38adc87', 'about'),
  ];
  // The application menu has to come first, because macOS shows the first submenu under the
  // application's name.
  return [
    ...(isMac ? [{ label: 'Pelm', submenu: application }] : []),
    { label: t('ui.50009ce1da4d'), submenu: file },
    { label: t('ui.464c4ffd019e'), submenu: edit },
    { label: t('ui.dcc839a4015c'), submenu: view },
    { label: t('ui.19734a1b58ca'), submenu: roles('minimize', 'close') },
    { label: t('ui.b79cac926e0b'), submenu: help },
  ];
}

/** Items that the desktop carries out by itself. */
function roles(...names: MenuRole[]): MenuItem[] {
  // The label key is all lower case, so 'selectAll' looks up 'native.role.selectall', while the
  // role itself keeps its spelling.
  return names.map((role) => ({ role, label: t(`native.role.${role.toLowerCase()}`) }));
}
