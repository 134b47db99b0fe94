/*
 * Binds the catalogs once, so that callers of the two project-changing functions pass just the
 * folder and their own arguments. Both calls share the same catalogs object, and their results
 * pass through unchanged.
 */
import type { ProjectModel } from '../projects/neighbours';
import type { HarnessCatalogs } from './injection/harnessCatalogs';
import { inject_into_project } from './injection/injectIntoProject';
import { scaffold_project_target } from './scaffold/scaffoldTarget';

/** What changes project folders. */
export function createInjectionModel(
  catalogs: HarnessCatalogs,
): Pick<ProjectModel, 'inject' | 'scaffoldTarget'> {
  return {
    inject: (folder, options) => inject_into_project(folder, options, catalogs),
    scaffoldTarget: (folder, target, options) => scaffold_project_target(folder, target, options, catalogs),
  };
}
