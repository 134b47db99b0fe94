/*
 * Carries out in the window what the hub page asks for. Messages enter through receive, HubLink
 * drops those that are not from the page, and answer picks the action by type, leaving changes to
 * the set of projects to followChange. The work itself is done by the classes handed in:
 * ProjectChanges takes over lists and hands projects to the other persona, Sessions opens
 * workspaces, and HubLink talks back to the page. View, dialog, question and preset are set
 * directly in the shared store.
 */
import { SUPPORTED_CODING_AGENTS } from '../../shared/agents/profiles';
import { resolvePanelIdFromString } from '../../shared/guide/uiCatalog';
import type { HubNotice } from '../../shared/hubMessages';
import { say, t } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import type { Keymap } from '../commands/keymap';
import { handleOpenPanelOverview } from '../guide/layers';
import { handleDismissContextualHint } from '../guide/progress';
import { workbenchViewAtom } from '../state/cells';
import type { WindowContext } from '../state/context';
import { backendUrlAtom } from '../state/projects/backendClient';
import type { ProjectChanges } from '../state/projects/projectChanges';
import { activeProjectIdAtom, allProjectsAtom, projectsAtom } from '../state/projects/projects';
import { questionAtom } from '../state/question';
import { newSessionPresetAtom } from '../state/sessions/newSession';
import { doesProjectMatchPersona } from '../state/sessions/sessionProject';
import type { Sessions } from '../state/sessions/sessions';
import type { WorkspaceSaver } from '../state/workspace/workspaceSaver';
import { HUB_MODAL_CLOSED, type HubLink, hubModalStateAtom, hubSettingsAtom } from './hubLink';

const SAVE_AFTER_DELETION_MS = 50;

/** Does in the window what people ask for in the hub page. */
export class HubNotices {
  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    private readonly changes: ProjectChanges,
    private readonly sessions: Sessions,
    private readonly saver: WorkspaceSaver,
    private readonly keymap: Keymap,
  ) {}

  /**
   * An arrow field, so that it keeps its `this` when it is handed over as a listener.
   */
  readonly receive = (event: MessageEvent<unknown>): void => {
    const notice = this.hub.read(event);
    if (notice) this.answer(notice);
  };

  answer(notice: HubNotice): void {
    switch (notice.type) {
      case 'torvane:hub-ready':
        this.hub.pageReady(notice.href);
        break;
      case 'torvane:request-language-pack':
        this.hub.sendLanguage();
        break;
      case 'torvane:project-dialog-state':
        this.followDialog(notice.open, notice.mode);
        break;
      case 'torvane:open-panel-guide': {
        // A panel name that resolves to nothing is ignored.
        const panelId = resolvePanelIdFromString(notice.panel);
        if (panelId) handleOpenPanelOverview(this.window, panelId);
        break;
      }
      case 'keymap-request':
        this.keymap.configureHub();
        break;
      case 'keymap-command':
        this.keymap.runFromHub(notice.commandId);
        break;
      case 'keymap-status':
        this.keymap.showHubStatus(notice.message);
        break;
      case 'torvane:select-project':
        this.selectProject(notice.project);
        break;
      case 'torvane:open-board-doctor':
        this.openBoardDoctor(notice.project);
        break;
      case 'torvane:open-coding-workspace':
        this.sessions.handleOpenProjectCodingWorkspace(notice.project);
        break;
      case 'torvane:navigate-stage':
        this.navigate(notice.stage);
        break;
      case 'torvane:open-agent-terminal':
        this.offerAgent(notice.project, notice.agentType);
        break;
      case 'torvane:identify-stack':
        this.identifyStack(notice.projectId);
        break;
      case 'torvane:pick-folder':
        void this.pickFolder(notice.requestId);
        break;
      // What followChange does not know either ends there without effect.
      default:
        this.followChange(notice);
    }
  }

  private followDialog(open: boolean, reported: string): void {
    // Any other reported mode counts as 'new'. The value matters only while the dialog is open, as
    // a closed one always gets HUB_MODAL_CLOSED.
    const mode = reported === 'import' || reported === 'edit' ? reported : 'new';
    this.window.store.set(hubModalStateAtom, open ? { open: true, mode } : HUB_MODAL_CLOSED);
    // Adding or importing answers the hint about an empty hub; editing an existing project does
    // not.
    if (open && mode !== 'edit') handleDismissContextualHint(this.window, 'hub-empty');
  }

  private followChange(notice: HubNotice): void {
    switch (notice.type) {
      case 'torvane:project-created':
        this.showCreated(notice.project, notice.projects);
        break;
      case 'torvane:project-updated':
        // The list is optional; without it only the one project is handed over.
        if (notice.projects) this.changes.adopt(notice.projects);
        this.changes.handOver(notice.project);
        break;
      case 'torvane:project-deleted': {
        const { deletedProjectId } = notice;
        // The second argument names the project whose terminals end. If the page sent no list, the
        // window's own is used: a, b and c without a leave b and c.
        this.changes.adopt(notice.projects ?? this.allWithout(deletedProjectId), deletedProjectId);
        this.saver.saveSoon(SAVE_AFTER_DELETION_MS);
        break;
      }
      case 'torvane:end-terminals':
        // The current list goes in unchanged, so no project is lost; only the id has an effect,
        // and it ends the terminals of that project.
        this.changes.adopt(this.window.store.get(allProjectsAtom), notice.projectId);
        break;
      case 'torvane:project-settings-closed':
        if (notice.projects) this.changes.adopt(notice.projects);
        // HubFrame builds its address from this value, so one left behind would bring the settings
        // page back when the view atom returns to 'projects-hub'.
        this.window.store.set(hubSettingsAtom, null);
        this.window.store.set(workbenchViewAtom, 'coding-area');
    }
  }

  private showCreated(project: EnrichedProject | undefined, projects: EnrichedProject[] | undefined): void {
    if (!project) return;
    // The dialog counts as closed from here on, without waiting for the page to report it.
    this.window.store.set(hubModalStateAtom, HUB_MODAL_CLOSED);
    handleDismissContextualHint(this.window, 'hub-new-project');
    handleDismissContextualHint(this.window, 'hub-import-project');
    // Filtering by id first keeps the list free of duplicates: with a and b known, a created b
    // gives a and the new b. The list is taken over before the workspace of the project opens.
    this.changes.adopt(projects ?? [...this.allWithout(project.id), project]);
    this.sessions.handleOpenProjectCodingWorkspace(project);
  }

  /**
   * Starts from the projects of both personas, as a list built from projectsAtom would lose those
   * of the other one when it is adopted.
   */
  private allWithout(projectId: string): EnrichedProject[] {
    return this.window.store.get(allProjectsAtom).filter((project) => project.id !== projectId);
  }

  /**
   * For a project of the other persona the hand-over is all that happens; the active project of
   * this window stays.
   */
  private selectProject(project: EnrichedProject): void {
    this.changes.handOver(project);
    if (this.isOwn(project)) this.sessions.activateProject(project.id);
  }

  private openBoardDoctor(project: EnrichedProject): void {
    // Without an id the hub view still switches and the active project stays as it is.
    if (this.window.persona === 'kest-arm') this.hub.handleSwitchStudioSubView('board-doctor', project?.id);
    else this.changes.handOver(project);
  }

  /**
   * Any stage other than 'projects' and 'doctor' leads to the coding workspace, with no project
   * named.
   */
  private navigate(stage: string): void {
    if (stage === 'projects') this.hub.handleOpenProjectHub();
    else if (stage === 'doctor') this.hub.handleSwitchStudioSubView('board-doctor');
    else this.sessions.handleOpenProjectCodingWorkspace();
  }

  private offerAgent(project: EnrichedProject, agentType: string): void {
    this.changes.handOver(project);
    // The hand-over comes before this return, so a project of the other persona is still passed on
    // while no preset is left here.
    if (!this.isOwn(project)) return;
    const { store } = this.window;
    // The page can know a project before this window does. It has to be listed before it becomes
    // active, or the active id would point at nothing in the list.
    if (!store.get(projectsAtom).some(({ id }) => id === project.id)) {
      this.changes.adopt([...this.allWithout(project.id), project]);
    }
    store.set(activeProjectIdAtom, project.id);
    // The page sends a plain string. Searching the known agents gives a supported one or 'pi', so
    // 'unheard of' becomes 'pi'.
    const agent = SUPPORTED_CODING_AGENTS.find((known) => known === agentType) ?? 'pi';
    // Starts no session by itself; it only records which agent and project a new one is to have.
    store.set(newSessionPresetAtom, { agentType: agent, projectId: project.id });
  }

  /**
   * A missing project or an empty id is never the window's own, and the persona is not looked at
   * then.
   */
  private isOwn(project: EnrichedProject | undefined): boolean {
    return !!project?.id && doesProjectMatchPersona(project, this.window.persona);
  }

  /**
   * Looks only among the projects of this persona; an unknown id ends without a question.
   */
  private identifyStack(projectId: string): void {
    const { store } = this.window;
    const project = store.get(projectsAtom).find(({ id }) => id === projectId);
    if (!project) return;
    const title = t('project.identifyTitle', { name: project.name });
    // Runs only when the user agrees. Name and path are those found when the question was put,
    // while the backend address is read at the moment of agreeing.
    const start = () =>
      this.sessions.handleCreateSession({
        title,
        agentType: 'pi',
        cwd: project.path,
        projectId,
        autoStartAgent: true,
        initialPrompt: identifyStackPrompt(projectId, store.get(backendUrlAtom)),
      });
    const text = t('project.identifyConfirm', { name: project.name });
    // The store holds a single question, so this one takes the place of whatever was there.
    store.set(questionAtom, { title, text, agree: say('Start Agent'), onAgree: start });
  }

  /**
   * The requestId goes back unchanged with the path, so the page can tell which request is
   * answered; it is empty if the page gave none.
   */
  private async pickFolder(requestId = ''): Promise<void> {
    // A failed call becomes null, and without a path nothing is posted to the page.
    const path = await this.window.core.selectDirectory(t('native.directory')).catch(() => null);
    if (path) this.hub.postToStudioHub({ type: 'torvane:folder-picked', requestId, path });
  }
}

/** What the agent is asked that finds out how a project is built. English, as agents read it best. */
function identifyStackPrompt(projectId: string, backendUrl: string): string {
  // The sentences are joined by spaces into one line. JSON.stringify puts the id in quotes and
  // escapes quotes and line breaks inside it, so a becomes "a" and the id stays one value in the
  // text.
  return [
    'Help identify and configure this existing Kest project.',
    `Project ID: ${JSON.stringify(projectId)}.`,
    'Inspect files in the current directory without executing project scripts.',
    'Explain the detected languages, frameworks, components, and supporting file paths.',
    'Preserve the selected execution target unless the user chooses another.',
    'Review proposed settings with the user; ask about ambiguous commands or targets.',
    `After the user agrees, read GET ${backendUrl}/api/projects for the current project and catalog, then`,
    `POST ${backendUrl}/api/projects with mode=configure, id, name, project_type, target_profile, lang,`,
    'stack_config (surface and optional frontend), modules, abi, exec_mode, build_cmd, host_artifact,',
    'target_bin_path, skip_docs and skip_skill.',
    'Preserve existing fields and injection preferences.',
    'Use supported catalog values; use custom with an accurate request description if no supported stack fits,',
    'or leave unknown if evidence is insufficient.',
    'Never invent a runnable command or artifact.',
    'Read back the saved settings and report remaining uncertainty.',
    'Do not install dependencies, build, run, deploy, edit source code or create starter files.',
    'Use the settings API only for approved configuration changes.',
  ].join(' ');
}
