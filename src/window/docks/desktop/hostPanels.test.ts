/*
 * Tests HostPanels against a test window whose backend answers are set for each case, and
 * failureOf and foundLine directly. Most cases open a window, make the panels of a project, call
 * their actions and then compare the atoms and the recorded calls. Recurring concerns are what is
 * sent to the backend, what is typed into a terminal, and that each project's state stays its own.
 * The last table checks when an old failure counts as past.
 */
import { expect, test } from 'vitest';
import { sessionsAtom } from '../../state/cells';
import { projectsAtom } from '../../state/projects/projects';
import { project, session, testWindow } from '../../state/testWindow';
import { dockProjectAtom } from '../cells';
import { failureOf } from './failure';
import { HostPanels } from './hostPanels';
import { foundLine } from './lines';

const RUNNING = { ok: true, running: true, pid: 7, command: 'npm run dev', commands: {} };

/**
 * A path that is absent from the given backend has no answer, which some tests rely on. The
 * terminal program matches the agent type of the sessions that tests add later, so those sessions
 * can be typed into.
 */
function open(backend: Record<string, unknown>) {
  const { window, called } = testWindow({
    persona: 'kest-desktop',
    backend,
    core: { getTerminalProgram: () => ({ runs: 'claude' }) },
  });
  // Each call makes its project the only one in the store before building the panels. Calling it
  // with another id is therefore how a test changes project, and calling it again with the first
  // id makes a new object for the same project.
  const panelsOf = (id: string) => {
    window.store.set(projectsAtom, [project(id)]);
    return new HostPanels(window, window.store.get(dockProjectAtom));
  };
  return { store: window.store, called, panelsOf };
}

test('only a command that the user has typed is sent, and answers no longer replace it', async () => {
  const { store, called, panelsOf } = open({ '/api/host/state': RUNNING, '/api/host/restart': RUNNING });
  const panels = panelsOf('a');
  await panels.state.now();
  // The field is filled from the runner's answer, yet the first restart below carries no command,
  // because the user has not typed this one.
  expect(store.get(panels.knownAtom).customRunCmd).toBe('npm run dev');
  await panels.startOrRestart();
  // A blank field counts as nothing typed, so the second restart sends the project folder alone.
  panels.editCommand(' ');
  await panels.startOrRestart();
  panels.editCommand(' make run ');
  await panels.startOrRestart();
  await panels.runProcessAction('stop');

  const scope = { project_dir: '/work/a' };
  // The typed command is trimmed for sending, while the field further down keeps its spaces.
  expect(called('POST /api/host/restart')).toEqual([[scope], [scope], [{ ...scope, command: 'make run' }]]);
  expect(called('POST /api/host/stop')).toEqual([[scope]]);
  expect(store.get(panels.knownAtom).customRunCmd).toBe(' make run ');
});

test.each([
  [true, true, 'task start', 'make && ./app'],
  [true, false, 'task', 'make && ./app'],
  [false, true, 'start', './app'],
])(
  'a run that needs a build: %s, which passes: %s, asks for %j and types %j',
  async (run_needs_build, ok, expected, line) => {
    const asked: string[] = [];
    // push returns the new length of the list, which is at least 1, so the expression goes on to
    // give the answer object after noting the name.
    const note = (name: string) => () => asked.push(name) && { ok };
    const commands = { run: './app', build: 'make', typecheck: '', test: '', run_needs_build };
    const { store, called, panelsOf } = open({
      '/api/host/state': { ...RUNNING, commands },
      '/api/host/task': note('task'),
      '/api/host/start': note('start'),
    });
    const panels = panelsOf('a');
    await panels.startOrRestart();
    // The first row builds and then starts. In the second the build fails, so start is never asked
    // for. The third needs no build and starts directly.
    expect(asked.join(' ')).toBe(expected);
    const builds = run_needs_build ? [[expect.objectContaining({ timeout_ms: 300_000 })]] : [];
    expect(called('POST /api/host/task')).toEqual(builds);
    // The session is added only now because a typed line needs a terminal to go to. The line
    // depends on run_needs_build and not on how the earlier build ended, so the first two rows
    // type the same.
    store.set(sessionsAtom, [session('used', 'a', { agentType: 'claude' })]);
    await panels.runFound('run', { ...commands, lang: 'c', install_hint: '' });
    expect(called('writePty')[0]?.[1]).toBe(line);
  },
);

test.each([
  ['npm run dev', 'npm run dev'],
  ['python -m http.server', 'python -m http.server'],
  ['java -Dserver.port=80 -jar app.jar', 'cmd.exe --% /d /s /c "java -Dserver.port=80 -jar app.jar"'],
  ['"C:\\My App\\app.exe"', 'cmd.exe --% /d /s /c ""C:\\My App\\app.exe""'],
  ['cmake -B out && out\\app', 'cmd.exe --% /d /s /c "cmake -B out && out\\app"'],
])('the found command %s is typed into PowerShell as %s', (command, line) => {
  expect(foundLine(command, 'powershell')).toBe(line);
});

test('a refused start reaches the agent in words, and a line that was typed takes back that none was', async () => {
  const { store, called, panelsOf } = open({ '/api/host/start': { ok: false, error: 'Run `npm install`' } });
  const panels = panelsOf('a');
  await panels.startOrRestart();
  // No session exists yet, so this line has nowhere to go and leaves a message. The same line
  // succeeds once a session is added, and that has to clear the message.
  await panels.runInTerminal('ls');
  expect(store.get(panels.activityAtom).statusMessage).toContain('Nothing was typed');
  store.set(sessionsAtom, [session('used', 'a', { agentType: 'claude' })]);
  await panels.runInTerminal('ls');
  expect(store.get(panels.activityAtom).statusMessage).toBe('');
  await panels.sendFailure();
  // The prompt is the second to last write, as one more write follows it. The backticks of the
  // error have become single quotes, and the debug context is not mentioned because none was
  // captured.
  const prompt = called('writePty').at(-2)?.[1];
  expect(prompt).toContain(`"Run 'npm install'"`);
  expect(prompt).not.toContain('debug-context');
});

// The stale flag in the logs answer has to reach the prompt as a note that sources were edited
// since, so the agent does not take the error as current.
test('a failure that may be mended already is handed over as such', async () => {
  const logs = {
    ok: true,
    debug_context: { error: 'Boom', stale_since_edit: true },
    has_captured_error: true,
  };
  const { store, called, panelsOf } = open({ '/api/host/logs': logs });
  const panels = panelsOf('a');
  store.set(sessionsAtom, [session('used', 'a', { agentType: 'claude' })]);
  await panels.sendFailure();
  expect(called('writePty')[0]?.[1]).toMatch(
    /app-run.log` \(note: source files were edited since .*\), identify/,
  );
});

test('an answer that comes after a change of project stays with its own', async () => {
  const { store, panelsOf } = open({
    '/api/host/task': { ok: false, error: 'broken' },
    '/api/host/state': RUNNING,
    '/api/host/logs': { ok: true, debug_context: { error: 'broken' }, has_captured_error: true },
  });
  // The check is begun but not awaited, so its answers arrive after the store has moved on to
  // project b.
  const checked = panelsOf('a').runCheck('test');
  const other = panelsOf('b');
  await checked;
  const nothing = { runnerState: null, hasCapturedError: false, actionError: '' };
  expect(store.get(other.knownAtom)).toMatchObject(nothing);
  const all = { runnerState: RUNNING, hasCapturedError: true, actionError: 'broken' };
  // A new object for project a finds the answers, which shows that they are kept under the project
  // and not in the object that asked.
  expect(store.get(panelsOf('a').knownAtom)).toMatchObject(all);
});

test('a build before a start goes on while another project is shown, and is still known afterwards', async () => {
  let finish = () => {};
  // The promise runs its function at once, so finish is the real resolver before anything can call
  // it. The build then hangs until the test lets it go.
  const built = new Promise((resolve) => {
    finish = () => resolve({ ok: true });
  });
  const { store, called, panelsOf } = open({
    '/api/host/state': { ...RUNNING, running: false, commands: { run_needs_build: true } },
    '/api/host/task': () => built,
    '/api/host/start': { ok: true },
  });
  const pressed = panelsOf('a').runProcessAction('start');
  // The action under way on project a must not lock the buttons of project b.
  expect(store.get(panelsOf('b').knownAtom).processActions).toBe(0);
  // Polled because the action reaches the build only after some asynchronous steps. The new object
  // for project a already knows of the start and of its build.
  await expect
    .poll(() => store.get(panelsOf('a').knownAtom))
    .toMatchObject({ processActions: 1, check: 'build' });
  finish();
  await pressed;
  expect(store.get(panelsOf('a').knownAtom)).toMatchObject({ processActions: 0, check: null });
  expect(called('POST /api/host/start')).toHaveLength(1);
});

// An app log tail alone would otherwise look like a captured context; the stage is what marks it
// as handed over by the user.
test('what the user has handed over is no failure', () => {
  expect(failureOf({ stage: 'live_output', ui_selection: {}, app_log_tail: 'ready' }, null)).toBeUndefined();
});

test('a backend that does not answer is said, frees the buttons and clears nothing', async () => {
  const { store, panelsOf } = open({});
  const panels = panelsOf('a');
  // All three actions run at once, so each has to undo its own busy mark when its request fails.
  await Promise.all([panels.runProcessAction('start'), panels.runCheck('build'), panels.diagnose()]);
  await panels.clearLogs();
  // The error is still there after clearLogs, since a clearing that got no answer must not remove
  // what is shown.
  expect({ ...store.get(panels.activityAtom), ...store.get(panels.knownAtom) }).toMatchObject({
    processActions: 0,
    check: null,
    isDiagnosing: false,
    actionError: 'No answer',
    statusMessage: '✗ No answer',
  });
});

/**
 * Turns seconds since the epoch into the ISO text that the runner reports, so the tables can
 * compare small numbers with captured_at_epoch.
 */
const time = (seconds: number) => new Date(seconds * 1000).toISOString();
const RUN = { command: 'make run', status: 'running', started_at: time(200), last_task: null } as const;
const CHECK = { kind: 'test', command: 'make test', ok: true, running: false, exit_code: 0 } as const;
const PASSED = {
  ...CHECK,
  duration_ms: 1,
  started_at: time(190),
  finished_at: time(200),
  stdout: '',
  stderr: '',
};

// The program started at 200, so a failure at 100 is past and one at 300 is not. A run in error
// proves nothing, and neither does a run of another command. For 'make test' it takes a passed
// check that finished later, here at 200; a failed one does not count.
test.each([
  ['make run', 100, RUN, true],
  ['make run', 300, RUN, false],
  ['make run', 100, { ...RUN, status: 'error' as const }, false],
  ['make test', 100, RUN, false],
  ['make test', 100, { ...RUN, last_task: PASSED }, true],
  ['make test', 100, { ...RUN, last_task: { ...PASSED, ok: false } }, false],
])('a failure of %j at %i is past once the same command has done well: %j', (command, at, runner, isPast) => {
  expect(failureOf({ command, captured_at_epoch: at }, runner)?.isPast).toBe(isPast);
});
