/*
 * Checks the dock functions on plain `DockState` values, without atoms or rendering. Two fixtures,
 * one with both docks closed and one with `deploy` opened at the bottom, are spread and altered
 * for the cases, and `toMatchObject` compares only the fields that matter. The last table checks
 * how a project's type, language and surface decide its inspector and its dock tabs.
 */
import { expect, test } from 'vitest';
import { CANONICAL_DOCK_TABS, DEFAULT_PANEL_PLACEMENT } from '../../state/cells';
import {
  type DockState,
  handleCollapseDockZone,
  handleMovePanelToZone,
  handleToggleCodingPanel,
  isDockPanelVisibleOnStage,
  layOutDocks,
  openCodingPanel,
  toggleZone,
} from './dockLayout';
import { getAllowedDockTabs, getDesktopInspectKind } from './dockTabs';

const all = CANONICAL_DOCK_TABS;
const closed: DockState = {
  isOnScreen: true,
  terminals: true,
  placement: DEFAULT_PANEL_PLACEMENT,
  open: { bottom: false, right: false },
  active: { bottom: 'deploy', right: 'preview' },
  maximized: null,
};
/**
 * Opening also makes `deploy` the bottom's active tab; the right dock stays closed and the
 * terminals stay on.
 */
const bottomOpen = openCodingPanel(closed, all, 'deploy');

test('with both docks closed the terminals show, whatever their switch says', () => {
  expect(layOutDocks({ ...closed, terminals: false }, all)).toMatchObject({
    showTerminalsPane: true,
    showBottomDockPane: false,
    showRightDockPane: false,
  });
});

test('a zone without an allowed tab is closed, and open again when one comes back', () => {
  // The stored `open` and `maximized` are never altered here; the layout just disregards them
  // while the right zone has no allowed tab.
  const state: DockState = { ...closed, open: { bottom: false, right: true }, maximized: 'right' };
  const terminalsAlone = { showTerminalsPane: true, showRightDockPane: false };
  expect(layOutDocks(state, ['deploy', 'debug'])).toMatchObject(terminalsAlone);
  expect(layOutDocks(state, all)).toMatchObject({ showTerminalsPane: false, showRightDockPane: true });
});

test('a tab that moves takes the view along; the first that stays leads the zone it left', () => {
  // `debug` is the first allowed tab left at the bottom, so it becomes active there although that
  // zone closes.
  const moved = handleMovePanelToZone(bottomOpen, all, 'deploy', 'right');
  expect(moved).toMatchObject({
    open: { bottom: false, right: true },
    active: { bottom: 'debug', right: 'deploy' },
  });
  // The tab is at the right already, so the state comes back unchanged and `maximized` survives; a
  // real move would reset it to null.
  expect(handleMovePanelToZone({ ...moved, maximized: 'right' }, all, 'deploy', 'right').maximized).toBe(
    'right',
  );
});

// Only the first row starts with the terminals alone on the stage: hiding them has to open a dock,
// and the right one is tried first.
test.each([
  ['nothing else shows: a dock takes their place', closed, { terminals: false, open: { right: true } }],
  ['a dock shows: they go', bottomOpen, { terminals: false, open: { right: false, bottom: true } }],
  [
    'a dock fills the stage: they come back',
    { ...bottomOpen, maximized: 'bottom' as const },
    { terminals: true, maximized: null },
  ],
])('the switch of the terminals when %s', (_, state, after) => {
  expect(handleToggleCodingPanel(state, all, 'terminals')).toMatchObject(after);
});

test('the switch of a dock tab opens it, then puts it away and leaves something on the stage', () => {
  // With the terminals switched off, closing the bottom would leave nothing open, so the collapse
  // switches them on again.
  const alone = { ...bottomOpen, terminals: false };
  expect(isDockPanelVisibleOnStage(alone, all, 'deploy')).toBe(true);
  expect(handleToggleCodingPanel(alone, all, 'deploy')).toMatchObject({
    open: { bottom: false },
    terminals: true,
  });
  expect(handleToggleCodingPanel(alone, all, 'debug')).toMatchObject({
    active: { bottom: 'debug' },
    open: { bottom: true },
  });
  // Behind another view it comes to the front rather than closing unseen.
  expect(handleToggleCodingPanel({ ...alone, isOnScreen: false }, all, 'deploy')).toMatchObject({
    isOnScreen: true,
    open: { bottom: true },
  });
});

test('opening a tab of the other zone ends a maximized one', () => {
  // `debug` shares the filled bottom zone while `output` lies in the right one, so only the second
  // ends the maximizing.
  const filled: DockState = { ...bottomOpen, maximized: 'bottom' };
  expect(openCodingPanel(filled, all, 'debug').maximized).toBe('bottom');
  expect(openCodingPanel(filled, all, 'output').maximized).toBeNull();
  expect(handleCollapseDockZone(filled, all, 'bottom').maximized).toBeNull();
  expect(toggleZone(filled, 'bottom')).toMatchObject({ maximized: null, open: { bottom: false } });
});

test.each([
  ['a backend service', { project_type: 'backend-service', lang: 'python-api' }, 'none'],
  ['a web page', { project_type: 'desktop-app', lang: 'ts-react-web' }, 'web-preview'],
  ['a desktop page program', { project_type: 'desktop-app', lang: 'ts-react-electron' }, 'electron-cdp'],
  [
    'another language with a window',
    { project_type: 'desktop-app', lang: 'zig', stack_config: { surface: 'desktop-ui' } },
    'native-window',
  ],
  [
    'a command line in a window language',
    { project_type: 'desktop-app', lang: 'rust-egui', stack_config: { surface: 'cli' } },
    'none',
  ],
])('%s is inspected as it shows itself', (_, project, kind) => {
  expect(getDesktopInspectKind(project)).toBe(kind);
  const tabs = kind === 'none' ? ['deploy', 'debug'] : ['deploy', 'debug', 'preview'];
  // With a persona given, `kest-desktop` narrows the tabs by the inspector, whereas `kest-arm`
  // gets all of them for the same project.
  expect(getAllowedDockTabs(project, 'kest-desktop')).toEqual(tabs);
  expect(getAllowedDockTabs(project, 'kest-arm')).toEqual(all);
});
