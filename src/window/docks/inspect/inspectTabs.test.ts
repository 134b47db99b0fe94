/*
 * Tests the inspect tab and the simulator against a test window whose backend answers from a table
 * keyed by path. open() sets up two projects and one terminal session, and returns makers for both
 * tabs together with records of the calls and announcements. The tests drive the tabs through
 * their public methods and then check what was typed into the terminal, stored or announced.
 * Timers are faked, so a hand-off ends only when send() runs them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentType } from '../../../shared/terminals/records';
import type { DesktopInspectKind } from '../../frame/docks/dockTabs';
import { sessionsAtom } from '../../state/cells';
import { activeProjectIdAtom, projectsAtom } from '../../state/projects/projects';
import { project, session, testWindow } from '../../state/testWindow';
import { dockProjectAtom } from '../cells';
import { DesktopInspect } from './desktop/desktopInspect';
import { GuiSimulator } from './simulator/guiSimulator';

const LIVE = '/api/apps/desktop-inspector';
const STORE = '/api/apps/debug-context';
const OLDER = { ok: true, rel_path: 'kept/debug-context.json', context: { screenshot_path: 'older.png' } };
const SAVED = 'Saved .agents/runtime/targets/ui/preview-screen.png and sent handoff to used.';
const SAVE = { component_id: 'save', selector: '#save', tag_name: 'button' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** `backend` may be changed later. */
function open(backend: Record<string, unknown>, runs: AgentType = 'claude', captured?: object) {
  const core = { getTerminalProgram: () => ({ runs }), captureNativeAppWindow: () => captured };
  const { window, called } = testWindow({ backend, core });
  window.store.set(projectsAtom, [
    Object.assign(project('panel'), { targets: [{ id: 'ui' }] }),
    project('other'),
  ]);
  window.store.set(sessionsAtom, [session('used', 'panel', { agentType: runs })]);
  const said: string[] = [];
  // The project is read once, here, so the tabs go on serving it even when a test makes another
  // project the active one.
  const given = [window, window.store.get(dockProjectAtom), (text: string) => void said.push(text)] as const;
  return {
    ...{ window, called, said },
    simulator: () => new GuiSimulator(...given),
    inspect: (kind: DesktopInspectKind) => new DesktopInspect(...given, kind),
    send: async (tab: GuiSimulator | DesktopInspect) => {
      // Two sends at once stand for a double press; the expected keys hold one request only. The
      // timers have to run alongside, since awaiting the sends first could wait forever on a faked
      // delay.
      await Promise.all([tab.send(), tab.send(), vi.runAllTimersAsync()]);
      return called('writePty').map(([, keys]) => keys);
    },
  };
}

// The error is shortened and made harmless to the quoting around it: backticks become quotes and
// the line break a space. "no 'x' " takes 7 characters, so 133 of the 200 y's remain, 140 in all.
test('the agent is pointed only to what this hand-off has stored', async () => {
  const { simulator, send, said } = open({ [STORE]: OLDER });
  const tab = simulator();
  tab.edit({ uiError: `no \`x\`\n${'y'.repeat(200)}` });
  expect(await send(tab)).toEqual([
    `Update or fix GUI component \`panel GUI\` (captured UI error: "no 'x' ${'y'.repeat(133)}"): inspect \`kept/debug-context.json\` (see \`ui_error\`), apply the change cleanly following the Vav Ayu Light style guide, and verify.`,
    '\r',
  ]);
  expect(said).toEqual(['✓ Sent GUI context to used']);
});

test.each([
  ['claude', [expect.not.stringContaining('debug-context'), '\r']],
  ['shell', []],
] as const)(
  'a draft that was not stored is said to be so, and %s gets no older file',
  async (runs, typed) => {
    const { simulator, send, said } = open({ [STORE]: { ok: false, error: 'Disk full' } }, runs);
    const tab = simulator();
    tab.edit({ userNote: 'Larger' });
    expect(await send(tab)).toEqual(typed);
    expect(said).toEqual([expect.stringMatching(/not saved.*Disk full/)]);
  },
);

// The table has no entry for stopping or for the command, so both requests go unanswered, and each
// press must report that instead of success.
test('a stop or a switch that got no answer is not announced as done', async () => {
  const { simulator, said } = open({
    '/api/apps/gui-preview-meta': { ok: true, mode: 'live_desktop' },
    [`${LIVE}/state`]: { ok: true, status: 'attached', running: true },
  });
  const tab = simulator();
  await Promise.all([tab.loadMetadata(), tab.live.poll.now()]);
  await tab.toggleApp();
  await tab.setPicking(true);
  expect(said).toEqual(['No answer', 'No answer']);
});

// The refused command still carries a status, so LiveWindow takes it as a state. Every poll
// repeats "Boom", but the errors already taken are kept in the store by project key, which is why
// a newly made tab does not bring it back either.
test('the error of an ended program stays cleared, also in a tab that is opened again', async () => {
  const ended = { status: 'stopped', selection_seq: 1, selection: null, ui_error: 'Boom' };
  const { inspect } = open({
    [`${LIVE}/state`]: { ...ended, ok: true },
    [`${LIVE}/command`]: { ...ended, ok: false },
  });
  const tab = inspect('electron-cdp');
  await tab.live.poll.now();
  expect(tab.draft.uiError).toBe('Boom');
  tab.clear();
  await Promise.all([tab.live.poll.now(), inspect('electron-cdp').live.poll.now()]);
  expect(tab.draft.uiError).toBe('');
});

// LiveWindow starts from sequence -1, so even a first state with 0 counts as news and reports an
// empty selection marked as the first. The two tabs answer that differently.
test('a first state without a selection empties the draft of the inspect tab, not that of the simulator', async () => {
  const { simulator, inspect } = open({
    [`${LIVE}/state`]: { status: 'stopped', selection_seq: 0, selection: null },
  });
  const tabs = [simulator(), inspect('electron-cdp')];
  for (const tab of tabs) {
    tab.edit({ selection: SAVE });
    await tab.live.poll.now();
  }
  expect(tabs.map((tab) => tab.draft.selection)).toEqual([SAVE, null]);
});

// The window's title becomes the component's id in what is stored. Two writes are the request and
// the Enter after it; without a picture nothing is stored or typed.
test.each([
  ['is found', { ok: true, dataBase64: 'png', sourceTitle: 'Panel' }, [{ component_id: 'Panel' }], 2, SAVED],
  ['is not found', { ok: false, error: 'No window' }, [], 0, 'No window'],
])('a note on a native window that %s', async (_, captured, stored, writes, last) => {
  const { inspect, send, called, said } = open({ [STORE]: OLDER }, 'claude', captured);
  const tab = inspect('native-window');
  tab.edit({ userNote: 'Larger' });
  expect(await send(tab)).toHaveLength(writes);
  expect(called(`POST ${STORE}`)).toMatchObject(stored.map((ui_selection) => [{ ui_selection }]));
  expect(said.at(-1)).toBe(last);
});

// The first poll finds a run that had already failed and stays silent. Only started_at tells the
// second failure from it, as status, exit code and log are the same.
test('a run that ends between two polls is told once, an older one not at all', async () => {
  const older = {
    ok: true,
    status: 'error',
    command: 'serve',
    exit_code: 3,
    started_at: '1',
    log_tail: 'Boom',
    commands: {},
  };
  const backend = { '/api/host/state': older, '/api/host/start': { ok: true } };
  const { inspect, said } = open(backend);
  const tab = inspect('web-preview');
  await tab.program.poll.now();
  // Replaced in the same table object that the test window was given, so the next poll sees the
  // new run.
  backend['/api/host/state'] = { ...older, started_at: '2' };
  await tab.toggleApp();
  await tab.program.poll.now();
  expect(said).toEqual(['serve has failed (exit 3).']);
});

test.each([
  ['vite preview', true, 'dist/index.html', true],
  ['vite preview', false, 'dist/index.html', false],
  ['vite', true, 'dist/index.html', false],
  ['', true, 'dist/index.html', true],
  ['', true, 'index.html', false],
  ['', true, null, false],
])(
  'with "%s" running, started after a build: %s, and %s there, Reload says that the page is old: %s',
  async (command, run_needs_build, entry_rel_path, isOld) => {
    const commands = { run: 'vite preview', run_needs_build };
    const { inspect, said } = open({
      '/api/host/state': { ok: true, running: command !== '', command, commands },
      '/api/apps/gui-preview-meta': { ok: true, mode: 'project_html', entry_rel_path },
    });
    const tab = inspect('web-preview');
    await Promise.all([tab.program.poll.now(), tab.loadMetadata()]);
    tab.edit({ uiError: 'Boom' });
    tab.reload();
    const words = 'This page is as it was last built. Later edits show after the next start.';
    // Reload empties the captured error in every case, whether or not it warns.
    expect([said, tab.draft.uiError]).toEqual([isOld ? [words] : [], '']);
  },
);

test.each([
  ['native-window', 'host/start', true],
  ['native-window', 'host/start', false],
  ['electron-cdp', 'apps/desktop-inspector/launch', true],
  ['electron-cdp', 'apps/desktop-inspector/launch', false],
] as const)('%s: what is built is started by %s only when its build passes: %s', async (kind, start, ok) => {
  const { inspect, called } = open({
    '/api/host/state': { ok: true, commands: { run_needs_build: true } },
    '/api/host/task': { ok, error: 'No compiler' },
  });
  await inspect(kind).toggleApp();
  // The build may take 300,000 ms, which is five minutes, and is asked for exactly once, whichever
  // kind of tab starts the program.
  expect(called('POST /api/host/task')).toMatchObject([[{ kind: 'build', timeout_ms: 300_000 }]]);
  expect(called(`POST /api/${start}`)).toHaveLength(ok ? 1 : 0);
});

// The interruption happens inside the backend's answer, so it falls between the storing and the
// typing. The store itself succeeds, yet nothing may be typed or said.
test.each(['Clear', 'another project'])('%s ends a hand-off of the inspect tab silently', async (what) => {
  const meanwhile = () => {
    if (what === 'Clear') tab.clear();
    else window.store.set(activeProjectIdAtom, 'other');
    return OLDER;
  };
  const { window, inspect, send, said } = open({ [STORE]: meanwhile });
  const tab = inspect('web-preview');
  tab.edit({ selection: SAVE });
  expect([await send(tab), said]).toEqual([[], []]);
});
