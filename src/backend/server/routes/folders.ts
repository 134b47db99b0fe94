import { trimmed } from '../../../shared/jsonValues';
import { REFERENCE_BOARD_PROFILE } from '../../../shared/projects/defaults';
import type { JsonObject } from '../../../shared/settings/records';
import { backendState, isInstalledApplication } from '../../context';
import type { InspectionOptions } from '../../projectModel/inspection/inspectProject';
import type { ProjectModel } from '../../projectModel/projectModel';
import { typedFolder } from '../../projects/operations/newProjectFolder';
import { requestedOptOuts } from '../../projects/operations/optOuts';
import { load_studio_state } from '../../projects/projectStore';
import { json } from '../answers';
import type { RouteTable } from '../router';

/** Looks into folders before they become projects. */
export function folderRoutes(model: ProjectModel) {
  return {
    'POST /api/projects/inspect': async ({ body }) =>
      json(
        await model.inspect(
          typedFolder(trimmed(body.path), await load_studio_state()),
          inspectionOptions(body),
        ),
      ),
    'POST /api/projects/pick-dir': async () => json(await model.pickFolder()),
    'POST /api/setup/inject': async () =>
      json(
        isInstalledApplication()
          ? {
              ok: false,
              error: 'No project directory: the installed application is not a project to inject into.',
            }
          : await model.inject(backendState.ROOT, {}),
      ),
  } satisfies RouteTable;
}

function inspectionOptions(body: JsonObject): InspectionOptions {
  return {
    target_profile: trimmed(body.target_profile) || REFERENCE_BOARD_PROFILE,
    abi: trimmed(body.abi) || undefined,
    exec_mode: trimmed(body.exec_mode) || undefined,
    project_type: trimmed(body.project_type) || undefined,
    modules: body.modules ?? undefined,
    rescan_targets: Boolean(body.rescan_targets),
    ...requestedOptOuts(body),
  };
}
