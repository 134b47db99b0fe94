/*
 * Exercises a window's terminals through their stores and through the calls that reach the core:
 * creating, selecting, closing and restarting sessions, the folders they report, and text typed
 * into them. Most tests build a window with a few known projects, replace single core functions
 * where an answer matters, and then read atoms or the recorded calls. The last ones check that
 * saving and project lists do not lose sessions. Several compare with `toBe`, since an unchanged
 * object is what spares a redraw.
 */
import { expect, test, vi } from 'vitest';
import {
  activeSessionIdAtom,
  dockCellsOf,
  isWorkspaceLoadedAtom,
  layoutModeAtom,
  sessionsAtom,
  visiblePaneIdsAtom,
  workbenchViewAtom,
} from '../cells';
import { noticeAtom } from '../notice';
import { ProjectChanges } from '../projects/projectChanges';
import { goalProjectIdAtom, Projects, restoredWithoutProjectsAtom } from '../projects/projects';
import { project, session, testWindow } from '../testWindow';
import { WorkspaceSaver } from '../workspace/workspaceSaver';
import { Companions } from './companions';
import { newSessionPresetAtom } from './newSession';
import {
  effectiveVisibleIdsAtom,
  projectTerminalGroupsAtom,
  promptIdsAtom,
  registeredSessionsAtom,
} from './sessionLists';
import { Sessions } from './sessions';
import { typingTarget } from './typing';

/**
 * `core` replaces single functions of the window's core, and `called` gives the argument lists of
 * the calls made to one. Project `a` is active from the start; `app` is a desktop app and so
 * belongs to the other persona's window.
 */
function bench(core = {}) {
  const { window, called } = testWindow({ core });
  const projects = new Projects(window);
  projects.applyAllProjectsSnapshot([
    project('a'),
    project('b'),
    project('app', { project_type: 'desktop-app' }),
  ]);
  projects.keepActive('a');
  const sessions = new Sessions(window, projects);
  return { ...window, window, called, projects, sessions };
}

test('a new session joins the panes, the last one giving way when they are full', () => {
  const { store, sessions } = bench();
  store.set(layoutModeAtom, 'split-2');
  const ids = [1, 2, 3].map(() =>
    sessions.handleCreateSession({ title: '', agentType: 'shell', projectId: 'a' }),
  );
  // Two panes fit. The third session keeps the first pane and takes the place of the second, so
  // `ids[1]` has a record but no pane.
  expect(store.get(visiblePaneIdsAtom)).toEqual([ids[0], ids[2]]);
  // `handleCreateSession` passes the blank title on as it came; the numbers show that the session
  // list itself keeps names distinct.
  expect(store.get(sessionsAtom).map((s) => s.title)).toEqual(['#1', '#2', '#3']);
});

test('an agent without a project to work on leads to the hub, a plain new terminal to its dialog', () => {
  const { window, called } = testWindow();
  const sessions = new Sessions(window, new Projects(window));
  sessions.openAgentSessionLauncher('pi');
  // No project is active here, so the call with an agent must leave the dialog closed. The call
  // without one opens it with a preset whose fields are undefined.
  expect([called('hub.open'), window.store.get(newSessionPresetAtom)]).toEqual([[['add-project']], null]);
  sessions.openAgentSessionLauncher();
  expect(window.store.get(newSessionPresetAtom)).not.toBeNull();
});

test('selecting a session of a larger project switches project and widens the layout', () => {
  const { store, sessions } = bench();
  store.set(layoutModeAtom, 'split-2');
  store.set(sessionsAtom, [session('a1', 'a'), ...['b1', 'b2', 'b3'].map((id) => session(id, 'b'))]);
  sessions.handleSelectSession('a1');
  sessions.handleSelectSession('b3');
  // Project `b` has three sessions, so `split-2` grows to `split-3`. With the old limit of two,
  // the panes would have been `b1` and `b3`.
  expect(store.get(layoutModeAtom)).toBe('split-3');
  expect(store.get(effectiveVisibleIdsAtom)).toEqual(['b1', 'b2', 'b3']);
});

test('a dock that fills the stage stays for another project, and gives way to a chosen terminal and to whoever comes from the hub', () => {
  const { store, persona, sessions } = bench();
  const { maximizedDock } = dockCellsOf(persona);
  store.set(sessionsAtom, [session('b1', 'b')]);
  store.set(maximizedDock, 'bottom');
  sessions.handleOpenProjectCodingWorkspace(project('b'));
  // The terminals view was already open, so only the stage is shown and the dock keeps covering
  // it, although `b1` has become active.
  expect([store.get(activeSessionIdAtom), store.get(maximizedDock)]).toEqual(['b1', 'bottom']);
  sessions.handleSelectSession('b1');
  expect(store.get(maximizedDock)).toBeNull();
  store.set(maximizedDock, 'bottom');
  // Coming from another view takes the other branch, which clears the dock that fills the stage.
  store.set(workbenchViewAtom, 'projects-hub');
  sessions.handleOpenProjectCodingWorkspace(project('a'));
  expect(store.get(maximizedDock)).toBeNull();
});

test('a press on a pane leaves the others where they are, also before the projects are known', () => {
  const { window } = testWindow();
  const { store } = window;
  store.set(sessionsAtom, [session('a1', 'a'), session('a2', 'a'), session('b1', 'b')]);
  store.set(visiblePaneIdsAtom, ['a1', 'a2']);
  // With this flag all sessions count as one group. Without it `a2` would belong to no known
  // project, the id list would be empty and the panes would shrink to `a2` alone.
  store.set(restoredWithoutProjectsAtom, true);
  new Sessions(window, new Projects(window)).handleSelectSession('a2');
  expect(store.get(visiblePaneIdsAtom)).toEqual(['a1', 'a2']);
});

test('closing the active session shows the next one of its project', async () => {
  const { store, sessions, called } = bench();
  store.set(sessionsAtom, [session('a1', 'a'), session('a2', 'a')]);
  sessions.handleSelectSession('a1');
  await sessions.handleCloseSession('a1');
  expect(called('killPty')).toEqual([['a1']]);
  // `a2` takes over both as active session and as the remaining pane; the id of the closed session
  // may stay in neither place.
  expect([store.get(activeSessionIdAtom), store.get(visiblePaneIdsAtom)]).toEqual(['a2', ['a2']]);
});

test('a status change keeps the pane arrangement, the other records and the other projects as they are', () => {
  const { store, sessions } = bench();
  store.set(sessionsAtom, [session('a1', 'a'), session('a2', 'a'), session('b1', 'b')]);
  sessions.handleSelectSession('a1');
  // These references are taken before the update, because the checks below are about identity and
  // not about equal content.
  const panes = store.get(effectiveVisibleIdsAtom);
  const other = store.get(sessionsAtom)[1];
  const [group, otherGroup] = store.get(projectTerminalGroupsAtom);
  sessions.update('a1', { lastStatus: 'running' });
  expect(store.get(effectiveVisibleIdsAtom)).toBe(panes);
  expect(store.get(sessionsAtom)[1]).toBe(other);
  // The group of `a` must change, as it holds the new record. The group of `b` must not, although
  // the whole session list was replaced.
  expect(store.get(projectTerminalGroupsAtom)[0]).not.toBe(group);
  expect(store.get(projectTerminalGroupsAtom)[1]).toBe(otherGroup);
});

test('the agents of the active project do not wait for their turn, nor do those that a goal is written for', () => {
  const { store, sessions } = bench();
  const agent = { agentType: 'claude' } as const;
  const all = ['a', 'b'].flatMap((id) => [session(`${id}1`, id), session(`${id}2`, id, agent)]);
  store.set(layoutModeAtom, 'tabs');
  store.set(sessionsAtom, [...all, session('a3', 'a', agent)]);
  // An agent that is in sight is listed twice, once as a pane and once as an agent, so repeated
  // ids are dropped before comparing.
  const prompt = () => [...new Set(store.get(promptIdsAtom))];
  sessions.handleSelectSession('a1');
  expect(prompt()).toEqual(['a1', 'a2', 'a3']);
  store.set(goalProjectIdAtom, 'b');
  // Panes come first, then agents in the order of the session list, which is why `b2` stands
  // before `a3`.
  expect(prompt()).toEqual(['a1', 'a2', 'b2', 'a3']);
  sessions.handleSelectSession('b1');
  // Now `b` is both the active project and the one of the goal, so the agents of `a` have to wait
  // again.
  expect(prompt()).toEqual(['b1', 'b2']);
});

test('a failed restart shows as exited', async () => {
  const { sessions, store } = bench({ createPty: () => ({ ok: false, error: 'no shell' }) });
  store.set(sessionsAtom, [session('a1', 'a')]);
  await sessions.handleRestartSession('a1', false);
  // The status is set to `starting` before the core is asked, so the refusal has to overwrite it.
  expect(sessions.find('a1')?.lastStatus).toBe('exited');
});

test.each([
  { to: ['/home/anna'], reports: ['/home/anna/', '/home/anna'], stored: '/disk/app' },
  { to: ['/home/anna', '/var/home/anna'], reports: ['/var/home/anna'], stored: '/disk/app' },
  { to: ['C:\\Users\\Anna'], reports: ['c:\\Users\\Anna'], stored: '/disk/app' },
  { to: ['/home/anna'], reports: ['/home/anna', '/srv', '/home/anna'], stored: '/home/anna' },
])('a terminal whose folder was missing keeps it until its user goes elsewhere: $reports', async (row) => {
  // The core answers that it began in one of the `to` folders because `from` was missing. The rows
  // cover a trailing slash, a second spelling of the same place and a drive letter in another
  // case. In the last row the user goes to `/srv` first, after which the same folder counts as a
  // choice.
  const displaced = { from: '/disk/app', to: row.to };
  // Only the first start is displaced. The second answer carries no displacement, which must wipe
  // out the remembered one.
  const answers = [{ ok: true, displaced }, { ok: true }];
  const { sessions, store } = bench({ createPty: () => answers.shift() });
  store.set(sessionsAtom, [session('a1', 'a', { cwd: '/disk/app' })]);
  await sessions.handleRestartSession('a1', false);
  for (const folder of row.reports) await sessions.changeFolder('a1', folder);
  expect(sessions.find('a1')?.cwd).toBe(row.stored);
  await sessions.handleRestartSession('a1', false);
  // The report that was ignored before is now taken at its word.
  await sessions.changeFolder('a1', row.to[0] ?? '');
  expect(sessions.find('a1')?.cwd).toBe(row.to[0]);
});

test('a terminal is where its own shell has gone last, not where one on a server is', async () => {
  let program = {};
  const { sessions, store } = bench({ getTerminalProgram: () => program });
  store.set(sessionsAtom, [session('a1', 'a', { cwd: '/app' })]);
  // Both reports are under way before the core has answered either. The later one must win,
  // whichever answer comes first.
  await Promise.all(['/app/src', '/app/docs'].map((folder) => sessions.changeFolder('a1', folder)));
  expect(sessions.find('a1')?.cwd).toBe('/app/docs');
  // The shell is now on another computer, but the local folder is given as `/app/test`. That
  // report matches and is kept; `/var/www` does not match and is dropped.
  program = { isElsewhere: true, folder: '/app/test' };
  for (const folder of ['/app/test', '/var/www']) await sessions.changeFolder('a1', folder);
  expect(sessions.find('a1')?.cwd).toBe('/app/test');
});

test.each([
  ['asks for a permission', { status: 'waiting_permission' }],
  ['has been left by its agent', { runs: 'shell' }],
  ['has been restarted', { generation: 'second' }],
  ['runs another program', { isBusy: true }],
  ['shows a menu', { obstacle: 'dialog' }],
])('a typed line is not submitted to a terminal that meanwhile %s', async (_, change) => {
  let program: object = { runs: 'claude', generation: 'first', status: 'waiting_input' };
  const { window, called } = bench({
    getTerminalProgram: () => program,
    writePty: (_id: string, keys: string) => {
      // Plays the terminal: text lies there as a draft until Enter clears it. The change strikes
      // right after `tidy up` was written, between the text and its Enter.
      program = { ...program, obstacle: keys === '\r' ? undefined : 'draft' };
      if (keys === 'tidy up') program = { ...program, ...change };
    },
  });
  const terminal = await typingTarget(window, 'a1');
  const answers = [];
  for (const line of ['build', 'tidy up', 'yes']) answers.push(await terminal?.type(line));
  expect(answers).toEqual([true, false, false]);
  // The first line goes through with its Enter. The second is written but not submitted, and of
  // the third not even the text is sent.
  expect(called('writePty').map(([, data]) => data)).toEqual(['build', '\r', 'tidy up']);
});

test.each([
  ['dialog', 'menu is open'],
  ['other', 'menu is open'],
  ['draft', 'unsent text'],
])('no text goes to an agent where it would meet: %s. The user is told', async (obstacle, said) => {
  let program: object = { runs: 'claude', obstacle };
  const { window, store, called } = bench({ getTerminalProgram: () => program });
  // The obstacle is met at both moments: first when a target is asked for, then after a target was
  // given out while the way was clear.
  expect(await typingTarget(window, 'a1')).toBeUndefined();
  program = { runs: 'claude' };
  const terminal = await typingTarget(window, 'a1');
  program = { runs: 'claude', obstacle };
  expect(await terminal?.type('tidy up')).toBe(false);
  expect([called('writePty'), store.get(noticeAtom)?.text]).toEqual([[], expect.stringContaining(said)]);
});

test('an agent is started by a shell only: another program would take the command for its own', async () => {
  let program = {};
  const { sessions, store, called } = bench({ getTerminalProgram: () => program, launchAgent: () => true });
  // The loop assigns the outer `program`, so the core's answer changes with each round. The notice
  // is emptied each time, so that the second round has to show its own.
  for (program of [{ runs: 'shell', isBusy: true }, { runs: 'codex' }]) {
    store.set(noticeAtom, null);
    await sessions.handleLaunchAgentInSession('a1', 'claude');
    expect([called('launchAgent'), store.get(noticeAtom)?.text]).toEqual([
      [],
      expect.stringContaining('busy'),
    ]);
  }
  program = { runs: 'shell' };
  await sessions.handleLaunchAgentInSession('a1', 'claude');
  expect(called('launchAgent')).toEqual([['a1', 'claude']]);
});

// The escape sequences are the marks of a bracketed paste. An agent gets them only when it takes
// pastes; a shell gets its `emptyLine` keys before the text and no marks, even when it takes
// pastes. Enter is a separate write in each row.
test.each([
  ['codex', true, '\x1b[200~read @plan.md \x1b[201~'],
  ['codex', false, 'read @plan.md '],
  ['shell', true, '<empty>read @plan.md'],
])(
  '%s, taking pastes: %s, gets a line in the form that its Enter submits',
  async (runs, acceptsPaste, keys) => {
    const { window, called } = bench({
      getTerminalProgram: () => ({ runs, acceptsPaste, emptyLine: '<empty>' }),
    });
    await (await typingTarget(window, 'a1'))?.type('read @plan.md');
    expect(called('writePty').map(([, data]) => data)).toEqual([keys, '\r']);
  },
);

test('restored terminals are saved once a project list was read, also an empty one', () => {
  const { window, called } = testWindow();
  window.store.set(isWorkspaceLoadedAtom, true);
  window.store.set(restoredWithoutProjectsAtom, true);
  const saver = new WorkspaceSaver(window);
  saver.persistCurrentState();
  // Nothing may be saved while the terminals were restored without a project list.
  expect(called('saveWorkspace')).toEqual([]);
  // An empty list that was read counts as knowledge, too, and lifts the hold.
  new Projects(window).applyAllProjectsSnapshot([]);
  saver.persistCurrentState();
  expect(called('saveWorkspace')).toHaveLength(1);
});

test('an empty project list ends only the terminals of a project that was deleted', () => {
  const { window, projects, store, called } = bench();
  store.set(sessionsAtom, [session('a1', 'a'), session('b1', 'b')]);
  const changes = new ProjectChanges(
    window,
    projects,
    new Companions(window, projects, new WorkspaceSaver(window), () => {}),
  );
  // The named project was deleted, so its terminal ends although the list is empty. The second
  // call names none, and `b1` survives the same empty list.
  changes.adopt([], 'a');
  changes.adopt([]);
  expect(called('killPty')).toEqual([['a1']]);
  expect(store.get(registeredSessionsAtom).map((s) => s.id)).toEqual(['b1']);
});

test('a session handed in a moment ago outlives a project list that is older than the move', () => {
  // Fake timers come first, so that the moment of the hand-over is measured on the clock that is
  // moved on below.
  vi.useFakeTimers();
  const { window, projects, store, called } = bench();
  const saver = new WorkspaceSaver(window);
  const companions = new Companions(window, projects, saver, () => {});
  companions.receive({ persona: 'kest-arm', sessions: [session('x', 'app')] });
  // This list still calls `app` a desktop app, which contradicts the hand-over. The second pass
  // shows that the first does not use up the protection.
  const old = [project('a'), project('app', { project_type: 'desktop-app' })];
  companions.reconcileSessionsWithProjects(old);
  companions.reconcileSessionsWithProjects(old);
  expect(store.get(sessionsAtom).map((s) => s.id)).toEqual(['x']);
  // By now `x` no longer counts as fresh, so the list decides. The session leaves this window, yet
  // its terminal must go on running.
  vi.advanceTimersByTime(5001);
  companions.reconcileSessionsWithProjects(old);
  expect(store.get(sessionsAtom)).toEqual([]);
  expect(called('killPty')).toEqual([]);
  vi.useRealTimers();
});
