import type { StackConfig } from '../../../shared/projects/records';
import type { HarnessProject } from '../injection/harnessProject';

export const DOC_MANIFEST_FILE = '.agents/doc-manifest.json';

/** Tells coding agents where a project's documents and skills are. */
export interface DocManifest {
  schema_version: string;
  injection_mode?: 'pointer';
  loading_sequence: string[];
  tech_stack: string;
  stack_config: StackConfig;
  modules: string[];
  project_type: string;
  target_profile: string;
  updated_at: string;
  documents: InstalledDocument[];
  skills?: string[];
}

export interface InstalledDocument {
  layer: string;
  title: string;
  rel_path: string;
}

/** The manifest of a project whose documents stay in the library that all projects share. */
export function pointerManifest(project: HarnessProject): DocManifest {
  const { lang, stack_config, modules, project_type, target_profile } = project;
  return {
    schema_version: '2.0.0',
    injection_mode: 'pointer',
    loading_sequence: ['local-doc-library'],
    tech_stack: lang,
    stack_config,
    modules: [...modules],
    project_type,
    target_profile,
    updated_at: new Date().toISOString().slice(0, 19),
    documents: [],
  };
}
