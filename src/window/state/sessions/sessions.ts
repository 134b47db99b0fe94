/*
 * Carries out what a person does with a window's terminals: open, select, split, close, restart,
 * rename, and follow their folders. Most actions resolve the session's project, make that project
 * active, adjust the layout, and then compute the panes with a pure function from `panes`. The
 * order matters, since the pane limit is read from the layout at that moment. State lives in the
 * window's store; the class itself remembers only displaced starts and reported folders. Calls to
 * the core are awaited, so state is read or updated afresh after them.
 */
import { atom } from 'jotai';
import { normalizeFsPath } from '../../../shared/git/worktreePaths';
import { t } from '../../../shared/language';
import type { EnrichedProject } from '../../../shared/projects/records';
import type { AgentType, Displacement, PtyCreateResult } from '../../../shared/terminals/records';
import type { LayoutMode, WorkspaceSession } from '../../../shared/workspace';
import { acknowledgeAlertsOf } from '../alerts/alerts';
import {
  activeSessionIdAtom,
  dockCellsOf,
  enabledPanelsAtom,
  layoutModeAtom,
  sessionsAtom,
  visiblePaneIdsAtom,
  workbenchViewAtom,
} from '../cells';
import type { WindowContext } from '../context';
import { showNotice } from '../notice';
import {
  activeProjectAtom,
  activeProjectIdAtom,
  allProjectsAtom,
  type Projects,
  projectsAtom,
  restoredWithoutProjectsAtom,
} from '../projects/projects';
import { newSessionPresetAtom } from './newSession';
import {
  maxPanesForMode,
  panesForLayout,
  panesToggled,
  panesWithNew,
  panesWithSelected,
  widenedLayout,
} from './panes';
import { activeProjectSessionsAtom, effectiveVisibleIdsAtom, sessionsOfProject } from './sessionLists';
import { doesProjectMatchPersona, projectOfFolder, resolveSessionProjectId } from './sessionProject';
import { typingTarget } from './typing';

/**
 * What a caller knows about a session to be made. A given `projectId` alone decides the project,
 * even when it is not listed; `cwd` is used to find one only without it.
 */
export interface SessionRequest {
  title: string;
  agentType: AgentType;
  cwd?: string;
  projectId?: string;
  customArgs?: string;
  initialPrompt?: string;
  autoStartAgent?: boolean;
}

/** Sessions closed since the last save; the next save tells the core that they are gone for good. */
export const closedSessionIdsAtom = atom<ReadonlySet<string>>(new Set<string>());

/** Project groups of the sidebar that are folded in. */
export const collapsedProjectsAtom = atom<Record<string, boolean>>({});

/** What a person does with the terminals of a window. */
export class Sessions {
  /** Where terminals have begun whose folder was missing. */
  private readonly displaced = new Map<string, Displacement | undefined>();
  /** Where each terminal's shell has said last that it is. */
  private readonly reportedFolders = new Map<string, string>();

  constructor(
    private readonly window: WindowContext,
    private readonly projects: Projects,
  ) {}

  /** Offers a new terminal. An agent that has no project to work on leads to the project hub instead. */
  openAgentSessionLauncher(agentType?: AgentType, projectId?: string): void {
    const { store, hub } = this.window;
    if (agentType && !store.get(activeProjectAtom)) hub.handleOpenProjectHub('add-project');
    else store.set(newSessionPresetAtom, { agentType, projectId });
  }

  /** Makes a session; its terminal starts when its pane is first laid out. Answers its id. */
  handleCreateSession(request: SessionRequest): string | undefined {
    const { store, hub } = this.window;
    const projects = store.get(projectsAtom);
    const project = request.projectId
      ? projects.find((candidate) => candidate.id === request.projectId)
      : projectOfFolder(request.cwd, projects);
    // Without a listed project no record is made, and the caller gets undefined.
    if (!project) {
      hub.handleOpenProjectHub('add-project');
      return undefined;
    }
    // Taken for the project of the new session, so that panes of another project drop out. If `a1`
    // and `a2` show and a session is made in `b`, the new one stands alone.
    const before = sessionsOfProject(store.get(sessionsAtom), projects, project.id).map((s) => s.id);
    // The request is spread first, so that the derived fields below win over what it brought.
    const session: WorkspaceSession = {
      ...request,
      id: generateId(),
      cwd: request.cwd || project.path,
      projectFolder: project.path,
      projectId: project.id,
      autopilotEnabled: false,
      createdAt: Date.now(),
      lastStatus: 'starting',
    };
    this.activateProject(project.id);
    store.set(sessionsAtom, (sessions) => [...sessions, session]);
    store.set(activeSessionIdAtom, session.id);
    this.showTerminals();
    this.setPanes((shown, limit) => panesWithNew(shown, before, session.id, limit));
    return session.id;
  }

  handleSelectSession(sessionId: string): void {
    const { store } = this.window;
    const session = this.find(sessionId);
    if (!session) return;
    const projects = store.get(projectsAtom);
    const projectId = resolveSessionProjectId(session, projects);
    // Must be worked out before `activateProject`, which changes the very value compared here. A
    // session without a known project does not switch.
    const switches = projectId !== undefined && projectId !== store.get(activeProjectAtom)?.id;
    if (switches) this.activateProject(projectId);
    const ids = this.idsOfProject(projectId);
    // Must come before `setPanes`, which reads its limit from the layout. With three sessions
    // `split-2` becomes `split-3`, and all three get a pane.
    if (switches) store.set(layoutModeAtom, (mode) => widenedLayout(mode, ids.length));
    this.showTerminals();
    store.set(activeSessionIdAtom, sessionId);
    acknowledgeAlertsOf(store, sessionId);
    // Within the same project the panes stay if the session already shows; after a switch they are
    // filled from the new project's list.
    this.setPanes((shown, limit) => panesWithSelected(shown, ids, sessionId, limit, switches));
  }

  handleToggleSplitVisibility(sessionId: string): void {
    const { store } = this.window;
    const projectId = this.projectIdOf(sessionId);
    if (projectId && projectId !== store.get(activeProjectAtom)?.id) this.activateProject(projectId);
    this.showTerminals();
    const ids = this.idsOfProject(projectId);
    // With a single pane, the active session decides what shows and the stored panes are ignored,
    // so toggling has to make the session active, too.
    if (store.get(layoutModeAtom) === 'tabs') store.set(activeSessionIdAtom, sessionId);
    this.setPanes((shown, limit) => panesToggled(shown, ids, sessionId, limit));
  }

  handleChangeLayoutMode(mode: LayoutMode): void {
    const { store } = this.window;
    this.showTerminals();
    // Set first, so that the limit below is that of the new mode. Going from three panes to two
    // with `a3` active turns `a1`, `a2`, `a3` into `a3`, `a1`.
    store.set(layoutModeAtom, mode);
    const ids = store.get(activeProjectSessionsAtom).map((session) => session.id);
    this.setPanes((shown, limit) => panesForLayout(shown, ids, store.get(activeSessionIdAtom), limit));
  }

  /** Also where a dock fills the stage. */
  showTerminals(): void {
    const { store, persona } = this.window;
    this.showStage();
    store.set(dockCellsOf(persona).maximizedDock, null);
  }

  /** The terminals, or the dock that covers them. */
  private showStage(): void {
    const { store } = this.window;
    store.set(workbenchViewAtom, 'coding-area');
    // Hands back the same object when the panel is already on, so nothing that watches it is told
    // of a change.
    store.set(enabledPanelsAtom, (panels) => (panels.terminals ? panels : { ...panels, terminals: true }));
  }

  /** Makes a project the active one and unfolds its group in the sidebar. */
  activateProject(projectId: string): void {
    this.window.store.set(activeProjectIdAtom, projectId);
    this.unfoldGroup(projectId);
  }

  /** Has the sidebar show the session's card. */
  revealCard(sessionId: string): void {
    const projectId = this.projectIdOf(sessionId);
    if (projectId) this.unfoldGroup(projectId);
  }

  private unfoldGroup(projectId: string): void {
    this.window.store.set(collapsedProjectsAtom, (collapsed) => ({ ...collapsed, [projectId]: false }));
  }

  /** Shows a project's terminals, in the window that it belongs to. A dock that covers them stays where it is in view. */
  handleOpenProjectCodingWorkspace(project?: EnrichedProject): void {
    const { store, persona, hub } = this.window;
    // The listed record is preferred to the one handed in, because its facts decide below which
    // window the project belongs to. One that is not listed yet is used as given.
    const target = project?.id
      ? (store.get(allProjectsAtom).find((candidate) => candidate.id === project.id) ?? project)
      : store.get(activeProjectAtom);
    if (!target?.id) {
      hub.handleOpenProjectHub('add-project');
      return;
    }
    // Checked before anything in this window changes, so a project of the other persona leaves the
    // view and the active project alone.
    if (!doesProjectMatchPersona(target, persona)) {
      this.projects.routeProjectToCompanionWindow(target);
      return;
    }
    this.activateProject(target.id);
    if (store.get(workbenchViewAtom) === 'coding-area') this.showStage();
    else this.showTerminals();
    const known = store.get(projectsAtom);
    // A session that names a project resolves only if that project is in the list. An unlisted
    // target is therefore added for this lookup; the stored list stays as it is.
    const projects = known.some((candidate) => candidate.id === target.id) ? known : [...known, target];
    this.showFirst(sessionsOfProject(store.get(sessionsAtom), projects, target.id).map((s) => s.id));
  }

  /** Shows a listed project's terminals, in a layout that has room for them. */
  openGroup(projectId: string): void {
    const { store } = this.window;
    const ids = this.idsOfProject(projectId);
    this.activateProject(projectId);
    store.set(workbenchViewAtom, 'coding-area');
    store.set(layoutModeAtom, (mode) => widenedLayout(mode, ids.length));
    this.showFirst(ids);
  }

  /**
   * Starts a project from its first session, replacing the panes altogether. Without sessions
   * there is no active one and no pane.
   */
  private showFirst(ids: string[]): void {
    this.window.store.set(activeSessionIdAtom, ids[0] ?? null);
    this.setPanes((_, limit) => ids.slice(0, limit));
  }

  async handleCloseSession(sessionId: string): Promise<void> {
    const { store, core, widgets } = this.window;
    // Read while the record still exists; afterwards `projectIdOf` would fall back to the active
    // project.
    const projectId = this.projectIdOf(sessionId);
    // Noted before the wait below, so that a save in the meantime already knows of it.
    store.set(closedSessionIdsAtom, (closed) => new Set([...closed, sessionId]));
    // A failure does not stop the closing: the widget and the record go in either case.
    await core.killPty(sessionId).catch(() => false);
    widgets.disposePersistentTermSession(sessionId);
    store.set(sessionsAtom, (sessions) => sessions.filter((session) => session.id !== sessionId));
    // Read after the removal and after the wait, so it also holds sessions that were added in
    // between.
    const remaining = this.idsOfProject(projectId);
    if (store.get(activeSessionIdAtom) === sessionId) {
      // The next in line is the first session of the same project, then the first of the window,
      // then none.
      store.set(activeSessionIdAtom, remaining[0] ?? store.get(sessionsAtom)[0]?.id ?? null);
    }
    this.setPanes((shown) => {
      const kept = shown.filter((id) => id !== sessionId && remaining.includes(id));
      // When no pane is left, the project's first remaining session takes the place: closing `a1`
      // as the only pane leaves `a2` of `a2` and `a3`.
      return kept.length > 0 ? kept : remaining.slice(0, 1);
    });
  }

  /** Starts the terminal afresh in its pane, agent included; `resume` continues the agent's last conversation. */
  async handleRestartSession(sessionId: string, resume: boolean): Promise<void> {
    const { core, widgets } = this.window;
    const session = this.find(sessionId);
    if (!session) return;
    this.update(sessionId, { lastStatus: 'starting' });
    widgets.resetModes(sessionId);
    const { id, title, agentType, cwd, projectId, customArgs, autopilotGoal } = session;
    const result = await core
      .createPty({
        ...{ id, title, agentType, cwd, projectId, customArgs, autopilotGoal },
        ...(widgets.size(sessionId) ?? { cols: 100, rows: 30 }),
        autopilotEnabled: session.autopilotEnabled === true,
        autoStartAgent: true,
        useResumeFlag: resume,
        forceRestart: true,
      })
      .catch((error: unknown) => ({ ok: false as const, error: String(error) }));
    // Runs for failed starts as well, so that an old displacement does not outlive them.
    this.noteStart(sessionId, result);
    if (result.ok) return;
    this.update(sessionId, { lastStatus: 'exited' });
    widgets.showFailure(sessionId, result.error);
  }

  handleRenameSession(sessionId: string, title: string): void {
    // A blank title leaves the old name in place.
    if (title.trim()) this.update(sessionId, { title: title.trim() });
  }

  /**
   * Remembers whether the latest start began in another folder than the stored one. Each start
   * overwrites the entry; otherwise reports of that folder would still be ignored after a normal
   * start.
   */
  noteStart(sessionId: string, answer: PtyCreateResult): void {
    this.displaced.set(sessionId, answer.ok ? answer.displaced : undefined);
  }

  /**
   * A terminal whose folder was missing keeps it until its user goes elsewhere: it may be back at the next start. Shells
   * on other computers tell of folders, too.
   */
  async changeFolder(sessionId: string, cwd: string): Promise<void> {
    // Recorded before any return or wait. If `/app/src` is still being checked and the shell
    // reports the stored `/app` again, this entry makes the pending check fail.
    this.reportedFolders.set(sessionId, cwd);
    const displaced = this.displaced.get(sessionId);
    const isSame = (place: string) => normalizeFsPath(place) === normalizeFsPath(cwd);
    // Such a report only repeats where the terminal was put. Once the stored folder is no longer
    // `from`, the user has moved, and the same place counts like any other.
    if (displaced?.to.some(isSame) && this.find(sessionId)?.cwd === displaced.from) return;
    if (this.find(sessionId)?.cwd === cwd) return;
    // Without an answer the terminal counts as local, and the folder is accepted.
    const program = await this.window.core.getTerminalProgram(sessionId).catch(() => null);
    // Several reports may be waiting at once; only the one that is still the newest may change the
    // record.
    const isLatest = this.reportedFolders.get(sessionId) === cwd;
    // The local shell may have gone there just before it started `ssh`.
    if (isLatest && (!program?.isElsewhere || program.folder === cwd)) this.update(sessionId, { cwd });
  }

  /** Types the agent's command into the live shell. */
  async handleLaunchAgentInSession(sessionId: string, agentType: AgentType): Promise<void> {
    const terminal = await typingTarget(this.window, sessionId);
    if (terminal && terminal.runs !== 'shell') showNotice(this.window.store, t('terminal.notTyped'));
    // Also ends here when there was no target at all. In that case `typingTarget` has the say
    // about a notice, so none is added above.
    if (terminal?.runs !== 'shell') return;
    const launched = await this.window.core.launchAgent(sessionId, agentType).catch(() => false);
    // The record names the agent only once the core has confirmed the launch.
    if (launched) this.update(sessionId, { agentType });
    else showNotice(this.window.store, t('terminal.notTyped'));
  }

  /** Changes one record; the others stay the same objects, so only its marks are drawn again. */
  update(sessionId: string, change: Partial<WorkspaceSession>): void {
    this.window.store.set(sessionsAtom, (sessions) => {
      const index = sessions.findIndex((session) => session.id === sessionId);
      const current = sessions[index];
      // An unknown id or a change without effect gives back the same list, so that no watcher is
      // woken.
      if (!current || !differs(current, change)) return sessions;
      return sessions.with(index, { ...current, ...change });
    });
  }

  /** Brings the stored panes and the active session back in line with the active project. */
  repair(): void {
    const { store } = this.window;
    // Without a project list nothing can be judged: every session would look foreign, and the
    // panes would be lost.
    if (store.get(projectsAtom).length === 0 || store.get(restoredWithoutProjectsAtom)) return;
    const ids = store.get(activeProjectSessionsAtom).map((session) => session.id);
    const stored = store.get(visiblePaneIdsAtom);
    if (ids.length === 0) {
      // Written only when there is something to clear, as each new empty list would count as a
      // change.
      if (stored.length > 0) store.set(visiblePaneIdsAtom, []);
      return;
    }
    const active = store.get(activeSessionIdAtom);
    // Comes before the panes, because what can show depends on the active session when there is
    // only one pane.
    if (active === null || !ids.includes(active)) store.set(activeSessionIdAtom, ids[0] ?? null);
    if (stored.length === 0 || stored.some((id) => !ids.includes(id))) {
      // With `a2` and a foreign `b1` stored, three panes and a project of `a1`, `a2`, `a3`, this
      // stores `a2`, `a1`, `a3`.
      store.set(visiblePaneIdsAtom, store.get(effectiveVisibleIdsAtom));
    }
  }

  find(sessionId: string): WorkspaceSession | undefined {
    return this.window.store.get(sessionsAtom).find((session) => session.id === sessionId);
  }

  /**
   * Passes the stored panes, which may still hold ids of another project, so each change has to
   * filter or replace them. A new layout must be set before this call.
   */
  private setPanes(change: (shown: string[], limit: number) => string[]): void {
    const limit = maxPanesForMode(this.window.store.get(layoutModeAtom));
    this.window.store.set(visiblePaneIdsAtom, (shown) => change(shown, limit));
  }

  private projectIdOf(sessionId: string): string | undefined {
    const session = this.find(sessionId);
    const { store } = this.window;
    // An id without a record is taken to concern the active project.
    if (!session) return store.get(activeProjectAtom)?.id;
    return resolveSessionProjectId(session, store.get(projectsAtom));
  }

  private idsOfProject(projectId: string | undefined): string[] {
    const { store } = this.window;
    const sessions = store.get(sessionsAtom);
    // Before the projects are known all sessions count as one group, whatever project is asked
    // for.
    const own = store.get(restoredWithoutProjectsAtom)
      ? sessions
      : sessionsOfProject(sessions, store.get(projectsAtom), projectId);
    return own.map((session) => session.id);
  }
}

/**
 * The time and five random digits, both in base 36, so ids made within one millisecond still
 * differ in all likelihood. A time of 1296 would give `sess_100_` and the digits.
 */
export function generateId(now = Date.now()): string {
  const random = Array.from({ length: 5 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
  return `sess_${now.toString(36)}_${random}`;
}

/**
 * Compares only the fields named in the change, and by identity: a new object with equal content
 * counts as a difference.
 */
function differs(session: WorkspaceSession, change: Partial<WorkspaceSession>): boolean {
  return (Object.keys(change) as (keyof WorkspaceSession)[]).some((key) => session[key] !== change[key]);
}
