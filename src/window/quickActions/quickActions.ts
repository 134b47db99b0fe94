/*
 * Carries out a quick action that was pressed. Actions for a dialog, a deployment or another view
 * are done at once and return. The others take the terminal of the active project, check that it
 * may be typed into, choose the template for a shell or an agent, and fill in the values. When the
 * text speaks of the project's folder or its build, that folder must first be found from where the
 * terminal works, or a notice is shown and nothing is typed.
 */
import { t } from '../../shared/language';
import { DEFAULT_QUICK_ACTIONS_CONFIG } from '../../shared/settings/quickActions';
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
import { interpolateQuickActionTemplate, usesVariable } from './template';

/** Runs the user's own buttons: most type a command or a prompt into the terminal that the user works in. */
export class QuickActions {
  constructor(
    private readonly window: WindowContext,
    private readonly hub: HubLink,
    private readonly sessions: Sessions,
  ) {}

  readonly handleExecuteQuickAction = async (action: QuickAction): Promise<void> => {
    const { store, persona } = this.window;
    // Comes before the check of the stack, since a new feature needs no build command, nor even a
    // project.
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
    // Taken at the press, before the terminals are shown. The function it answers is called later,
    // and only for a debug fix.
    const interfaceFacts = noteInterfaceFacts(this.window);
    this.sessions.showTerminals();
    const session = store.get(projectTerminalAtom);
    if (!session) return;
    this.window.widgets.focus(session.id);
    // Made before the first `await`, so a project chosen while the action waits does not change
    // what is built.
    const facts = new BuildFacts(this.window, session);
    // Goes by the command's text, not the id: a shipped action whose command was edited counts as
    // the user's own.
    const isUsersOwn = !SHIPPED_COMMANDS.has(commandOf(action));
    const terminal = await typingTarget(this.window, session.id, facts.projectFolder, { isUsersOwn });
    if (!terminal) return;
    // Must precede `templateOf`, which picks by `facts.shell`, that is by what the terminal runs.
    facts.typeFor(terminal);
    const template = templateOf(action, facts);
    // A text without folder or build command, such as `journalctl -f`, skips this and works
    // wherever the terminal is.
    if (namesFolder(action, template) && !(await facts.followTerminal())) {
      showNotice(store, t('worktree.action.directoryUnavailable'));
      return;
    }
    const text = isDebugFix(action)
      ? await debugFixText(this.window, template, facts, await interfaceFacts())
      : textFor(action, template, facts);
    // A blank text is dropped, so no bare Enter is sent.
    if (text.trim()) await terminal.type(text);
  };

  private openNewFeature(): void {
    const project = this.window.store.get(activeProjectAtom);
    // A project without a path has no folder to branch from, so the hub is opened to add one.
    if (project?.path) this.window.store.set(newFeatureProjectAtom, project);
    else this.hub.handleOpenProjectHub('add-project');
  }
}

/** What a shell gets. */
const commandOf = ({ shellCommand, agentPrompt }: QuickAction) => shellCommand || agentPrompt || '';
const SHIPPED_COMMANDS = new Set(DEFAULT_QUICK_ACTIONS_CONFIG.actions.map(commandOf));

const isDebugFix = ({ actionType }: QuickAction) => actionType === 'workbench_debug_fix';
const isBuild = ({ id, actionType }: QuickAction) => id === 'check-build' && actionType === 'terminal_exec';

/** Without a template of its own for what runs in the terminal, "Debug / Fix" has a text that depends on the failure. */
function templateOf(action: QuickAction, { shell }: BuildFacts): string {
  const { shellCommand, agentPrompt } = action;
  // The text meant for what runs comes first, the other is the substitute. A debug fix takes no
  // substitute: with only an `agentPrompt`, a shell gets an empty template and thus the built-in
  // text.
  const [own, other] = shell ? [shellCommand, agentPrompt] : [agentPrompt, shellCommand];
  return own || (!isDebugFix(action) && other) || '';
}

function namesFolder(action: QuickAction, template: string): boolean {
  // These two speak of the folder without any variable: a build by the note put before it, a debug
  // fix by its built-in text.
  if (isBuild(action) || (isDebugFix(action) && !template)) return true;
  return usesVariable(template, 'build_cmd') || usesVariable(template, 'project_path');
}

function textFor(action: QuickAction, template: string, facts: BuildFacts): string {
  const text = interpolateQuickActionTemplate(template, facts.values(), facts.shell);
  // An agent is told the folder in words. An empty template stays empty, or the note alone would
  // be typed.
  if (!isBuild(action) || facts.shell || !template.trim()) return text;
  return `${facts.folderNote} ${text}`;
}

function needsKnownStack({ actionType, shellCommand = '', agentPrompt = '' }: QuickAction): boolean {
  if (actionType === 'workbench_debug_fix' || actionType === 'workbench_deploy') return true;
  // Both texts are searched, because it is not yet known here whether a shell or an agent will get
  // one.
  return usesVariable(shellCommand + agentPrompt, 'build_cmd');
}
