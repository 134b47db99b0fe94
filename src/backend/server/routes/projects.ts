import type { ProjectOperations } from '../../projects/projectOperations';
import type { ProjectsPayload } from '../../projects/projectsPayload';
import { type Answer, json, jsonWithStatus } from '../answers';
import type { RouteHandler, RouteTable } from '../router';

type Operation = Parameters<ProjectOperations['run']>[0];

export function projectRoutes(payload: ProjectsPayload, operations: ProjectOperations): RouteTable {
  const run =
    (operation: Operation, answer: (result: object) => Answer = json): RouteHandler =>
    async ({ body }) =>
      answer(await operations.run(operation, body));
  return {
    'GET /api/projects': async () => json(await payload.build()),
    'GET /api/setup/live-connection': async () => json(await payload.liveConnection()),
    'POST /api/projects': run('add'),
    'POST /api/projects/rename': run('rename'),
    'POST /api/projects/delete': run('delete'),
    'POST /api/projects/sync-skill': run('syncSkill'),
    'POST /api/projects/change-lang': run('changeStack'),
    'POST /api/projects/targets/scaffold': run('scaffoldTarget'),
    'POST /api/projects/targets/rescan': run('rescanTargets'),
    'POST /api/projects/build-deploy': run('buildAndDeploy'),
    'POST /api/settings': run('updateSettings'),
    'POST /api/license/sync-catalog': run('syncCatalog', jsonWithStatus),
    'POST /api/downloads': run('download', jsonWithStatus),
  };
}
