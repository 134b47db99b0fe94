import type { ProjectInspection } from '../../../shared/projects/inspection';
import type { StackConfig } from '../../../shared/projects/records';
import type { TargetRecord } from '../manifest/targetRecord';

/** What is settled about a project before anything is written into it. */
export interface HarnessProject {
  /** Its real path. */
  folder: string;
  /** The application's own folder gets only what the application itself needs there. */
  isSelfBootstrap: boolean;
  /** The folder holds the application's sources, whose documents and skills are its own. */
  isOwnSourceTree: boolean;
  isExisting: boolean;
  /** A registered project gets other settings; its sources are none of our business. */
  preservesSources: boolean;
  /** The first target is to follow the present settings. */
  regenerates: boolean;
  desktop: boolean;
  project_type: string;
  target_profile: string;
  lang: string;
  stack_config: StackConfig;
  modules: readonly string[];
  peripherals: readonly string[];
  inspection?: ProjectInspection;
  /** Under these ids other projects have programs for the board. */
  takenIds?: readonly string[];
  /** Every target that documents and skills are for. */
  targets: readonly TargetRecord[];
  /** The hardware profile of the first target that runs on a board. */
  boardProfile?: string;
  skipDocs: boolean;
  skipSkill: boolean;
}
