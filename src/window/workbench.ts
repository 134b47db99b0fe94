/*
 * Builds the services of one window in the order in which they depend on each other, then connects
 * them to the core and to the page. The constructor makes one shared context of store, core,
 * backend, terminals and hub, and hands it to the services that follow. `start` then sets up the
 * listeners, starts the polls and watchers, and lets the saved workspace load without waiting for
 * it. What the core reports goes into atoms of the store or to the service that deals with it, and
 * the screens draw from there.
 */
import { createStore } from 'jotai';
import type { CodingArea } from '../shared/contract/codingArea';
import { languages, localizeApiPayload } from '../shared/language';
import { followAutopilot } from './autopilot/state/lists';
import { windowCommands } from './commands/commands';
import { Keymap } from './commands/keymap';
import { menuActions } from './commands/menuActions';
import { aboutInfoAtom, personaAtom } from './frame/cells';
import { followGuide } from './guide/followGuide';
import { closeLayersWithTheirPlace } from './guide/layers';
import { HubLink } from './hub/hubLink';
import { HubNotices } from './hub/hubNotices';
import { followOnboarding } from './onboarding/startup';
import { QuickActionsEditing } from './quickActions/editing';
import { QuickActions } from './quickActions/quickActions';
import { StatusEvents } from './state/alerts/statusEvents';
import { isWorkspaceLoadedAtom } from './state/cells';
import type { WindowContext } from './state/context';
import { followGoals } from './state/goals';
import { fileProblemsAtom } from './state/notice';
import { notePresses } from './state/presses';
import { createBackendClient } from './state/projects/backendClient';
import { Polls } from './state/projects/polls';
import { ProjectChanges } from './state/projects/projectChanges';
import { activeProjectIdAtom, Projects } from './state/projects/projects';
import { Companions } from './state/sessions/companions';
import { followSessions } from './state/sessions/followSessions';
import { Sessions } from './state/sessions/sessions';
import {
  handleSettingsSnapshotUpdated,
  providerStatusAtom,
  quickActionsAtom,
  refreshSettings,
} from './state/settings';
import { initWorkspace } from './state/workspace/boot';
import { RequestedViews } from './state/workspace/requestedViews';
import { forgetInitialProject, type WindowParameters } from './state/workspace/windowParameters';
import { WorkspaceSaver } from './state/workspace/workspaceSaver';
import { createTerminalWidgets, type Terminals } from './terminals/terminals';
import { WorktreeWatch } from './worktrees/worktreeWatch';

/** One window's services, each given what it needs. Screens draw from the store and call these. */
export class Workbench {
  readonly store = createStore();
  readonly hub: HubLink;
  readonly window: WindowContext;
  readonly terminals: Terminals;
  readonly sessions: Sessions;
  readonly projectChanges: ProjectChanges;
  readonly statusEvents: StatusEvents;
  readonly keymap: Keymap;
  readonly quickActions: QuickActions;
  readonly quickActionsEditing: QuickActionsEditing;
  private readonly projects: Projects;
  private readonly saver: WorkspaceSaver;
  private readonly companions: Companions;
  private readonly polls: Polls;
  private readonly requestedViews: RequestedViews;
  private readonly hubNotices: HubNotices;
  readonly worktrees: WorktreeWatch;

  constructor(
    core: CodingArea,
    private readonly parameters: WindowParameters,
  ) {
    const { store } = this;
    const { persona } = parameters;
    // Both atoms are filled before any service is built, so a constructor that reads them finds
    // this window's values and not the defaults.
    store.set(personaAtom, persona);
    store.set(activeProjectIdAtom, parameters.initialProjectId);
    this.hub = new HubLink({ persona, store, core });
    const backend = createBackendClient(store, localizeApiPayload);
    this.terminals = createTerminalWidgets(core);
    // Hub, backend and terminals have to exist by now, because the context takes the objects
    // themselves. Everything below receives this same context.
    this.window = { persona, store, core, backend, widgets: this.terminals, hub: this.hub };

    this.projects = new Projects(this.window);
    this.sessions = new Sessions(this.window, this.projects);
    this.saver = new WorkspaceSaver(this.window);
    // Companions and polls need each other, and polls do not exist yet at this point. The arrow
    // function reads `this.polls` only when it is called; naming the method directly would read it
    // from undefined. For the same reason the callback must not be called while `Companions` is
    // being constructed.
    this.companions = new Companions(this.window, this.projects, this.saver, () =>
      this.polls.pollHardwareAndProjects(),
    );
    // The other half of the circle: each poll can hand its projects to the companions, which are
    // in place by now.
    this.polls = new Polls(this.window, this.projects, (all) =>
      this.companions.reconcileSessionsWithProjects(all),
    );
    this.projectChanges = new ProjectChanges(this.window, this.projects, this.companions);
    this.statusEvents = new StatusEvents(this.window, this.sessions);
    this.worktrees = new WorktreeWatch(this.window);
    this.requestedViews = new RequestedViews(this.window, this.projects, this.sessions);

    this.keymap = new Keymap(this.window, this.hub, windowCommands(this.window, this.hub, this.sessions));
    this.quickActions = new QuickActions(this.window, this.hub, this.sessions);
    this.quickActionsEditing = new QuickActionsEditing(this.window);
    // Comes last because it takes services from all the steps above, the keymap among them.
    this.hubNotices = new HubNotices(
      this.window,
      this.hub,
      this.projectChanges,
      this.sessions,
      this.saver,
      this.keymap,
    );
  }

  /** Brings the window to life. It lives as long as its page, so nothing ends it but that. */
  start(): void {
    const { window, store } = this;
    notePresses();
    followGuide(window, this.hub);
    // The core's events are followed before the polls start and before the workspace is read, so
    // what those two set off finds its listeners in place.
    this.followCore();
    this.polls.start();
    this.saver.watch();
    this.requestedViews.watch();
    this.worktrees.start();
    followSessions(window, this.sessions);
    followOnboarding(window);
    closeLayersWithTheirPlace(store);
    this.keymap.start();
    globalThis.addEventListener('message', this.hubNotices.receive);
    // Settings are read again whenever the window regains the focus.
    globalThis.addEventListener('focus', () => void refreshSettings(window));
    // All texts of the program: they can wait for the first drawing.
    const tellLanguage = () => window.core.setAppMenuLanguage(languages.active).catch(() => {});
    // The active language is looked up when the task runs, so a change made before then is already
    // included. If the core refuses, the failure is dropped and nothing else depends on it.
    void scheduler.postTask(tellLanguage, { priority: 'background' });
    // On failure the atom simply keeps the value it had.
    void window.core.getAppAboutInfo().then(
      (info) => store.set(aboutInfoAtom, info),
      () => {},
    );
    // Not awaited: `start` returns while the workspace may still be loading.
    void this.restore();
  }

  /** Reads the saved workspace; also the second try after a failure. */
  readonly restore = async (): Promise<void> => {
    // The initial project is forgotten only once the loaded flag is set. After a failed attempt it
    // is still there for the next one, which passes the same project id again.
    await initWorkspace(this.window, this.projects, this.parameters.initialProjectId);
    if (this.store.get(isWorkspaceLoadedAtom)) forgetInitialProject();
  };

  private followCore(): void {
    // A new listener belongs above the final registration, or it may miss what that call releases.
    const { window, store, sessions, projects, polls } = this;
    const { core } = window;
    // Handlers passed bare, like this one and those of `requestedViews`, must work without their
    // object. `companions.receive` is called through an arrow function, which keeps its object.
    core.onPtyStatus(this.statusEvents.pushStatusNotification);
    core.onPtyExit(({ sessionId }) => sessions.update(sessionId, { lastStatus: 'exited' }));
    core.onSettingsUpdated(({ snapshot, providerStatus }) =>
      handleSettingsSnapshotUpdated(window, snapshot, providerStatus),
    );
    core.onProviderUpdated(({ status }) => store.set(providerStatusAtom, status));
    core.onFileProblems((all) => store.set(fileProblemsAtom, all));
    // Listening began one line earlier, so news that comes before this answer is heard as well.
    // The store holds whichever arrived last, and a failed request leaves it alone.
    void core.getFileProblems().then(
      (all) => store.set(fileProblemsAtom, all),
      () => {},
    );
    core.onQuickActionsUpdated((snapshot) => store.set(quickActionsAtom, snapshot));
    core.onProjectsChanged(() => {
      projects.nextTurn();
      polls.pollHardwareAndProjects();
    });
    followAutopilot(window);
    followGoals(window, sessions);
    core.onActivateProject(this.requestedViews.showProject);
    core.onFocusSession(this.requestedViews.showSession);
    core.onCompanionSessionsMigrated((notice) => this.companions.receive(notice));
    // The last one: it tells the core to deliver everything that has waited for this page.
    core.onAppMenuAction(menuActions(window, this.hub));
  }
}
