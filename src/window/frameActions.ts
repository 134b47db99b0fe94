/*
 * Builds the object of handlers that the frame's components get through useFrameActions, so that
 * they need not know the workbench's parts. Most handlers just pass a press on to the store, the
 * hub, the sessions or a function that takes the window. Those that depend on the current view or
 * project read the store at the moment of the press, so the object need not be rebuilt when state
 * changes. Choosing a project takes several ordered steps, which selectProject holds.
 */
import { isHostExecutionTarget } from '../shared/projects/projectTarget';
import { openAutopilot } from './autopilot/state/dialog';
import type { FrameActions } from './frame/actions';
import { isAboutOpenAtom } from './frame/cells';
import { dockStateAtom } from './frame/docks/dockCells';
import { handleToggleCodingPanel } from './frame/docks/dockLayout';
import { handleOpenPanelOverview, openGuideTours, toggleGuidePanel } from './guide/layers';
import { hubSettingsAtom } from './hub/hubLink';
import { openSetup } from './onboarding/startup';
import { openAgentResult } from './results/resultAction';
import { openVavSettings } from './settings/opening';
import { workbenchViewAtom } from './state/cells';
import { localSettingsProjectAtom } from './state/projects/projectChanges';
import { activeProjectAtom, activeTargetIdsAtom, projectsAtom } from './state/projects/projects';
import { handleSendCommandToActiveTerminal } from './state/sessions/typing';
import { persistWorkbenchArraySetting } from './state/settings';
import type { Workbench } from './workbench';

/** What each press in the frame does. */
export function frameActions(workbench: Workbench): FrameActions {
  const { window, store, hub, sessions, quickActions } = workbench;
  const { core } = window;
  return {
    onOpenProjectHub: (addProject) => {
      // Being in the hub view is not enough: while hubSettingsAtom holds something, a press on the
      // tab still has to lead back to the hub.
      const isThere = store.get(workbenchViewAtom) === 'projects-hub' && !store.get(hubSettingsAtom);
      // A request to add a project goes through even when the hub is already showing; the plain
      // one is dropped then.
      if (addProject) hub.handleOpenProjectHub('add-project');
      else if (!isThere) hub.handleOpenProjectHub();
    },
    onOpenWorkspace: () => store.set(workbenchViewAtom, 'coding-area'),
    onOpenDashboard: () => store.set(workbenchViewAtom, 'agent-dashboard'),
    onOpenBoardDoctor: () => hub.handleSwitchStudioSubView('board-doctor'),
    onOpenSettings: (category) => openVavSettings(window, category),
    onOpenAbout: () => store.set(isAboutOpenAtom, true),
    onOpenSetup: () => openSetup(window),
    onToggleGuidePanel: () => toggleGuidePanel(store),
    onOpenGuideTours: () => openGuideTours(store),
    handleOpenPanelOverview: (panelId) => handleOpenPanelOverview(window, panelId),
    // A failed opening is swallowed here, so it neither reaches the caller nor becomes an
    // unhandled rejection.
    onOpenPersonaWindow: (other) => void core.openPersonaWindow(other).catch(() => {}),

    onSelectProjectContext: (projectId, targetId) => selectProject(workbench, projectId, targetId),
    selectProjectGroup: (projectId) => sessions.openGroup(projectId),
    handleChangeActiveProjectLang: (lang) => workbench.projectChanges.handleChangeActiveProjectLang(lang),
    // The test for exists is strict: a project where it is undefined counts as there and goes to
    // the hub, unless it is builtin.
    openProjectSettings: (project) => {
      // The hub page edits files of the project, so it needs a folder of the user's own.
      if (project.builtin || project.exists === false) store.set(localSettingsProjectAtom, project);
      else hub.openSettings(project.id);
    },

    openNewSession: (agentType, projectId) => sessions.openAgentSessionLauncher(agentType, projectId),
    handleSelectSession: (sessionId) => sessions.handleSelectSession(sessionId),
    openSession: (sessionId) => {
      // Selects the session before its widget is asked to take the focus. handleSelectSession
      // above does the first step alone and leaves the focus where it is.
      sessions.handleSelectSession(sessionId);
      window.widgets.focus(sessionId);
    },
    handleToggleSplitVisibility: (sessionId) => sessions.handleToggleSplitVisibility(sessionId),
    handleRenameSession: (sessionId, title) => sessions.handleRenameSession(sessionId, title),
    handleCloseSession: (sessionId) => void sessions.handleCloseSession(sessionId),
    openAgentResult: (sessionId, mode) => openAgentResult(window, sessionId, mode),
    // The result must be returned: useAnswer awaits it and lets its buttons work again at once
    // when it is falsy.
    answerPermission: (sessionId, decision) => workbench.statusEvents.answerPermission(sessionId, decision),
    handleChangeLayoutMode: (mode) => sessions.handleChangeLayoutMode(mode),
    handleSendCommandToActiveTerminal: (command) =>
      handleSendCommandToActiveTerminal(window, sessions, command),
    restoreWorkspace: () => void workbench.restore(),

    handleToggleCodingPanel: (panel) =>
      store.set(dockStateAtom, (state, allowed) => handleToggleCodingPanel(state, allowed, panel)),
    handleExecuteQuickAction: (action) => void quickActions.handleExecuteQuickAction(action),
    editQuickActions: () => void workbench.quickActionsEditing.edit(),
    persistWorkbenchArraySetting: (key, change) => void persistWorkbenchArraySetting(window, key, change),
    openAutopilot: (goalRunId, tab) => openAutopilot(store, goalRunId, tab),
  };
}

/** A choice in the top bar's list of projects and targets. The view stays where it can show the project too. */
function selectProject(workbench: Workbench, projectId: string, targetId: string | undefined): void {
  const { store, hub, sessions } = workbench;
  const project = store.get(projectsAtom).find(({ id }) => id === projectId);
  // An id that is no longer in the list changes nothing, not even the chosen target.
  if (!project) return;
  // Written before the check for the active project, so picking another target of that same
  // project still takes effect. The spread keeps the choices of other projects, and without a
  // targetId the earlier choice for this one stays.
  if (targetId) store.set(activeTargetIdsAtom, (chosen) => ({ ...chosen, [projectId]: targetId }));
  // Nothing is left to switch, and the view remains as it was.
  if (store.get(activeProjectAtom)?.id === projectId) return;
  const view = store.get(workbenchViewAtom);
  // The doctor view is kept just for projects that are not host execution targets. From
  // 'board-doctor', a host project opens its coding workspace, while another one is activated and
  // the doctor is shown for it.
  if (view === 'coding-area' || (view === 'board-doctor' && isHostExecutionTarget(project))) {
    sessions.handleOpenProjectCodingWorkspace(project);
  } else {
    sessions.activateProject(projectId);
    // These two views are told which project to show through the hub. In others, such as the
    // dashboard or the settings, activating the project is all that happens.
    if (view === 'projects-hub' || view === 'board-doctor') hub.handleSwitchStudioSubView(view, projectId);
  }
}
