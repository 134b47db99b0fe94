import { t } from '../../shared/language';
import type { QuickAction } from '../../shared/settings/records';
import { handleTriggerLiveDeploy } from '../docks/deployRequest';
import { noteInterfaceFacts } from '../docks/handoff/interfaceFacts';
import type { HubLink } from '../hub/hubLink';
import type { WindowContext } from '../state/context';
import { showNotice } from '../state/notice';
import { activeProjectAtom } from '../state/projects/projects';
import { projectTerminalAtom } from '../state/sessions/sessionLists';
import type { Sessions } from '../state/sessions/sessions';
import { typingTarget } from '../state/sessions/typing';
import { isCleanGitModalOpenAtom, newFeatureProjectAtom } from '../worktrees/dialogs';
import { BuildFacts } from './buildFacts';
import { debugFixText } from './debugFix';
import { interpolateQuickActionTemplate, onOneLine, usesVariable } from './template';

/** Runs the user's own buttons: most type a command or a prompt into the terminal that the user works in. */
export class QuickActions {
  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    private readonly sessions: Sessions,
  ) {}

  readonly handleExecuteQuickAction = async (action: QuickAction): Promise<void> => {
    const { store, persona } = this.window;
    if (action.actionType === 'workbench_new_feature') return this.openNewFeature();
    if (store.get(activeProjectAtom)?.lang === 'unknown' && needsKnownStack(action)) {
      showNotice(store, t('project.unknownStack'));
      return;
    }
    if (action.actionType === 'workbench_deploy') return handleTriggerLiveDeploy(store);
    if (action.actionType === 'workbench_doctor') {
      if (persona === 'kest-arm') this.hub.handleSwitchStudioSubView('board-doctor');
      return;
    }
    if (action.actionType === 'workbench_clean_git') return store.set(isCleanGitModalOpenAtom, true);
    const interfaceFacts = noteInterfaceFacts(this.window);
    this.sessions.revealTerminals();
    const session = store.get(projectTerminalAtom);
    if (!session) return;
    this.window.widgets.focus(session.id);
    const facts = new BuildFacts(this.window, session);
    const terminal = await typingTarget(this.window, session.id, facts.projectFolder);
    if (!terminal) return;
    facts.typeFor(terminal);
    const text = await (action.actionType === 'workbench_debug_fix'
      ? debugFixText(this.window, action, facts, await interfaceFacts())
      : this.textFor(action, facts));
    if (text?.trim()) await terminal.type(text);
  };

  private openNewFeature(): void {
    const project = this.window.store.get(activeProjectAtom);
    if (project?.path) this.window.store.set(newFeatureProjectAtom, project);
    else this.hub.handleOpenProjectHub('add-project');
  }

  private async textFor(action: QuickAction, facts: BuildFacts): Promise<string | undefined> {
    const { shellCommand, agentPrompt } = action;
    const template = (facts.shell ? shellCommand || agentPrompt : agentPrompt || shellCommand) ?? '';
    const isBuild = action.id === 'check-build' && action.actionType === 'terminal_exec';
    if (isBuild || usesVariable(template, 'build_cmd') || usesVariable(template, 'project_path')) {
      if (!(await facts.followTerminal())) {
        showNotice(this.window.store, t('worktree.action.directoryUnavailable'));
        return undefined;
      }
    }
    const text = interpolateQuickActionTemplate(template, facts.values(), facts.shell);
    if (!isBuild || facts.shell || !template.trim()) return text;
    const path = JSON.stringify(facts.folder);
    return `${onOneLine(t('worktree.action.agentBuildDirectory', { path }))} ${text}`;
  }
}

function needsKnownStack({ actionType, shellCommand = '', agentPrompt = '' }: QuickAction): boolean {
  if (actionType === 'workbench_debug_fix' || actionType === 'workbench_deploy') return true;
  return usesVariable(shellCommand + agentPrompt, 'build_cmd');
}
