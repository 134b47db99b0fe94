// Terminal panes in their states and widths, with sample output. Page query: "?lang=zh-TW", "?theme=One Dark"
import '../../frame/gallery/language';
import { createStore, Provider } from 'jotai';
import { createRoot } from 'react-dom/client';
import type { PtyDataEvent } from '../../../shared/terminals/records';
import type { WorkspaceSession } from '../../../shared/workspace';
import { TooltipLayer } from '../../../ui';
import { type FrameActions, FrameActionsProvider } from '../../frame/actions';
import { type SessionGoal, sessionActiveGoalMapAtom } from '../../frame/cells';
import { PROJECTS, promptsOf, SESSIONS } from '../../frame/gallery/samples';
import { promptsAtom } from '../../state/alerts/prompts';
import { projectsAtom } from '../../state/projects/projects';
import { settingsSnapshotAtom } from '../../state/settings';
import { worktreeOverviewsAtom } from '../../worktrees/worktreeWatch';
import { LaterTerminalPane } from '../LaterTerminalPane';
import { type TerminalServices, TerminalServicesProvider } from '../services';
import { createTerminalWidgets } from '../terminals';

/**
 * Raw terminal output: escape sequences for colours and a link, a wide-character sample and a bare
 * address. The lines are joined with a carriage return as well, because a line feed alone would
 * leave the cursor in its column.
 */
const OUTPUT = [
  '\x1b[32m•\x1b[0m \x1b[1mRead\x1b[0m(crates/gateway/src/bridge.rs)',
  '  \x1b[90m└ 214 lines (ctrl+r to expand)\x1b[0m',
  '',
  '\x1b[36m──────────────────────\x1b[0m',
  ' \x1b[1;34mBash command\x1b[0m',
  '   cargo test -p gateway -> 測試',
  '   \x1b[32mok\x1b[0m. 25 passed; 0 failed',
  '   http://localhost:8080 \x1b]8;;https://report.test/\x1b\\report\x1b]8;;\x1b\\',
  '$ ',
].join('\r\n');

/**
 * Does nothing until the terminals are created: their constructor calls onPtyData, which puts the
 * real listener here.
 */
let send = (_output: PtyDataEvent) => {};
const terminals = createTerminalWidgets({
  onPtyData: (listener) => {
    send = listener;
    return () => {};
  },
  // Stands in for starting a process: the sample output is sent under the new session's id, and
  // the answer reports success. Nothing runs behind it, so what is typed or resized goes nowhere.
  createPty: async ({ id }) => {
    send({ sessionId: id, data: OUTPUT });
    return { ok: true, pid: 1, reused: false };
  },
  writePty: () => {},
  resizePty: () => {},
});

const theme = new URLSearchParams(location.search).get('theme') ?? 'Ayu Light';
const terminal = { theme };
terminals.applyTerminalSettingsToAllTermWraps(terminal);

const store = createStore();
// The same terminal settings go into the store, so that components reading the snapshot see the
// chosen theme too.
store.set(settingsSnapshotAtom, { path: '', rawText: '', settings: { terminal } });
store.set(projectsAtom, PROJECTS);
store.set(
  worktreeOverviewsAtom,
  new Map(
    PROJECTS.map(({ path }) => [
      path,
      {
        ...{ ok: true, isGitRepo: true, projectPath: path, scannedAtMs: 0 },
        worktrees: [
          {
            ...{ path, name: 'gateway', branch: 'feat/can-telemetry', detached: false, shortHead: '' },
            ...{ isMain: true, existsOnDisk: true, hasProjectSubfolder: true, uncommittedCount: 0 },
            ...{ lastFileChangeMs: 0, lastFileChangeSampled: false, lastGitActivityMs: 0 },
          },
        ],
      },
    ]),
  ),
);

/**
 * One goal object is shared by the panes marked "goal"; they differ in width and session.
 */
const goal: SessionGoal = {
  ...{ id: 'run', tag: 'G1', colorKey: 'indigo', goalText: 'No CAN frame is lost' },
  ...{ participantState: 'working', pendingDecisionCount: 0 },
};

/** Width, session, whether it is active, takes part in a goal run, or asks what only its terminal answers. */
const PANES: [width: number, session: number, mark?: 'active' | 'goal' | 'question'][] = [
  [414, 0, 'goal'],
  [414, 1, 'goal'],
  [414, 2, 'active'],
  [248, 0, 'goal'],
  [248, 1, 'goal'],
  [248, 5, 'goal'],
  [248, 4],
  [248, 2, 'active'],
  [1072, 0, 'goal'],
  [300, 3],
  [128, 0],
  [128, 0, 'goal'],
  [180, 0, 'goal'],
  [300, 0, 'question'],
  [128, 0, 'question'],
];

/**
 * Sessions are told apart by id, and the samples repeat, so each pane gets an id from its place.
 * The entries at 10 and 11 both show sample 0, yet become pane-10 and pane-11 with a terminal
 * each.
 */
const shown = PANES.map(([width, index, mark], place) => {
  const session = { ...(SESSIONS[index] as WorkspaceSession), id: `pane-${place}` };
  return { session, width, mark };
});
// Panes marked "question" are left out here, so the store holds no prompt made for them.
store.set(
  promptsAtom,
  promptsOf(shown.filter(({ mark }) => mark !== 'question').map(({ session }) => session)),
);
store.set(
  sessionActiveGoalMapAtom,
  new Map(shown.filter(({ mark }) => mark === 'goal').map(({ session }) => [session.id, goal])),
);

/** What the panes asked for. */
const asked: string[] = [];
// Put on the global object so that the list can be read from the browser's console or a script.
Object.assign(globalThis, { asked });
/**
 * Takes the place of a whole set of actions without listing them: whatever property is read yields
 * an async function that notes its name and arguments and resolves to true. Closing the third
 * pane, for example, adds "handleCloseSession pane-2".
 */
const note = <T extends object>() =>
  new Proxy({} as T, {
    get:
      (_, name) =>
      async (...values: unknown[]) => {
        // Selecting a session is answered like the rest but not noted, which keeps it out of the
        // list of requests.
        if (name !== 'handleSelectSession') asked.push([name, ...values].join(' '));
        return true;
      },
  });
const actions = note<FrameActions>();
const sessions = note<TerminalServices['sessions']>();

// The panes get their data from this store and their actions from the two providers, so they
// render without a core or a backend. The fixed width of each box is what brings out the narrow
// and wide forms.
createRoot(document.getElementById('root') as HTMLElement).render(
  <Provider store={store}>
    <FrameActionsProvider value={actions}>
      <TerminalServicesProvider value={{ terminals, sessions }}>
        <div style={{ display: 'flex', flexWrap: 'wrap', gap: 12, padding: 12 }}>
          {shown.map(({ session, width, mark }) => (
            <div key={session.id} style={{ width, height: 280 }}>
              <LaterTerminalPane session={session} isActive={mark === 'active'} isVisible isShown />
            </div>
          ))}
        </div>
        <TooltipLayer />
      </TerminalServicesProvider>
    </FrameActionsProvider>
  </Provider>,
);
