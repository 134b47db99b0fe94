import { replaceJsonFile } from '../../../node/replaceFile';
import type { StackConfig } from '../../../shared/projects/records';
import { readJsonRecord } from '../../paths/jsonRecords';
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

/** Projects commit this file: a new time alone must not make every build a change. */
export async function writeDocManifest(file: string, manifest: DocManifest): Promise<void> {
  const stored = readJsonRecord(file);
  const storedTime = stored?.updated_at;
  const isSame = JSON.stringify({ ...manifest, updated_at: storedTime }) === JSON.stringify(stored);
  if (isSame && typeof storedTime === 'string') manifest.updated_at = storedTime;
  else await replaceJsonFile(file, manifest);
}
