import type { UiText } from '../../shared/language/authoredText';
import type { ProjectType, StackConfig } from '../../shared/projects/records';
import type { JsonValue } from '../../shared/settings/records';

/** A board model or this computer. Outside rows may carry more members, which are passed on. */
export interface HardwareProfileEntry {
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
  board_family?: string;
  /** Peripherals that the board has and its device tree switches off, each with the reason. */
  disabled_in_dtb?: string[];
  target_os?: JsonValue;
  target_nodes?: JsonValue;
}

/** Instructions for agents with their scripts ("skill.…"), or a tool ("tool.…"). */
export interface SkillToolEntry {
  id: string;
  skill_name?: string;
  board_id?: string;
  latest_version?: string;
  installed?: boolean;
  kind?: string;
  name?: string;
  version?: string;
  installed_version?: string | null;
  description?: UiText;
}

export interface TemplateEntry {
  id: string;
  project_type: ProjectType;
  name: string;
  recommended_peripherals: string[];
  requires_display: boolean;
  is_desktop: boolean;
  description: UiText;
}

/** What a document is about, in the order in which agents load documents. */
export const DOC_LAYER_ORDER = ['common', 'project-type', 'stack', 'target', 'board', 'module'] as const;
export type DocLayer = (typeof DOC_LAYER_ORDER)[number];

/**
 * A document with what decides to which projects it applies. A member that is missing sets no condition. Outside rows may
 * carry more members, which are passed on.
 */
export interface DocCatalogEntry {
  id: string;
  doc_id: string;
  layer: DocLayer;
  tier?: string;
  /** The only profile that it is for. */
  board_id?: string | null;
  source_file?: string;
  /** Where the document goes in a project. */
  rel_path: string;
  title?: string;
  summary?: string;
  /** The windows whose users it is for. */
  personas?: string[];
  project_types?: string[];
  stacks?: string[];
  module?: string;
  platform?: string;
  frontend?: string;
  version?: string;
  updated_at?: string;
  kind?: string;
  catalog?: string;
  groups?: string[];
  badges?: JsonValue[];
  section_count?: number;
  token_estimate?: number;
  source?: string;
  /** The text itself, where a catalog carries it. */
  markdown?: string;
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

/** What decides which documents apply to a project. */
export interface DocumentChoice {
  project_type: string;
  is_desktop: boolean;
  target_profile: string;
  lang: string;
  stack_config?: StackConfig;
  modules: readonly string[];
}

export interface FeatureModule {
  title: UiText;
  summary: UiText;
  peripheral: string;
}
