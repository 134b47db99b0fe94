import type { JsonObject, JsonValue } from '../settings/records';

export type ProjectType = 'arm-embedded-app' | 'backend-service' | 'bsp-driver-dts' | 'desktop-app';
export type ExecMode = 'oneshot' | 'service' | 'gui';

/** One build, run and deploy target. The optional members come as users and agents wrote them, unchecked. */
export interface ProjectTargetSpec {
  id: string;
  name: string;
  cwd: string;
  project_type: string;
  target_profile: string;
  lang: string;
  abi: string;
  mode: string;
  build_cmd: string;
  run_cmd: string;
  host_artifact: string;
  target_bin_path: string;
  args?: JsonValue;
  configs?: JsonValue;
  safe_state_cmd?: JsonValue;
  dev_cmd?: JsonValue;
  health_check?: JsonValue;
  typecheck_cmd?: JsonValue;
  test_cmd?: JsonValue;
  [member: string]: JsonValue | undefined;
}

/** What a project is built with besides its stack id: its surface, its frontend, and what the user asked for in words. */
export type StackConfig = JsonObject;

/** One record of `studio-state.json`. */
export interface StudioProject {
  id: string;
  name: string;
  path: string;
  project_type?: string;
  lang?: string;
  abi?: string;
  exec_mode?: string;
  imported_existing?: boolean;
  skip_docs?: boolean;
  skip_skill?: boolean;
  build_system?: string;
  template?: string;
  stack_config?: StackConfig;
  modules?: string[];
  target_profile?: string;
  requires_display?: boolean;
  peripherals?: string[];
  skill_version?: string;
  latest_run_record?: string;
  description?: string;
  created_at?: string;
  builtin?: boolean;
}

export interface BoardCompatibility {
  status: 'compatible' | 'offline' | 'mismatch';
  badge_text: string;
  detail: string;
}

export interface ProjectArtifactInfo {
  ready: boolean;
  binary_name?: string | null;
  size_bytes?: number;
  sha256_short?: string | null;
}

export interface RunRecordSummary {
  rel_path: string;
  title: string;
  summary: string;
  verdict: string;
  date: string;
  rows: { field: string; value: string }[];
}

/** A project as the backend answers it: the stored record with what the folder and the board say now. */
export interface EnrichedProject extends StudioProject {
  exists: boolean;
  available_stacks: string[];
  skill_ready: boolean;
  skill_update_available: boolean;
  agents_md_ready: boolean;
  doc_manifest: JsonValue;
  artifact: ProjectArtifactInfo;
  targets: ProjectTargetSpec[];
  deployment_settings: Partial<ProjectTargetSpec>;
  protected: boolean;
  compatibility: BoardCompatibility;
  run_report: RunRecordSummary | null;
}

export interface StudioSettings {
  default_projects_dir: string;
  default_lang: string;
  target_host: string;
  ssh_user: string;
  ide_command: string;
  auto_sync_skill: boolean;
  download_server_url: string;
}

/** The answer of GET "/api/projects" and of every project operation. */
export interface EnrichedProjectsPayload {
  ok: true;
  host_platform: string;
  projects: EnrichedProject[];
  connected_board: JsonObject;
  settings: StudioSettings;
  default_projects_dir: string;
  catalog: JsonObject;
  /** The project store on disk cannot be read: the list is no evidence that a project is gone. */
  store_unreadable?: boolean;
  /** The file that cannot be read. */
  store_path?: string;
}

/** The `error_code` of a deletion on Windows, which removes no folder that a program works in. */
export const FOLDER_IN_USE = 'folder_in_use';

/** Every answer of the backend that reports a failure. */
export interface BackendFailure {
  ok: false;
  error: string;
  error_code?: string;
  stage?: string;
}

/** Project type to surface to the stacks that a profile offers for it. */
export type StackGroups = Record<string, Record<string, string[]>>;
