import type { AppWindow, MenuItem, MenuRole } from '../desktop/types';

export interface MenuContext {
  isMac: boolean;
  text(key: string): string;
  /** The accelerator of a keymap command, if it has one that a menu can show. */
  acceleratorOf(command: string): string | undefined;
  choose(action: string, window: AppWindow | undefined): void;
}

const separator: MenuItem = { separator: true };

/** The application menu: one for all windows, in the language and with the keys that hold now. */
export function buildMenuItems(context: MenuContext): MenuItem[] {
  const { isMac, text } = context;
  const item = (id: string, label: string, action: string, command?: string): MenuItem => ({
    id,
    label: text(label),
    accelerator: command && context.acceleratorOf(command),
    click: (window) => context.choose(action, window),
  });
  const roles = (...names: (MenuRole | undefined)[]): MenuItem[] =>
    names.map((role) => (role ? { role, label: text(`native.role.${role.toLowerCase()}`) } : separator));

  const about = item('menu-app-about', 'ui.0bf7f38adc87', 'about');
  const settings = item('menu-app-settings', 'ui.7a04083baf8d', 'settings', 'workbench.action.openSettings');
  const application = [about, separator, settings, separator, ...roles('quit')];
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
  const edit = roles(
    'undo',
    'redo',
    undefined,
    'cut',
    'copy',
    'paste',
    'pasteAndMatchStyle',
    'delete',
    'selectAll',
  );
  const view = roles(
    'reload',
    'forceReload',
    'toggleDevTools',
    undefined,
    'resetZoom',
    'zoomIn',
    'zoomOut',
    undefined,
    'togglefullscreen',
  );
  const help = [
    item('menu-help-guided-tours', 'guides.menu.openTours', 'guided-tours'),
    item('menu-help-initial-setup', 'onboarding.menu.openSetup', 'initial-setup'),
    separator,
    item('menu-help-about', 'ui.0bf7f38adc87', 'about'),
  ];
  return [
    ...(isMac ? [{ label: 'Pelm', submenu: application }] : []),
    { label: text('ui.50009ce1da4d'), submenu: file },
    { label: text('ui.464c4ffd019e'), submenu: edit },
    { label: text('ui.dcc839a4015c'), submenu: view },
    { label: text('ui.19734a1b58ca'), submenu: roles('minimize', 'close') },
    { label: text('ui.b79cac926e0b'), submenu: help },
  ];
}
