import type { UiText } from '../language/authoredText';
import type { ExecMode, ProjectTargetSpec } from './records';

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
  project_kind: ProjectKind;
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

export type ProjectKind = 'executable' | 'multi-binary' | 'library' | 'dts-overlay' | 'kernel-module';

/** The code of each rule. */
export type InspectionBranch =
  | '2A_RUST_TAURI'
  | '2A_RUST_LIBRARY'
  | '2A_RUST_GUI_DESKTOP'
  | '2A_RUST_MULTI_BIN'
  | '2A_RUST_SINGLE_BIN'
  | '2B_GO_DESKTOP'
  | '2B_GO_CGO'
  | '2B_GO_CMD'
  | '2B_GO_ROOT'
  | '2C_C_CMAKE'
  | '2C_C_MAKEFILE'
  | '2C_C_RAW'
  | '2D_CUSTOM'
  | '2E_TS_REACT_ELECTRON'
  | '2E_TS_REACT_WEB'
  | '2E_TS_NODE_CLI'
  | '2E_BACKEND_NODE_API'
  | '2F_PYTHON_DESKTOP'
  | '2F_BACKEND_PYTHON_API'
  | '2G_BSP_DTS_OVERLAY'
  | '2G_BSP_KERNEL_MODULE';
