import type { JsonObject } from '../../../shared/settings/records';
import { json } from '../answers';
import type { RouteTable } from '../router';

type Entries = Record<'deploy' | 'diagnose', (request: JsonObject) => Promise<object>>;

/** One way in for all projects, whether they run on this computer or on the board. */
export function deployRoutes({ deploy, diagnose }: Entries): RouteTable {
  return {
    'POST /api/apps/deploy': async ({ body }) => json(await deploy(body)),
    'POST /api/apps/diagnose': async ({ body }) => json(await diagnose(body)),
  };
}
