import { t } from '../../shared/language';
import type { EnrichedProject, ProjectTargetSpec } from '../../shared/projects/records';
import { inCommandPrompt, quotePosix } from '../../shared/shellQuoting';
import type { WorkspaceSession } from '../../shared/workspace';
import { pathSeenFrom } from '../docks/handoff/promptText';
import { inferProjectTypeHelper } from '../frame/sidebar/quickActionList';
import type { WindowContext } from '../state/context';
import { boardConnectionAtom } from '../state/projects/polls';
import { activeProjectAtom, activeTargetAtom } from '../state/projects/projects';
import type { TypingTarget } from '../state/sessions/typing';
import { defaultCwdAtom } from '../state/workspace/boot';
import { resolveDefaultBuildCommand } from './buildCommand';
import { isRemoved, projectFolderAt, targetFolder } from './folders';
import { quoteAfter, type ShellKind } from './shellTemplate';
import { onOneLine, type TemplateValues } from './template';

/** What a quick action knows of the project that is active when it begins, and of the terminal that it types into. */
export class BuildFacts {
  /** The shell that reads what is typed; undefined where an agent does. */
  shell: ShellKind | undefined;
  readonly project: EnrichedProject | undefined;
  readonly target: ProjectTargetSpec | undefined;
  readonly projectFolder: string;
  /** The folder in which the target is built. */
  folder: string;
  private terminalFolder: string;

  constructor(
    private readonly window: WindowContext,
    private readonly session: WorkspaceSession,
  ) {
    this.terminalFolder = session.cwd;
    const { store } = window;
    this.project = store.get(activeProjectAtom);
    this.target = store.get(activeTargetAtom);
    this.projectFolder = this.project?.path || store.get(defaultCwdAtom) || '/';
    this.folder = targetFolder(this.projectFolder, this.target);
  }

  /** Takes note of what runs in the terminal, and where. */
  typeFor({ runs, shell, folder }: Pick<TypingTarget, 'runs' | 'shell' | 'folder'>): void {
    this.terminalFolder = folder ?? this.session.cwd;
    this.shell = runs === 'shell' ? (shell ?? 'posix') : undefined;
  }

  /** Moves to the worktree in which the terminal works; false when that is none of this project's. */
  async followTerminal(): Promise<boolean> {
    const { terminalFolder: folder, projectFolder } = this;
    // An agent without a folder has nothing to work on, and would turn to another checkout.
    if (!this.shell && isRemoved(folder)) return false;
    // Worktrees come and go by the minute: one that is not known yet would be taken for what lies around it.
    const overview = await this.window.core.getWorktreeOverview(projectFolder, true).catch(() => undefined);
    const place = projectFolderAt({ folder, openedIn: this.session.cwd }, projectFolder, overview);
    if (place !== undefined) this.folder = targetFolder(place, this.target);
    return place !== undefined;
  }

  /** Whether that is another worktree than the project's own folder. */
  get isElsewhere(): boolean {
    return this.folder !== targetFolder(this.projectFolder, this.target);
  }

  /** Tells an agent in which folder to work. */
  get folderNote(): string {
    return onOneLine(t('worktree.action.agentBuildDirectory', { path: JSON.stringify(this.folder) }));
  }

  /** How the terminal finds a file of the project. */
  pathOf(relativePath: string): string {
    return pathSeenFrom(this.terminalFolder, this.projectFolder, relativePath);
  }

  /** The build command alone, without its folder. */
  get rawBuildCommand(): string {
    const { persona } = this.window;
    const lang = this.target?.lang || this.project?.lang || '';
    const type = this.target?.project_type || inferProjectTypeHelper(this.project, persona);
    return this.target?.build_cmd || resolveDefaultBuildCommand(lang, type, persona === 'kest-desktop');
  }

  values(): TemplateValues {
    const { persona, store } = this.window;
    const name = this.project?.name || 'brenvik';
    return {
      host: persona === 'kest-desktop' ? '127.0.0.1' : store.get(boardConnectionAtom).sshTarget,
      project_name: this.target ? `${name} · ${this.target.id}` : name,
      project_path: this.folder,
      lang: (this.target?.lang || this.project?.lang || 'rust').toUpperCase(),
      build_cmd: this.buildCommand(),
    };
  }

  /** Builds, and runs that command afterwards. */
  buildCommand(then = ''): string {
    if (!this.shell) return this.rawBuildCommand;
    const command = asOneStep(this.rawBuildCommand);
    if (this.shell === 'powershell') return inCommandPrompt(`cd /d "${this.folder}" && ${command}${then}`);
    const line = (folder: string) => `(cd ${folder} && ${command})${then}`;
    if (this.shell === 'posix') return line(quotePosix(this.folder));
    // Quotes in quotes are not the same for all of these shells.
    return `sh -c ${quotePosix(line(quoteAfter('', this.folder, 'posix')))}`;
  }
}

/** Without brackets, what stands behind the first "||" or ";" would also run where the folder is missing. */
function asOneStep(command: string): string {
  return /\|\||;|(?<![&>])&(?![&>])/.test(command) ? `( ${command} )` : command;
}
