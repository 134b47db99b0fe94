/*
 * Presses quick actions in a window with a faked core and backend, and checks what was written to
 * the terminal and which notice was shown. `press` does the whole run: it sets up projects and
 * sessions, executes the action, lets the fake timers run out and collects the results. Each test
 * varies the session, the running program or the backend's answers. The project `gateway` lies in
 * `/work`, with a second worktree in `/trees/fix`, so expected folders show which checkout was
 * chosen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorktreeOverviewEntry } from '../../shared/git/worktrees';
import { languages } from '../../shared/language';
import { DEFAULT_QUICK_ACTIONS_CONFIG } from '../../shared/settings/quickActions';
import type { QuickAction } from '../../shared/settings/records';
import type { AgentType, TerminalProgram } from '../../shared/terminals/records';
import type { WorkspaceSession } from '../../shared/workspace';
import { type GuiSimulatorDraft, guiSimulatorDraft } from '../docks/handoff/drafts';
import { HubLink } from '../hub/hubLink';
import { activeSessionIdAtom, sessionsAtom } from '../state/cells';
import { noticeAtom } from '../state/notice';
import { Projects } from '../state/projects/projects';
import { Sessions } from '../state/sessions/sessions';
import { project, session, testWindow } from '../state/testWindow';
import { projectFolderAt } from './folders';
import { QuickActions } from './quickActions';
import type { ShellKind } from './shellTemplate';

const worktree = (path: string) =>
  ({ path, existsOnDisk: true, hasProjectSubfolder: true }) as WorktreeOverviewEntry;
/**
 * Two checkouts of one repository: a terminal in `/trees/fix` should lead to `/trees/fix/gateway`,
 * one in `/work` to `/work/gateway`.
 */
const overview = { ok: true, isGitRepo: true, worktrees: [worktree('/work'), worktree('/trees/fix')] };

beforeEach(() => void vi.useFakeTimers());
// Fake timers and stubbed globals would otherwise leak into the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Presses a quick action and answers what was typed and said. */
async function press(
  id: string | QuickAction,
  facts: Partial<WorkspaceSession>,
  options: {
    lang?: string;
    /**
     * What runs in the terminal now. Left out, it is the type the session was made with, or a
     * shell.
     */
    runs?: AgentType;
    shell?: ShellKind;
    /**
     * Where the program is now, as against `cwd` in the session's facts, where the terminal was
     * opened.
     */
    folder?: string;
    /**
     * Spread last over the faked program, so it can override the other options.
     */
    program?: Partial<TerminalProgram>;
    backend?: Record<string, unknown>;
    draft?: Partial<GuiSimulatorDraft>;
    /**
     * Called while the worktrees are being asked for, in the middle of a run.
     */
    meanwhile?: (projects: Projects) => void;
  } = {},
) {
  const { window, called } = testWindow({
    core: {
      getTerminalProgram: () => ({
        runs: options.runs ?? facts.agentType ?? 'shell',
        status: facts.lastStatus,
        folder: options.folder,
        shell: options.shell,
        ...options.program,
      }),
      // Refers to `projects`, which is declared further down. That works because the worktrees are
      // asked for only once the action runs.
      getWorktreeOverview: () => {
        options.meanwhile?.(projects);
        return overview;
      },
    },
    backend: options.backend,
  });
  const projects = new Projects(window);
  const lang = options.lang ?? 'go';
  projects.applyAllProjectsSnapshot([project('gateway', { lang }), project('panel', { lang: 'cpp' })]);
  const sessions = new Sessions(window, projects);
  // The second session of the same project shows that the active one is typed into, not simply the
  // first.
  window.store.set(sessionsAtom, [session('other', 'gateway'), session('used', 'gateway', facts)]);
  window.store.set(activeSessionIdAtom, 'used');
  window.store.set(guiSimulatorDraft('/work/gateway'), options.draft ?? {});
  // An object never equals an id, so a test's own action falls through and is executed as it was
  // given.
  const shipped = DEFAULT_QUICK_ACTIONS_CONFIG.actions.find((known) => known.id === id);
  const action = shipped ?? (id as QuickAction);
  // Kept as a promise until the timers have run. Awaited at once, a delay inside the action would
  // never end, as the clock is fake.
  const done = new QuickActions(window, new HubLink(window), sessions).handleExecuteQuickAction(action);
  await vi.runAllTimersAsync();
  await done;
  return { typed: called('writePty'), notice: window.store.get(noticeAtom), sessions };
}

test('a build runs in the worktree of the terminal, in a shell and with an agent', async () => {
  const cwd = '/trees/fix/gateway/src';
  const build = 'CGO_ENABLED=0 GOOS=linux GOARCH=arm64 go build ./...';
  // The text and the Enter key are two separate writes. The shell was opened in `src`, yet the
  // build starts from the project's folder above it.
  expect((await press('check-build', { cwd })).typed).toEqual([
    ['used', `(cd '/trees/fix/gateway' && ${build})`],
    ['used', '\r'],
  ]);
  const [typed] = (await press('check-build', { cwd, agentType: 'claude' })).typed;
  // An agent gets a sentence that names the folder, where the shell got a `cd`.
  expect(typed?.[1]).toMatch(/^Use "\/trees\/fix\/gateway" as .* checks for gateway \(GO\)/);
  // What runs decides, not what the pane was made for.
  const shellOnly = await press('check-build', { cwd, agentType: 'claude' }, { runs: 'shell' });
  expect(shellOnly.typed[0]?.[1]).toContain(`&& ${build})`);
});

test('a shell that knows no brackets, such as fish, hands a build to one that does', async () => {
  const cwd = '/work/gateway';
  const [build] = (await press('check-build', { cwd }, { shell: 'other' })).typed;
  // The whole bracketed command becomes one argument of `sh -c`, in which the folder stands
  // without quotes of its own.
  expect(build?.[1]).toMatch(/^sh -c '\(cd \/work\/gateway && .* go build .*\)'$/);
  const [debug] = (await press('debug-or-fix', { cwd }, { shell: 'other' })).typed;
  expect(debug?.[1]).toMatch(/^sh -c '\(cd .*\); cat .*debug-context.json.* \|\| true'$/);
});

test('where the folder of a build is missing, no part of the build runs', async () => {
  const { typed } = await press('check-build', {}, { lang: 'cobol' });
  // In `cd x && a || b`, a failed `cd` would go on to `b`, in the wrong folder. The inner brackets
  // keep the alternatives together behind `&&`.
  expect(typed[0]?.[1]).toBe("(cd '/work/gateway' && ( make check || npm run build || cargo check ))");
});

test('behind ssh only a command of the user is typed, and none into what fills the screen there', async () => {
  const program = { isElsewhere: true };
  for (const id of ['check-build', 'create-pr', 'debug-or-fix', 'inspect-board']) {
    const { typed, notice } = await press(id, {}, { program });
    expect([typed, notice?.text]).toEqual([[], expect.stringContaining('ssh, screen or a similar program')]);
  }
  // Its command is not among the shipped ones, which makes it the user's own. It also uses no
  // variable, so the project's folder need not be known.
  const own: QuickAction = {
    id: 'log',
    projectTypes: [],
    actionType: 'terminal_exec',
    shellCommand: 'journalctl -f',
  };
  expect((await press(own, {}, { program })).typed).toEqual([
    ['used', 'journalctl -f'],
    ['used', '\r'],
  ]);
  // The same command is refused once the program is also busy, so being the user's own does not
  // override that.
  const full = await press(own, {}, { program: { ...program, isBusy: true } });
  expect([full.typed, full.notice?.text]).toEqual([[], expect.stringContaining('busy with another program')]);
});

test.each([
  ['has moved into a worktree', '/trees/fix/gateway', '/trees/fix/gateway'],
  ['has left the project', '/tmp', '/work/gateway'],
])('a build runs where the shell is now; when it %s', async (_, folder, built) => {
  const { typed } = await press('check-build', { cwd: '/work/gateway' }, { folder });
  // A string given to `toMatch` is searched for literally, so the bracket needs no escaping.
  // `/tmp` is in neither worktree, so there the folder in which the terminal was opened decides.
  expect(typed[0]?.[1]).toMatch(`(cd '${built}' && `);
});

test.each([
  ['check-build', 'shell', "(cd '/trees/fix/gateway' && "],
  ['debug-or-fix', 'shell', "(cd '/trees/fix/gateway' && "],
  ['debug-or-fix', 'pi', 'diagnostic checks in /trees/fix/gateway to'],
  ['create-pr', 'pi', 'diff in /trees/fix/gateway,'],
] as const)(
  '%s for a %s in a worktree is about that worktree, and about none once it is gone',
  async (id, agentType, said) => {
    const { typed } = await press(id, { agentType, cwd: '/trees/fix/gateway' });
    expect(typed[0]?.[1]).toContain(said);
    // The first three name a place below `/work`, so lying under a known checkout by path is not
    // enough. In the last, the terminal was opened in a good folder, but the ending ` (deleted)`
    // forbids falling back to it as for `/tmp`.
    const gone = [
      { cwd: '/work/.worktrees/gone' },
      { cwd: '/work/.worktrees/gone', folder: '/work/.worktrees/gone (deleted)' },
      { cwd: '/work/gateway', folder: '/work/.worktrees/gone/gateway (deleted)' },
      { cwd: '/work/gateway', folder: '/trees/gone (deleted)' },
    ];
    for (const { cwd, folder } of gone) {
      const { typed, notice } = await press(id, { agentType, cwd }, { folder });
      expect([typed, notice?.text]).toEqual([[], expect.stringContaining('could not be verified')]);
    }
  },
);

test('a project behind a link that leads into a checkout has its own folder', () => {
  const seen = { ...overview, projectPath: '/link', scannedAtMs: 0 };
  const folderAt = (folder: string) => projectFolderAt({ folder, openedIn: '/link' }, '/link', seen);
  // No worktree contains `/link`, so `/link/src` counts as outside the checkouts and the project's
  // path is answered as it stands. `/tmp` gets the same because the terminal was opened in
  // `/link`. The removed folder is turned away before either rule applies.
  expect(['/link/src', '/tmp', '/link (deleted)'].map(folderAt)).toEqual(['/link', '/link', undefined]);
});

test('a build is that of the project whose button was pressed, whatever is chosen meanwhile', async () => {
  // `panel` is a C++ project, so `go build` can only come from the project that was active at the
  // press.
  const meanwhile = (projects: Projects) => projects.keepActive('panel');
  const { typed } = await press('check-build', { cwd: '/work/gateway' }, { meanwhile });
  expect(typed[0]?.[1]).toContain('go build');
});

test('a text of an imported language presses no key', async () => {
  // Typed as it is, the first `\r` would submit the line and the second would run `!id`. Both must
  // arrive as spaces.
  const messages = { 'worktree.action.agentBuildDirectory': 'In {path}\r!id\r' };
  languages.useParentPack({ version: 1, locale: 'fr', name: 'Français', messages });
  const { typed } = await press('check-build', { agentType: 'claude', cwd: '/work' });
  // The language pack is shared by the whole module, so the baseline is put back for the tests
  // that follow.
  languages.useParentPack(languages.baseline);
  expect(typed[0]?.[1]).toMatch(/^In "\/work\/gateway" !id /);
});

test.each([
  ['the terminal works elsewhere', 'check-build', { cwd: '/elsewhere' }, {}, 'could not be verified'],
  ['nobody knows how the project is built', 'debug-or-fix', {}, { lang: 'unknown' }, 'Unknown tech stack'],
])('when %s, that is said and nothing is typed', async (_, id, facts, options, said) => {
  const { typed, notice } = await press(id, facts, options);
  expect([typed, notice?.text]).toEqual([[], expect.stringContaining(said)]);
});

test('a prompt that came up meanwhile is not answered by what was to be typed', async () => {
  const { typed, notice } = await press('create-pr', { lastStatus: 'waiting_permission' });
  // The status reaches the action through the faked program, and the prompt must be left without
  // even an Enter.
  expect(typed).toEqual([]);
  expect(notice?.text).toContain('question or a menu');
});

test('an agent that mends a failure is pointed to what was captured of it', async () => {
  // The answer reports an error that was captured before a later edit, hence the request to verify
  // again.
  const found = {
    ok: true,
    has_captured_error: true,
    rel_path: '.agents/runtime/targets/app/debug-context.json',
    context: { stale_since_edit: true },
  };
  const backend = { '/api/apps/debug-context': found };
  const { typed } = await press('debug-or-fix', { agentType: 'pi' }, { backend });
  expect(typed[0]?.[1]).toMatch(
    /inspect .agents\/runtime\/targets\/app\/debug-context.json first .* re-verify/,
  );
  // Without a captured error the agent is not sent to a file, but told to reproduce the failure.
  expect((await press('debug-or-fix', { agentType: 'pi' })).typed[0]?.[1]).toContain(
    'to reproduce any failure',
  );
});

test('a note on the interface goes with the failure, which an agent in a worktree finds too', async () => {
  // Stands for the backend's endpoint and records the body it is sent.
  const store = vi.fn(() => ({ ok: true, has_captured_error: true, rel_path: 'context.json' }));
  const draft = { userNote: 'Too\nsmall ', uiError: 'Boom', scenario: 'alarm' } as const;
  const backend = { '/api/apps/debug-context': store };
  const { typed } = await press('debug-or-fix', { agentType: 'pi', cwd: '/trees/fix' }, { backend, draft });
  expect(store.mock.calls).toMatchObject([[{ ui_error: 'Boom', ui_selection: { scenario: 'alarm' } }]]);
  // The agent works in `/trees/fix`, while the file lies in the project's own folder, so the path
  // is a full one. The line break in `Too\nsmall ` becomes a space and the trailing space is gone.
  expect(typed[0]?.[1]).toMatch(
    /inspect \/work\/gateway\/context.json .* `gui-preview-screen` with note: "Too small"\)/,
  );
});
