/*
 * Runs the persona windows, their pages' queues, the menu and the guarded requests together on a
 * fake desktop. Each test starts with a new workbench and plays the page's part by hand: it
 * reports that it listens, reloads or sends a request. What the core sent is then read from the
 * fake window's record.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { MENU_READY } from '../../../shared/contract/members';
import type { WorkspaceSession } from '../../../shared/workspace';
import type { FakeDesktop, FakeWindow } from '../../desktop/fake';
import { AppMenu } from '../menu/appMenu';
import { TestWorkbench } from '../workbench.fixture';
import type { PersonaWindows } from './personaWindows';

let workbench: TestWorkbench;
let desktop: FakeDesktop;
let windows: PersonaWindows;

beforeEach(() => {
  workbench = new TestWorkbench();
  ({ desktop, windows } = workbench);
});
afterEach(() => workbench.dispose());

/**
 * Puts name and arguments in one array, so that order and content are compared at once.
 */
const told = (window: FakeWindow | undefined) => window?.sent.map(({ name, args }) => [name, ...args]);
const session = (id: string, title = id): WorkspaceSession => ({
  id,
  title,
  agentType: 'shell',
  cwd: '/',
  createdAt: 1,
});

it('opens one window for each persona and raises it from then on', async () => {
  // Both calls start before either has finished, so the second must find the window that is still
  // being opened and not add another.
  await Promise.all([windows.createWindow('kest-arm'), windows.createWindow('kest-arm', 'p1')]);
  await windows.createWindow('kest-desktop');
  expect(desktop.windows()).toHaveLength(2);
  await windows.createWindow('kest-arm');
  expect(desktop.focused()).toBe(windows.getPersonaWindow('kest-arm'));
  expect(workbench.store.getLastActivePersona()).toBe('kest-arm');
  // With the focused window gone, the remaining one has to take over as the primary window.
  await desktop.focused()?.close();
  expect(windows.getPrimaryOrFocusedWindow()?.persona).toBe('kest-desktop');
});

// The requests come in mixed order on purpose, since delivery has an order of its own: project,
// session, handed-over sessions, then menu actions.
it('keeps what a page is asked to do until the page listens, and again while it reloads', async () => {
  const { actions } = await windows.createWindow('kest-arm', 'first');
  const [page] = desktop.windows();
  actions.queueOrSendMenuAction('settings');
  actions.queueOrSendMenuAction('settings');
  actions.queueOrSendCompanionSessions([session('a'), session('b')]);
  actions.queueOrSendCompanionSessions([session('a', 'newer')]);
  await windows.focusPersonaSessionWindow('kest-arm', 'board-session');
  await windows.createWindow('kest-arm', 'second');
  expect(told(page)).toEqual([]);

  page?.tell(MENU_READY);
  // 'a' was handed over twice: the newer record replaces the first but stays ahead of 'b'.
  const handedOver = { persona: 'kest-arm', sessions: [session('a', 'newer'), session('b')] };
  // Only the last project, 'second', is left of two, whereas a repeated menu action is kept,
  // because each click counts.
  expect(told(page)).toEqual([
    ['onActivateProject', 'second'],
    ['onFocusSession', 'board-session'],
    ['onCompanionSessionsMigrated', handedOver],
    ['onAppMenuAction', 'settings'],
    ['onAppMenuAction', 'settings'],
  ]);

  // A reload ends the page's subscription, so the next action waits and the count stays at five
  // until the page reports again.
  await page?.reload();
  actions.queueOrSendMenuAction('about');
  expect(told(page)).toHaveLength(5);
  page?.tell(MENU_READY);
  // Just the new action follows: what was delivered before has left the queue and is not repeated.
  expect(told(page)?.slice(5)).toEqual([['onAppMenuAction', 'about']]);
});

it('sends the hardware doctor to the board window, wherever the menu was opened', async () => {
  const menu = new AppMenu(desktop, windows);
  menu.setupApplicationMenu({});
  await windows.createWindow('kest-desktop');
  // The desktop persona's window has the focus here, yet the action must open and raise the board
  // window.
  await menu.dispatchMenuAction('board-doctor', desktop.focused());
  const board = desktop.focused();
  board?.tell(MENU_READY);
  expect([windows.getPersonaWindow('kest-arm'), told(board)]).toEqual([
    board,
    [['onAppMenuAction', 'board-doctor']],
  ]);
});

it('lets the menu follow the user’s keys', () => {
  const menu = new AppMenu(desktop, windows);
  const settingsKey = () => findItem('menu-app-settings')?.accelerator;
  // Searches all submenus, because the settings item sits in a different one on macOS.
  const findItem = (id: string) =>
    desktop.menu.flatMap(({ submenu = [] }) => submenu).find((item) => item.id === id);
  menu.setupApplicationMenu({});
  const standard = settingsKey();
  menu.syncKeybindingMenu({ keybindings: { 'workbench.action.openSettings': 'ctrl+alt+s' } });
  const own = settingsKey();
  menu.syncKeybindingMenu({ keybindings: { 'workbench.action.openSettings': '' } });
  expect([standard, own, settingsKey()]).toEqual(['Control+,', 'Control+Alt+S', undefined]);
});

it('answers no frame but the page itself', async () => {
  // Added before the window opens, because a window is served with the handlers known at that
  // moment.
  workbench.requests.add({ getWindowPersona: ({ persona }) => persona });
  await windows.createWindow('kest-arm');
  const [page] = desktop.windows();
  // Same window, but not its main frame: that alone must be enough for a refusal.
  const frame = page?.frame({ isMain: false });
  expect(await page?.request('getWindowPersona')).toBe('kest-arm');
  await expect(frame && page?.requestFrom(frame, 'getWindowPersona')).rejects.toThrow(
    'Untrusted IPC sender rejected for getWindowPersona',
  );
});
