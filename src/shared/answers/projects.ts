import type { PlannedFileAction, ProjectInspection } from '../projects/inspection';
import type {
  BoardCompatibility,
  EnrichedProjectsPayload,
  ProjectTargetSpec,
  StackGroups,
  StudioProject,
} from '../projects/records';
import type { BoardAnswers, BoardConnection, UsbPorts } from './board';
import type { LibraryAnswers } from './library';

/** What each route answers when it succeeds. */
export interface Answers extends BoardAnswers, LibraryAnswers {
  'GET /api/projects': ProjectsPayload;
  'GET /api/setup/live-connection': LiveConnectionPayload;
  'POST /api/projects': ProjectsPayload & { created: StudioProject };
  'POST /api/projects/rename': object;
  'POST /api/projects/inspect': Inspection;
  'POST /api/projects/pick-dir': { path: string };
  'POST /api/projects/change-lang': ProjectsPayload;
  'POST /api/projects/sync-skill': ProjectsPayload;
  'POST /api/projects/build-deploy': ProjectsPayload & BuildOutput & { build_deploy: BuildDeployResult };
  'POST /api/projects/delete': ProjectsPayload & { files_deleted: boolean };
  'POST /api/projects/deleted-files': { names: string[] };
  'POST /api/projects/targets/rescan': ProjectsPayload & { targets: ProjectTargetSpec[] };
  'POST /api/projects/targets/scaffold': ProjectsPayload & {
    scaffolded_target: ProjectTargetSpec;
    targets: ProjectTargetSpec[];
  };
  'POST /api/settings': ProjectsPayload;
  'POST /api/license/sync-catalog': ProjectsPayload;
  'POST /api/downloads': ProjectsPayload & Downloaded;
}

export interface ProjectsPayload extends Omit<EnrichedProjectsPayload, 'ok' | 'catalog'> {
  catalog: Catalog;
}

export interface Catalog {
  server_url: string;
  last_checked: string;
  hardware_profiles: ProfileRow[];
  documentation_library: CatalogRow[];
  skills_and_tools: CatalogRow[];
  modules: Record<string, { title: string; summary: string; peripheral: string }>;
}

export interface ProfileRow extends CatalogRow {
  id: string;
  is_desktop?: boolean;
  peripherals?: string[];
  stack_catalog?: { groups: StackGroups; pending: string[] };
}

/** An item that can be had. The rows come from several sources and differ in what they tell. */
export interface CatalogRow {
  id?: string;
  doc_id?: string;
  name?: string;
  title?: string;
  description?: string;
  summary?: string;
  version?: string;
  latest_version?: string;
  installed_version?: string | null;
  installed?: boolean;
  /** The only board that it is for. */
  board_id?: string | null;
  /** "arm" for what boards of any kind need. */
  platform?: string;
}

/** Without any item, all projects got what was here already. */
export interface Downloaded {
  downloaded_profile?: string;
  downloaded_doc?: Download;
  downloaded_skill?: Download & { id: string; sha256_verified: boolean };
  /** What has been installed did not reach these. */
  failed_projects?: { id: string; error: string }[];
}

interface Download {
  version: string;
  sha256: string;
}

export interface LiveConnectionPayload {
  /** By project id. */
  project_compatibilities: Record<string, BoardCompatibility>;
  ethernet_ssh: BoardConnection;
  usb: UsbPorts;
}

export interface Inspection
  extends Omit<ProjectInspection, 'ok' | 'portability_warnings' | 'planned_file_actions'> {
  portability_warnings: string[];
  planned_file_actions: (Omit<PlannedFileAction, 'detail'> & { detail: string })[];
}

interface BuildOutput {
  stdout?: string;
  stderr?: string;
}

/** How a build went, and the run after it. */
export interface BuildDeployResult extends BuildOutput {
  ok: boolean;
  note?: string;
}
