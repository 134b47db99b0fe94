import type { UiText } from '../../shared/language/authoredText';
import type { ProjectTargetSpec, StackConfig } from '../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../shared/settings/records';

/** One hardware profile: a board model or this computer. */
export interface HardwareProfile {
  id: string;
  package_id?: string;
  name?: string;
  version?: string;
  soc?: string;
  display?: string;
  /** The names of the documents that come with it. */
  docs_included?: string[];
  builtin?: boolean;
  headless?: boolean;
  /** It stands for this computer. */
  is_desktop?: boolean;
  peripherals?: string[];
  stack_capabilities?: StackCapabilities;
}

/** What a board can run, as far as somebody has said it. */
export interface StackCapabilities {
  native?: string[];
  /** Stacks for its own screen. */
  hmi?: string[];
  /** The least of each resource that a service stack needs. */
  service_requirements?: Record<string, Record<string, number>>;
  /** What the board has of each resource. */
  available?: Record<string, number>;
  runtimes?: Record<string, boolean>;
}

export interface DocumentRow {
  doc_id?: string;
  id?: string;
  tier?: string;
  /** The only profile that it is for. */
  board_id?: string | null;
  source_file?: string;
  rel_path?: string;
}

/** What decides which documents apply to a project. */
export interface DocumentChoice {
  project_type: string;
  is_desktop: boolean;
  target_profile: string;
  lang: string;
  stack_config?: StackConfig;
  modules: readonly string[];
}

export interface SkillRow {
  id: string;
  skill_name?: string;
  board_id?: string;
  latest_version?: string;
  installed?: unknown;
}

export interface FeatureModule {
  title: UiText;
  summary: UiText;
  peripheral: string;
}

/** What the projects read in the catalogs: built-in rows, what a server offered, what was downloaded. */
export interface Catalogs {
  hardwareProfiles(): readonly HardwareProfile[];
  /** The peripherals of a profile; of the reference board when none is named. */
  profilePeripherals(profileId?: string): readonly string[];
  documents(): Promise<readonly DocumentRow[]>;
  /** The documents that apply to a project, in the order in which agents load them. */
  selectedDocuments(project: DocumentChoice): Promise<readonly { rel_path: string; title: string }[]>;
  skills(): readonly SkillRow[];
  builtin: {
    server_url: string;
    hardware_profiles: readonly HardwareProfile[];
    skills_and_tools: readonly SkillRow[];
    templates: readonly object[];
  };
  modules: Readonly<Record<string, FeatureModule>>;
}

/** The members that tell what a project is and where it runs. */
export interface ProjectFacts {
  project_type?: string;
  target_profile?: string;
  template?: string;
  abi?: string;
  lang?: string;
}

/** Project type to surface to the stacks that a profile offers for it. */
export type StackGroups = Record<string, Record<string, string[]>>;

export interface StackCatalog {
  groups: StackGroups;
  pending: UiText[];
}

/** Pure rules over stacks, profiles and project types. */
export interface ProjectRules {
  supportedStacks: ReadonlySet<string>;
  desktopStacks: ReadonlySet<string>;
  backendStacks: ReadonlySet<string>;
  bspStacks: ReadonlySet<string>;
  desktopAbis: ReadonlySet<string>;
  isDesktopTarget(facts: ProjectFacts): boolean;
  inferProjectType(facts: ProjectFacts): string;
  /** The run mode that a stack allows on its side, nearest to the wanted one. */
  normalizeExecMode(wanted: string, desktop: boolean, lang: string, projectType: string): string;
}

export interface InspectionOptions {
  target_profile?: string;
  abi?: string;
  exec_mode?: string;
  project_type?: string;
  /** Without them the registered project's own are taken. */
  modules?: JsonValue;
  /** Only for the choice of documents. */
  lang?: string;
  frontend?: string;
  skip_docs?: boolean;
  skip_skill?: boolean;
  /** Merge newly found targets into those of the manifest. */
  rescan_targets?: boolean;
  /** Another state of the project store than the stored one. */
  state?: object;
}

/** What a folder turned out to be. Members that the projects do not read are passed on. */
export interface ProjectInspection {
  ok: true;
  suggested_name: string;
  project_type: string;
  lang: string;
  is_desktop: boolean;
  build_system: string;
  recommended_abi: string;
  recommended_exec_mode: string;
  requires_display: boolean;
  detected_peripherals: string[];
  discovered_targets: ProjectTargetSpec[];
  /** What will not work on the recommended profile. */
  portability_warnings?: UiText[];
}

export interface Failure {
  ok: false;
  error: UiText;
}

export interface InjectOptions {
  lang?: string;
  target_profile?: string;
  project_type?: string;
  /** Only tells what kind of project it is. */
  template_id?: string;
  abi?: string;
  exec_mode?: string;
  stack_config?: StackConfig;
  modules?: string[];
  peripherals?: string[];
  is_existing?: boolean;
  /** Never touch sources or starters: a registered project gets other settings. */
  preserve_sources?: boolean;
  /** Rewrite the first target of the deploy manifest for these settings. */
  regenerate_deploy_json?: boolean;
  inspection?: ProjectInspection;
  targets?: (JsonObject | ProjectTargetSpec)[];
  custom_build_cmd?: JsonValue;
  custom_host_artifact?: JsonValue;
  custom_target_bin_path?: JsonValue;
  skip_docs?: boolean;
  skip_skill?: boolean;
  /** "pointer", unless the documents themselves are to be copied into the project. */
  doc_injection_mode?: string;
}

/** What making a folder ready has done. Members that the projects do not read are passed on. */
export interface InjectionResult {
  ok: true;
  target_dir: string;
  injected_files: string[];
}

/** What the harness of the project says besides its targets. */
export type ScaffoldOptions = Pick<
  InjectOptions,
  'skip_docs' | 'skip_skill' | 'modules' | 'stack_config' | 'peripherals'
>;

export type ScaffoldResult =
  Failure | { ok: true; target: ProjectTargetSpec; targets: ProjectTargetSpec[]; created_files: string[] };

/** Understands project folders and makes them ready for coding agents. */
export interface ProjectModel {
  inspect(folder: string, options: InspectionOptions): Promise<ProjectInspection | Failure>;
  inject(folder: string, options: InjectOptions): Promise<InjectionResult>;
  /** Asks the user for a folder in the system's own dialog. */
  pickFolder(): Promise<object>;
  scaffoldTarget(folder: string, target: JsonObject, options: ScaffoldOptions): Promise<ScaffoldResult>;
  /** The targets that a folder's deploy manifest declares. */
  readTargets(folder: string): ProjectTargetSpec[];
  isValidTargetCwd(cwd: unknown): boolean;
  /** The first source files of a folder, in a settled order. */
  sourceFiles(folder: string, limit: number): Promise<string[]>;
  /** Whether a folder holds the application's own sources. */
  isOwnSourceTree(folder: string): boolean;
  stackCatalog(profile: HardwareProfile, toolchains: unknown): StackCatalog;
  /** Why a stack choice does not fit, or nothing. */
  stackError(config: StackConfig, lang: string, choices: Record<string, string[]>): UiText | undefined;
  /** Why a profile cannot have these feature modules, or nothing. */
  moduleError(modules: unknown, profileId: string): string | undefined;
}

/** What the debug context of a project records about a failure. */
export interface FailureRecord {
  source: 'build_deploy';
  stage: 'build' | 'artifact_check' | 'runtime' | 'target_runtime';
  project_id: string;
  project_name: string;
  project_type: string;
  lang: string;
  command: string;
  exit_code: number;
  error: string;
  stdout?: string;
  stderr?: string;
  signal?: string;
  target_bin_path?: string;
  ssh_target?: string;
  /** The target that was built, and its working folder in the project. */
  target_id?: string;
  target_cwd?: string;
}

/** A program that goes on running after the request that started it, its output kept in a log of limited size. */
export interface LoggedProgram {
  pid: number;
  /** The exit code, once it has ended. */
  exitCode(): number | null;
}

/** Where the facts about failures are kept for coding agents: for a project, and for each of its targets. */
export interface DebugRuntime {
  writeFailure(folder: string, failure: FailureRecord): Promise<unknown>;
  clean(
    folder: string,
    options: { reason: string; keepAppLog?: boolean; target_id?: string },
  ): Promise<unknown>;
  /** Starts a program whose output goes to the project's application log. */
  startLogged(folder: string, argv: string[], environment: NodeJS.ProcessEnv): Promise<LoggedProgram>;
  /** Ends the program that was started so in the project, if it still runs. */
  endProgram(folder: string): Promise<void>;
  /** The end of the project's application log, without escapes and secrets. */
  appLogTail(folder: string): Promise<string>;
  /** The name of the signal behind an exit code, if there is one. */
  exitSignal(code: number): string | undefined;
}

export interface DeployedApplication {
  ok?: boolean;
  target_bin_path?: string;
  target_sha256?: string;
  sha256_matched?: boolean;
  pid?: number | null;
}

/** The staged deploy of board applications: it builds, swaps, starts and checks them, and rolls back. */
export interface BoardDeploy {
  deploy(request: {
    project_dir: string;
    app_id?: string;
    target_bin_path?: string;
    mode: string;
  }): Promise<{ ok: boolean; error?: UiText; deployed_applications?: DeployedApplication[] }>;
}
