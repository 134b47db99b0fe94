/*
 * Gathers the operations that look at project folders into one object under the names of the
 * project model. `catalogs` is bound once here, so callers of `inspect` and `moduleError` never
 * pass it themselves.
 */
import type { Catalogs, ProjectModel } from '../projects/neighbours';
import { _is_kest_repo_root } from './discovery/ownSourceTree';
import { _iter_project_source_files } from './discovery/sourceWalk';
import { inspect_existing_project } from './inspection/inspectProject';
import { pick_directory_native } from './inspection/pickDirectory';
import { _read_existing_deploy_targets } from './manifest/readManifest';
import { isValidTargetCwd } from './manifest/targetCwd';
import { catalog } from './stacks/stackCatalog';
import { module_selection_error, validate } from './stacks/validate';

/** What only looks at project folders and changes nothing in them. */
export function createInspectionModel(catalogs: Catalogs): Omit<ProjectModel, 'inject' | 'scaffoldTarget'> {
  return {
    inspect: (folder, options) => inspect_existing_project(folder, options, catalogs),
    pickFolder: () => pick_directory_native(),
    // The reader answers a pair of targets and manifest; only the list goes out, empty when the
    // manifest cannot be read.
    readTargets: (folder) => _read_existing_deploy_targets(folder)[0],
    isValidTargetCwd,
    sourceFiles: _iter_project_source_files,
    isOwnSourceTree: _is_kest_repo_root,
    stackCatalog: catalog,
    // A null answer becomes undefined, so "no error" has one form.
    stackError: (config, lang, choices) => validate(config, lang, choices) ?? undefined,
    moduleError: (modules, profileId) => module_selection_error(modules, profileId, catalogs) ?? undefined,
  };
}
