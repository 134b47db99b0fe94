/*
 * Maps each menu role but "quit" to a call on the window that it is given. The `Record` type
 * demands an entry for every other role, so one added to `MenuRole` does not compile until it is
 * listed here.
 */
import type { PageWindow } from '../pages/pageWindow';
import type { MenuRole } from '../types';

/** Menu items that the desktop carries out by itself; quitting is the application's affair. */
export const ROLES: Record<Exclude<MenuRole, 'quit'>, (window: PageWindow) => Promise<unknown>> = {
  undo: (window) => window.edit('undo'),
  redo: (window) => window.edit('redo'),
  cut: (window) => window.edit('cut'),
  copy: (window) => window.edit('copy'),
  paste: (window) => window.edit('paste'),
  pasteAndMatchStyle: (window) => window.edit('pasteAndMatchStyle'),
  delete: (window) => window.edit('delete'),
  selectAll: (window) => window.edit('selectAll'),
  reload: (window) => window.reload(),
  forceReload: (window) => window.reload({ ignoreCache: true }),
  toggleDevTools: (window) => window.openTools(),
  resetZoom: (window) => window.zoom(0),
  zoomIn: (window) => window.zoom(1),
  zoomOut: (window) => window.zoom(-1),
  // The state is read first, since the window is told the wanted state and not merely to switch.
  togglefullscreen: async (window) => window.setFullscreen((await window.state()) !== 'fullscreen'),
  minimize: (window) => window.minimize(),
  close: (window) => window.close(),
};
