import type { ProjectsPayload } from '../../projects/projectsPayload';
import { json } from '../answers';
import type { RouteTable } from '../routes';

export function projectRoutes(payload: ProjectsPayload): RouteTable {
  return {
    'GET /api/projects': async () => json(await payload.build()),
    'GET /api/setup/live-connection': async () => json(await payload.liveConnection()),
  };
}
