import { realpath } from 'node:fs/promises';
import { notAvailable } from '../../absentParts';
import { backendState } from '../../context';
import { json } from '../answers';
import type { RouteTable } from '../router';

/** Without parameters this is how the core asks a backend which resources root it serves. */
export const identityRoutes: RouteTable = {
  'GET /api/apps/gui-preview-meta': async ({ search }) =>
    search === ''
      ? json({ ok: true, project_dir: await realpath(backendState.ROOT) })
      : json(notAvailable('preview')),
};
