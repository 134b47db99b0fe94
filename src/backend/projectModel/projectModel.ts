import type { StackConfig } from '../../shared/projects/records';
import type { JsonObject } from '../../shared/settings/records';
import type { Catalogs } from '../catalog/catalogs';
import { _is_kest_repo_root } from './discovery/ownSourceTree';
import { _iter_project_source_files } from './discovery/sourceWalk';
import { inject_into_project } from './injection/injectIntoProject';
import type { InjectOptions, ScaffoldOptions } from './injection/options';
import type { InspectionOptions } from './inspection/inspectProject';
import { inspect_existing_project } from './inspection/inspectProject';
import { pick_directory_native } from './inspection/pickDirectory';
import { _read_existing_deploy_targets } from './manifest/readManifest';
import { isValidTargetCwd } from './manifest/targetCwd';
import { scaffold_project_target } from './scaffold/scaffoldTarget';
import { catalog } from './stacks/stackCatalog';
import { module_selection_error, validate } from './stacks/validate';

export type ProjectModel = ReturnType<typeof createProjectModel>;

/** Understands project folders and makes them ready for coding agents, with these catalogs. */
export function createProjectModel(catalogs: Catalogs) {
  return {
    inspect: (folder: string, options: InspectionOptions) =>
      inspect_existing_project(folder, options, catalogs),
    inject: (folder: string, options: InjectOptions) => inject_into_project(folder, options, catalogs),
    scaffoldTarget: (folder: string, target: JsonObject, options: ScaffoldOptions) =>
      scaffold_project_target(folder, target, options, catalogs),
    pickFolder: () => pick_directory_native(),
    /** The targets that a folder's deploy manifest declares. */
    readTargets: (folder: string) => _read_existing_deploy_targets(folder)[0],
    isValidTargetCwd,
    sourceFiles: _iter_project_source_files,
    isOwnSourceTree: _is_kest_repo_root,
    stackCatalog: catalog,
    /** Why a stack choice does not fit, or nothing. */
    stackError: (config: StackConfig, lang: string, choices: Record<string, string[]>) =>
      validate(config, lang, choices) ?? undefined,
    /** Why a profile cannot have these feature modules, or nothing. */
    moduleError: (modules: unknown, profileId: string) =>
      module_selection_error(modules, profileId, catalogs) ?? undefined,
  };
}
