/*
 * Checks what a window makes of its saved workspace at start, depending on what the backend tells
 * of the projects. Each test prepares the answers of the core and the backend, runs
 * `initWorkspace` on a fresh window, then reads the store and the recorded calls. What matters
 * most is which sessions are ended and whether anything is saved, since both must wait for a
 * usable list of projects.
 */
import { expect, test } from 'vitest';
import type { WorkspaceState } from '../../../shared/workspace';
import {
  activeSessionIdAtom,
  isWorkspaceLoadedAtom,
  sessionsAtom,
  visiblePaneIdsAtom,
  workbenchViewAtom,
} from '../cells';
import { activeProjectIdAtom, Projects, restoredWithoutProjectsAtom } from '../projects/projects';
import { project, session, testWindow } from '../testWindow';
import { initWorkspace, workspaceErrorAtom } from './boot';

/**
 * One session for each fate: b1 and b2 belong to this window's project, d1 to one of another kind,
 * and 'gone' to a project that no list contains. 'gone' is also a visible pane, so the panes have
 * to be filtered, too.
 */
const saved: WorkspaceState = {
  version: 1,
  layoutMode: 'split-2',
  activeSessionId: 'b1',
  visiblePaneIds: ['b1', 'gone'],
  soundEnabled: true,
  desktopNotifyEnabled: true,
  sessions: [
    session('b1', 'board'),
    session('b2', 'board'),
    session('gone', 'deleted'),
    session('d1', 'app'),
  ],
};
const board = project('board');
/**
 * The test window has the persona 'kest-arm', so a desktop project belongs to the other window.
 */
const app = project('app', { project_type: 'desktop-app' });

/**
 * Without further arguments the saved workspace loads and no project is asked for.
 */
const boot = async (
  backend: Record<string, unknown>,
  loadWorkspace: () => unknown = () => saved,
  initial = '',
) => {
  const { window, called } = testWindow({ backend, core: { loadWorkspace } });
  await initWorkspace(window, new Projects(window), initial);
  return { store: window.store, called };
};

test('a window keeps its own sessions, hands over the other window’s and ends orphans', async () => {
  const { store, called } = await boot({ '/api/projects': { ok: true, projects: [board, app] } });
  expect(store.get(sessionsAtom).map((s) => s.id)).toEqual(['b1', 'b2']);
  expect(store.get(activeSessionIdAtom)).toBe('b1');
  expect(store.get(visiblePaneIdsAtom)).toEqual(['b1']);
  expect(called('killPty')).toEqual([['gone']]);
  // The second argument of the first save carries what leaves this window: d1 is handed over,
  // 'gone' is dropped.
  expect(called('saveWorkspace')[0]?.[1]).toMatchObject({
    migratedCompanionSessions: [{ id: 'd1' }],
    discardedSessionIds: ['gone'],
    keepsCopy: true,
  });
});

// In none of these cases does the missing project of a session prove that it was deleted.
test.each([
  ['the backend is down', {}],
  ['the list of projects is empty', { '/api/projects': { ok: true, projects: [] } }],
  [
    'the project store cannot be read',
    { '/api/projects': { ok: true, projects: [], store_unreadable: true } },
  ],
])('when %s, every saved session stays and nothing is killed', async (_, backend) => {
  const { store, called } = await boot(backend);
  // Even 'gone' and d1 stay, as nothing tells them from the rest.
  expect(store.get(sessionsAtom)).toHaveLength(4);
  expect(store.get(restoredWithoutProjectsAtom)).toBe(true);
  expect(called('killPty')).toEqual([]);
  expect(called('saveWorkspace')).toEqual([]);
});

test('a list of projects that comes late leaves the window at the project in which it was left', async () => {
  const { window } = testWindow({ backend: {}, core: { loadWorkspace: () => saved } });
  const projects = new Projects(window);
  await initWorkspace(window, projects, '');
  // 'another' comes first, so merely taking the first project of the list would fail here.
  projects.applyAllProjectsSnapshot([project('another'), board]);
  projects.keepActive();
  expect(window.store.get(activeProjectIdAtom)).toBe('board');
});

test('an unreadable workspace is said and never saved over', async () => {
  // The throw reaches the window as a rejected promise of `loadWorkspace`.
  const { store } = await boot({ '/api/projects': { ok: true, projects: [board] } }, () => {
    throw new Error('no permission');
  });
  expect(store.get(workspaceErrorAtom)).toBe('no permission');
  expect(store.get(isWorkspaceLoadedAtom)).toBe(false);
});

test('a first start opens the hub; a start for a project without terminals opens that project', async () => {
  const backend = { '/api/projects': { ok: true, projects: [board] } };
  // Null stands for a workspace that was never saved.
  expect((await boot(backend, () => null)).store.get(workbenchViewAtom)).toBe('projects-hub');
  expect((await boot(backend, () => null, 'board')).store.get(workbenchViewAtom)).toBe('coding-area');
});
