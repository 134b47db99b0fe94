/*
 * Ties the operations on project folders to one set of catalogs. The factory passes its catalogs
 * to the functions that need them, so callers hand over only a folder and options. It keeps
 * nothing else between calls, and each method leads straight to a single function of the
 * neighbouring modules.
 */
import type { JsonObject } from '../../shared/settings/records';
import type { Catalogs } from '../catalog/catalogs';
import { inject_into_project } from './injection/injectIntoProject';
import type { InjectOptions, ScaffoldOptions } from './injection/options';
import type { InspectionOptions } from './inspection/inspectProject';
import { inspect_existing_project } from './inspection/inspectProject';
import { pick_directory_native } from './inspection/pickDirectory';
import { scaffold_project_target } from './scaffold/scaffoldTarget';
import { module_selection_error } from './stacks/validate';

/**
 * Follows the object that the factory returns, so a method added there shows up in this type by
 * itself.
 */
export type ProjectModel = ReturnType<typeof createProjectModel>;

/** Understands project folders and makes them ready for coding agents, with these catalogs. */
export function createProjectModel(catalogs: Catalogs) {
  return {
    inspect: (folder: string, options: InspectionOptions) =>
      inspect_existing_project(folder, options, catalogs),
    inject: (folder: string, options: InjectOptions) => inject_into_project(folder, options, catalogs),
    scaffoldTarget: (folder: string, target: JsonObject, options: ScaffoldOptions) =>
      scaffold_project_target(folder, target, options, catalogs),
    // The only member that needs neither a folder nor the catalogs.
    pickFolder: () => pick_directory_native(),
    /** Why a profile cannot have these feature modules, or nothing. */
    moduleError: (modules: unknown, profileId: string) =>
      module_selection_error(modules, profileId, catalogs) ?? undefined,
  };
}
