import { resolve } from 'node:path';
import { notAvailable } from '../../absentParts';
import { clean_debug_runtime } from '../../debug/context/cleanContext';
import { lookupProjectMetaSafe } from '../../debug/runtime/projectFacts';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { trimmed } from '../../requestValues';
import { json } from '../answers';
import type { RouteTable } from '../router';

/** Controls the applications on the board. To clean means to clean the project here too. */
export const appControlRoutes: RouteTable = {
  'POST /api/apps/control': async ({ body }) => {
    const folder = trimmed(body.project_dir) && resolve(expandHome(trimmed(body.project_dir)));
    if (body.action !== 'clean' || !isDir(folder)) return json(notAvailable('boardLink'));
    const local_debug_clean = await clean_debug_runtime(folder, { reason: 'dock_clean_action' });
    const { isDesktop } = await lookupProjectMetaSafe(resolveRealPath(folder));
    return json(
      isDesktop
        ? { ok: local_debug_clean.ok, is_desktop: true, local_debug_clean }
        : { ...notAvailable('boardLink'), local_debug_clean },
    );
  },
};
