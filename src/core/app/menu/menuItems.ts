/*
 * Turns the user's keys and the current language into a plain description of the menu, which the
 * desktop then shows. Items of the application's own report an action to the caller, while role
 * items are left to the desktop. Labels and accelerators are worked out once per call, so a change
 * in either needs a new call.
 */
import { keybindingToAccelerator } from '../../../shared/keymap/accelerators';
import { resolveKeybindings } from '../../../shared/keymap/bindings';
import { detectIsMacPlatform } from '../../../shared/keymap/platform';
import { say, t } from '../../../shared/language';
import type { AppWindow, MenuItem, MenuRole } from '../../desktop/types';

/**
 * One object stands at every gap in the menus, so it must not be changed.
 */
const separator: MenuItem = { separator: true };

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
  const keys = new Map(resolved.map(({ command, normalizedKey }) => [command.id, normalizedKey]));
  // The command serves only to look up the key, and the action is what a click reports: Settings
  // looks up workbench.action.openSettings but reports settings. Without a command the item gets
  // the accelerator of an empty key.
  const item = (id: string, label: string, action: string, command = ''): MenuItem => ({
    id,
    label,
    accelerator: keybindingToAccelerator(keys.get(command) ?? '', isMac),
    click: (window) => choose(action, window),
  });

  // These two are shared by both layouts: on a Mac they stand in the application's own menu,
  // elsewhere at the end of File, so each layout shows them there once.
  const about = item('menu-app-about', say('About Me'), 'about');
  const settings = item('menu-app-settings', say('Settings…'), 'settings', 'workbench.action.openSettings');
  const application = [about, separator, settings, separator, ...roles('quit')];
  const file = [
    item('menu-file-new-session', say('New Agent Terminal…'), 'new-session', 'workbench.action.terminal.new'),
    item('menu-file-projects-hub', say('Open Project Hub'), 'projects-hub'),
    separator,
    item('menu-file-open-kest-arm', t('persona.menu.openArm'), 'open-kest-arm'),
    item('menu-file-open-kest-desktop', t('persona.menu.openDesktop'), 'open-kest-desktop'),
    separator,
    item('menu-file-board-doctor', say('Open Hardware Doctor'), 'board-doctor'),
    separator,
    ...(isMac ? roles('close') : [settings, about, separator, ...roles('quit')]),
  ];
  const edit = [
    ...roles('undo', 'redo'),
    separator,
    ...roles('cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete', 'selectAll'),
  ];
  // The zoom items spell their keys out for the platform, such as Command+0 on a Mac and Control+0
  // elsewhere.
  const modifier = isMac ? 'Command' : 'Control';
  const view = [
    ...roles('reload', 'forceReload', 'toggleDevTools'),
    separator,
    role('resetZoom', `${modifier}+0`),
    role('zoomIn', `${modifier}+=`),
    role('zoomOut', `${modifier}+-`),
    separator,
    role('togglefullscreen', isMac ? 'Control+Command+F' : 'F11'),
  ];
  const help = [
    item('menu-help-guided-tours', t('guides.menu.openTours'), 'guided-tours'),
    item('menu-help-initial-setup', t('onboarding.menu.openSetup'), 'initial-setup'),
    separator,
    item('menu-help-about', say('About Me'), 'about'),
  ];
  // Only a Mac gets the leading menu named after the application; its File menu then ends with
  // close, where the others end with quit.
  return [
    ...(isMac ? [{ label: 'Pelm', submenu: application }] : []),
    { label: say('File'), submenu: file },
    { label: say('Edit'), submenu: edit },
    { label: say('View'), submenu: view },
    { label: say('Window'), submenu: roles('minimize', 'close') },
    { label: say('Help'), submenu: help },
  ];
}

/** Items that the desktop carries out by itself. */
function roles(...names: MenuRole[]): MenuItem[] {
  // The wrapper keeps map from passing the index as the second argument, which would land in the
  // accelerator.
  return names.map((name) => role(name));
}

function role(name: MenuRole, accelerator?: string): MenuItem {
  // Text keys are in lower case, so pasteAndMatchStyle is looked up as
  // native.role.pasteandmatchstyle. The role itself keeps its spelling.
  return { role: name, label: t(`native.role.${name.toLowerCase()}`), accelerator };
}
