import type { UiText } from '../../../shared/language/authoredText';
import type { ExecMode, ProjectTargetSpec } from '../../../shared/projects/records';
import type { Classification, InspectionBranch } from './classification/classification';

/** What a project folder turned out to be. */
export interface ProjectInspection {
  ok: true;
  /** The rule that decided. */
  branch: InspectionBranch;
  /** The folder without links. */
  path: string;
  already_registered: boolean;
  modules: string[];
  existing_project_id: string | null;
  suggested_name: string;
  project_type: string;
  lang: string;
  is_desktop: boolean;
  recommended_profile: string;
  build_system: string;
  project_kind: Classification['project_kind'];
  recommended_abi: string;
  recommended_exec_mode: string;
  allowed_exec_modes: ExecMode[];
  uses_cgo: boolean;
  makefile_hardcodes_compiler: boolean;
  requires_display: boolean;
  detected_peripherals: string[];
  source_files_count: number;
  discovered_targets: ProjectTargetSpec[];
  /** The same list under an older name. */
  discovered_binaries: ProjectTargetSpec[];
  portability_warnings: UiText[];
  planned_file_actions: PlannedFileAction[];
  skip_docs: boolean;
  skip_skill: boolean;
}

/** What making the folder ready for coding agents would do to one file. */
export interface PlannedFileAction {
  /** Relative to the project. */
  file: string;
  action: 'create' | 'update' | 'merge' | 'preserve' | 'skip';
  detail: UiText;
}
