// The whole window with sample data. Page query: "?empty", "?crowded", "?lang=zh-TW", "?view=…", "?drawer", "?persona=…",
// "?autopilot" or "?autopilot=idle" (also with "&empty" or "&crowded")
import { providerStatusAtom } from '../../state/settings';
import './language';
import { atom, createStore, Provider, useAtom } from 'jotai';
import { Folder, GitBranch } from 'lucide-react';
import { createRoot } from 'react-dom/client';
import { normalizeWorkbenchPersona } from '../../../shared/persona';
import type { EnrichedProject } from '../../../shared/projects/records';
import { DEFAULT_QUICK_ACTIONS_CONFIG } from '../../../shared/settings/quickActions';
import type { PtyStatus } from '../../../shared/terminals/records';
import { AgentPill, Chip, TerminalStatus } from '../../../ui';
import { sampleAutopilotCore } from '../../autopilot/gallery/core';
import { LaterAutopilot, LaterDecisions } from '../../autopilot/LaterAutopilot';
import { openAutopilot } from '../../autopilot/state/dialog';
import { followAutopilot } from '../../autopilot/state/lists';
import { sampleCore } from '../../dashboard/gallery/core';
import { providerStatus } from '../../dashboard/gallery/samples';
import { LaterDashboard } from '../../dashboard/LaterDashboard';
import { notificationsAtom } from '../../state/alerts/alerts';
import { promptsAfter, promptsAtom } from '../../state/alerts/prompts';
import {
  activeSessionIdAtom,
  isWorkspaceLoadedAtom,
  layoutModeAtom,
  sessionsAtom,
  type WorkbenchView,
  workbenchViewAtom,
} from '../../state/cells';
import { notePresses } from '../../state/presses';
import { boardConnectionAtom } from '../../state/projects/polls';
import { hasProjectListAtom, projectsAtom } from '../../state/projects/projects';
import { collapsedProjectsAtom } from '../../state/sessions/sessions';
import { quickActionsAtom } from '../../state/settings';
import { type FrameActions, FrameActionsProvider } from '../actions';
import {
  activeAutopilotGoalRunsAtom,
  type GoalMark,
  personaAtom,
  sessionActiveGoalMapAtom,
  showNotificationDrawerAtom,
  totalPendingAutopilotDecisionsAtom,
} from '../cells';
import { dockStateAtom } from '../docks/dockCells';
import { openCodingPanel } from '../docks/dockLayout';
import type { TerminalPaneSlot } from '../mainStage/TerminalStage';
import { ProjectSettingsDialog } from '../ProjectSettingsDialog';
import type { SessionPlace } from '../sidebar/SessionCard';
import { WindowFrame } from '../WindowFrame';
import { BRANCHES, CROWD, PROJECTS, promptsOf, SESSIONS } from './samples';

notePresses();
const query = new URLSearchParams(location.search);
/**
 * One store serves the components, the autopilot and the functions below that run outside React.
 * It is filled before the first drawing, so the window never has to show itself half filled.
 */
const store = createStore();
const persona = normalizeWorkbenchPersona(query.get('persona'));
document.documentElement.dataset.persona = persona;
store.set(personaAtom, persona);
// Without this the stage would keep its blank starting place, and "?empty" could not show the
// invitation to open a terminal or a project.
store.set(isWorkspaceLoadedAtom, true);
store.set(hasProjectListAtom, true);
store.set(showNotificationDrawerAtom, query.has('drawer'));
store.set(quickActionsAtom, {
  path: '~/.config/quick-actions.json',
  config: DEFAULT_QUICK_ACTIONS_CONFIG,
  rawText: '',
});

// With "?empty" all of these cells keep their initial values; the persona, the quick actions and
// the loaded marks above are set in either case.
if (!query.has('empty')) {
  // The run in the list and the marks on the two sessions are spread from this one object, so they
  // agree in id, tag and colour. The `participantCount` of 2 below matches the two sessions in the
  // map.
  const goal: GoalMark = { id: 'run', tag: 'G1', colorKey: 'indigo', goalText: 'No CAN frame is lost' };
  const part = { ...goal, participantState: 'working', pendingDecisionCount: 0 } as const;
  store.set(projectsAtom, PROJECTS);
  // CROWD has each of the six samples four times, 24 in all, with ids such as 'gateway-telemetry
  // 1'.
  store.set(sessionsAtom, query.has('crowded') ? CROWD : SESSIONS);
  // Reads the sessions back from the store, so it has to follow the line that sets them. The plain
  // samples give one prompt, the crowded ones four, each under the id of its copy.
  store.set(promptsAtom, promptsOf(store.get(sessionsAtom)));
  store.set(activeSessionIdAtom, SESSIONS[2]?.id ?? null);
  store.set(collapsedProjectsAtom, { 'rs485-bridge-firmware-migration-2026': true });
  store.set(activeAutopilotGoalRunsAtom, [
    { ...goal, projectName: 'am64x-can-gateway', participantCount: 2 },
  ]);
  // The keys are session ids, which in the samples are the titles.
  store.set(
    sessionActiveGoalMapAtom,
    new Map([
      ['gateway-telemetry', part],
      ['boot-layout-offsets', part],
    ]),
  );
  store.set(totalPendingAutopilotDecisionsAtom, 1);
  // The stage stands in two rows only in this mode and with more than two terminals shown.
  if (query.has('crowded')) store.set(layoutModeAtom, 'grid-4');
  store.set(boardConnectionAtom, { connected: true, usbAny: true, sshTarget: 'am64x.local' });
  // The new state is worked out from the present one, so whatever `openCodingPanel` leaves alone
  // stays as it was.
  store.set(dockStateAtom, (state, allowed) => openCodingPanel(state, allowed, 'deploy'));
  store.set(providerStatusAtom, providerStatus('openrouter', 'anthropic/claude-sonnet-4.5'));
  // One alert still to be acknowledged and one that has been, so that both states can be seen. The
  // function `alert` below is hoisted and hides the browser's own of that name in this module.
  store.set(notificationsAtom, [
    alert('i18n-strings', 'Agent exited with code 1', false),
    alert('#1', 'Terminal closed unexpectedly', true),
  ]);
}
/**
 * Made outside the block above, so that the autopilot can be combined with "?empty". The
 * decisions, the dialogs and the `openAutopilot` action all work on the same store and core.
 */
const autopilot = { store, core: sampleAutopilotCore(query), widgets: { focus() {} } };
// Without "?autopilot" nothing is followed, and the action that would open the dialog is only
// written to the log.
if (query.has('autopilot')) followAutopilot(autopilot);
// Last, since opening a dock shows the terminals.
store.set(workbenchViewAtom, (query.get('view') as WorkbenchView) ?? 'coding-area');

/**
 * The title is used as `sessionId` as well, which finds the right sample session because their ids
 * are their titles. It is also the alert's own id, so a list can hold one alert for each title.
 */
function alert(sessionTitle: string, message: string, acknowledged: boolean) {
  const status = 'exited' as const;
  const agentType = 'claude' as const;
  const id = sessionTitle;
  return {
    id,
    sessionId: id,
    sessionTitle,
    agentType,
    status,
    message,
    snippet: '',
    timestamp: 0,
    acknowledged,
  };
}

/** What the frame has asked for, and which terminals it has drawn; tests read both. */
const log = { asked: [] as string[], drawn: [] as string[] };
/**
 * Makes a handler that does nothing but write one line to the log: its name and the values it was
 * called with, parted by spaces. `openNewSession(undefined, 'hmi-panel-line3')` is logged as 'new
 * hmi-panel-line3'.
 */
const ask =
  (name: string) =>
  (...values: unknown[]) => {
    // Values that are undefined are dropped, so an omitted argument leaves no double space.
    // Objects would turn into '[object Object]', so a handler that receives one should pick out a
    // field first.
    log.asked.push([name, ...values.filter((value) => value !== undefined)].join(' '));
  };

/**
 * The project whose settings are open, or null while the dialog is closed. It is an atom rather
 * than component state because the action that sets it lives outside React.
 */
const projectWithSettingsAtom = atom<EnrichedProject | null>(null);

/**
 * Most actions are only logged. Those that choose a session or open the project settings change
 * the store instead, so that the page responds to them, and they leave no line in the log.
 */
const actions: FrameActions = {
  onOpenProjectHub: ask('hub'),
  onOpenWorkspace: ask('workspace'),
  onOpenDashboard: ask('dashboard'),
  onOpenBoardDoctor: ask('doctor'),
  onOpenSettings: ask('settings'),
  onOpenPersonaWindow: ask('window'),
  onOpenAbout: ask('about'),
  onOpenSetup: ask('setup'),
  onOpenGuideTours: ask('tours'),
  onToggleGuidePanel: ask('guide'),
  handleOpenPanelOverview: ask('overview'),
  onSelectProjectContext: ask('project'),
  selectProjectGroup: ask('group'),
  // Neither logged nor carried out; it is async because the caller is given a promise.
  handleChangeActiveProjectLang: async () => undefined,
  openProjectSettings: (chosen) => store.set(projectWithSettingsAtom, chosen),
  openNewSession: ask('new'),
  handleSelectSession: (id) => store.set(activeSessionIdAtom, id),
  openSession: (id) => store.set(activeSessionIdAtom, id),
  handleToggleSplitVisibility: ask('split'),
  handleRenameSession: ask('rename'),
  handleCloseSession: ask('close'),
  openAgentResult: ask('result'),
  // Logs the answer and reports success, but leaves the prompt and the session's status as they
  // are. A test moves those on with `pushStatus`.
  answerPermission: async (...answer) => {
    ask('answer')(...answer);
    return true;
  },
  handleChangeLayoutMode: ask('layout'),
  handleSendCommandToActiveTerminal: ask('type'),
  restoreWorkspace: ask('restore'),
  handleToggleCodingPanel: ask('panel'),
  // The handler receives the whole quick action; its id alone makes a readable line in the log.
  handleExecuteQuickAction: ({ id }) => ask('run')(id),
  editQuickActions: ask('edit'),
  persistWorkbenchArraySetting: ask('save'),
  openAutopilot: query.has('autopilot') ? (...place) => openAutopilot(store, ...place) : ask('autopilot'),
};

/**
 * Plays a status change of one terminal, as a test would trigger it. The prompts are worked out
 * from the event, then the session gets its new status. The other sessions keep their objects, so
 * panes that read just their own session are not drawn again. An id that no session has changes no
 * session.
 */
function pushStatus(id: string, lastStatus: PtyStatus, promptId?: number) {
  const event = { sessionId: id, status: lastStatus, reason: '', notify: false, promptId };
  store.set(promptsAtom, (prompts) => promptsAfter(prompts, event));
  store.set(sessionsAtom, (sessions) =>
    sessions.map((session) => (session.id === id ? { ...session, lastStatus } : session)),
  );
}

// Names in a module are not global, so tests in the page could not reach these two otherwise.
Object.assign(globalThis, { log, pushStatus });

/**
 * Nothing is really saved. The name 'taken' returns an error text, to show how the dialog deals
 * with a refusal; any other name returns undefined, as for success.
 */
function ProjectSettings() {
  const [chosen, setChosen] = useAtom(projectWithSettingsAtom);
  if (!chosen) return null;
  return (
    <ProjectSettingsDialog
      project={chosen}
      onSave={async (name) => (name === 'taken' ? 'Another project has this name.' : undefined)}
      onClose={() => setChosen(null)}
    />
  );
}

/**
 * Shows the agent, title and status of a session, and a ring around the active one, without
 * running a terminal.
 */
const TerminalPane: TerminalPaneSlot = ({ session, isActive }) => {
  // Runs with each drawing, not just the first, so an id that turns up again means that its pane
  // was drawn again.
  log.drawn.push(session.id);
  return (
    <div
      style={{
        height: '100%',
        border: '1px solid var(--line-2)',
        borderRadius: 6,
        background: 'var(--paper)',
        boxShadow: isActive ? '0 0 0 1px var(--accent)' : undefined,
      }}
    >
      <div style={{ display: 'flex', gap: 8, padding: 8, background: 'var(--raised)' }}>
        <AgentPill agent={session.agentType} />
        <b>{session.title}</b>
        <TerminalStatus status={session.lastStatus ?? 'starting'} />
      </div>
    </div>
  );
};

/**
 * The caller decides by `branch` and `folder` which of the two chips appear.
 */
const Place: SessionPlace = ({ session, branch, folder }) => (
  <>
    {branch && <Chip icon={<GitBranch />}>{BRANCHES[session.id] ?? 'main'}</Chip>}
    {folder && <Chip icon={<Folder />}>./</Chip>}
  </>
);

// Comes after the cells are filled and `actions` is defined, since the first drawing reads both.
// The provider must get this very store, or changes made by the actions and `pushStatus` would not
// reach the components.
createRoot(document.getElementById('root') as HTMLElement).render(
  <Provider store={store}>
    <FrameActionsProvider value={actions}>
      <WindowFrame
        TerminalPane={TerminalPane}
        SessionPlace={Place}
        docks={{ bottom: null, right: null }}
        decisions={<LaterDecisions window={autopilot} />}
        guideChat={null}
        hub={null}
        settings={null}
        dashboard={<LaterDashboard window={{ store, core: sampleCore }} />}
      >
        <ProjectSettings />
        <LaterAutopilot window={autopilot} />
      </WindowFrame>
    </FrameActionsProvider>
  </Provider>,
);
