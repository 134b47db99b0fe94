import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { ProjectTargetSpec, StackConfig } from '../../../shared/projects/records';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';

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
  /** Under these ids other projects have programs for the board. */
  taken_ids?: readonly string[];
  targets?: (JsonObject | ProjectTargetSpec)[];
  custom_build_cmd?: JsonValue;
  custom_host_artifact?: JsonValue;
  custom_target_bin_path?: JsonValue;
  skip_docs?: boolean;
  skip_skill?: boolean;
  /** "pointer", unless the documents themselves are to be copied into the project. */
  doc_injection_mode?: string;
}

/** What the harness of the project says besides its targets. */
export type ScaffoldOptions = Pick<
  InjectOptions,
  'skip_docs' | 'skip_skill' | 'modules' | 'stack_config' | 'peripherals'
>;
