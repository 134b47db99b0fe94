import type { EnrichedProject, ProjectTargetSpec } from '../../shared/projects/records';
import { quotePosix } from '../../shared/shellQuoting';
import type { WorkspaceSession } from '../../shared/workspace';
import { pathSeenFrom } from '../docks/handoff/promptText';
import { inferProjectTypeHelper } from '../frame/sidebar/quickActionList';
import type { WindowContext } from '../state/context';
import { boardConnectionAtom } from '../state/projects/polls';
import { activeProjectAtom, activeTargetAtom } from '../state/projects/projects';
import type { TypingTarget } from '../state/sessions/typing';
import { defaultCwdAtom } from '../state/workspace/boot';
import { resolveDefaultBuildCommand } from './buildCommand';
import { projectFolderAt, targetFolder } from './folders';
import { quoteAfter, type ShellKind } from './shellTemplate';
import type { TemplateValues } from './template';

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
    const overview = await this.window.core.getWorktreeOverview(this.projectFolder).catch(() => undefined);
    const folderAt = (place: string) => projectFolderAt(place, this.projectFolder, overview);
    // A shell that has left the project still belongs to where it was opened.
    const folder = folderAt(this.terminalFolder) ?? folderAt(this.session.cwd);
    if (folder !== undefined) this.folder = targetFolder(folder, this.target);
    return folder !== undefined;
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
    if (this.shell === 'powershell') return inCommandPrompt(this.folder, this.rawBuildCommand + then);
    const line = (folder: string) => `(cd ${folder} && ${this.rawBuildCommand})${then}`;
    if (this.shell === 'posix') return line(quotePosix(this.folder));
    // Quotes in quotes are not the same for all of these shells.
    return `sh -c ${quotePosix(line(quoteAfter('', this.folder, 'posix')))}`;
  }
}

/** Build commands are written for the command prompt, not for PowerShell. */
export function inCommandPrompt(folder: string, command: string): string {
  return `cmd.exe --% /d /s /c "cd /d "${folder}" && ${command}"`;
}
