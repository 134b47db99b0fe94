import type { ProjectOperation, ProjectOperations } from '../../projects/projectOperations';
import type { ProjectsPayload } from '../../projects/projectsPayload';
import { json, jsonWithStatus } from '../answers';
import type { RouteRequest, RouteTable } from '../router';

export function projectRoutes(payload: ProjectsPayload, operations: ProjectOperations) {
  const run =
    <Operation extends ProjectOperation>(
      operation: Operation,
      answer: <Result extends object>(result: Result) => { json: Result } = json,
    ) =>
    async ({ body }: RouteRequest) =>
      answer(await operations.run(operation, body));
  return {
    'GET /api/projects': async ({ query, isAwaited }) => {
      const known = query('known');
      if (known === undefined) return json(await payload.get_enriched_projects_payload());
      return json(await payload.nextPayload(known, isAwaited));
    },
    'GET /api/setup/live-connection': async () => json(await payload.get_live_connection_payload()),
    'POST /api/projects': run('add_studio_project'),
    'POST /api/projects/rename': run('rename_studio_project'),
    'POST /api/projects/delete': run('delete_studio_project'),
    'POST /api/projects/deleted-files': run('list_deleted_files'),
    'POST /api/projects/sync-skill': run('sync_studio_project_skill'),
    'POST /api/projects/change-lang': run('change_studio_project_lang'),
    'POST /api/projects/targets/scaffold': run('scaffold_studio_project_target'),
    'POST /api/projects/targets/rescan': run('rescan_studio_project_targets'),
    'POST /api/projects/build-deploy': run('build_and_deploy_studio_project'),
    'POST /api/settings': run('update_studio_settings'),
    'POST /api/license/sync-catalog': run('sync_studio_remote_catalog', jsonWithStatus),
    'POST /api/downloads': run('download_catalog_item_async', jsonWithStatus),
  } satisfies RouteTable;
}
