/*
 * Passes an action for an application on to the board's control module. For "clean" with an
 * existing project folder it first cleans the debug data here, and then asks the board only if the
 * project is no desktop project.
 */
import { resolve } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';
import { clean_debug_runtime } from '../../debug/context/cleanContext';
import { lookupProjectMetaSafe } from '../../debug/runtime/projectFacts';
import { expandHome } from '../../paths/expandHome';
import { isDir } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { json } from '../answers';
import type { RouteTable } from '../router';

/** Controls the applications on the board. To clean means to clean the project here too. */
export const appControlRoutes = {
  'POST /api/apps/control': async ({ body }) => {
    // An empty path has to stay empty: resolve('') gives the working directory, which would then
    // be cleaned.
    const folder = trimmed(body.project_dir) && resolve(expandHome(trimmed(body.project_dir)));
    if (body.action !== 'clean' || !isDir(folder)) return json(await controlBoard(body));
    const local_debug_clean = await clean_debug_runtime(folder, { reason: 'dock_clean_action' });
    const { isDesktop } = await lookupProjectMetaSafe(resolveRealPath(folder));
    // For a board project `ok` is the board's; the local result is only attached. For a desktop
    // project the local result decides.
    return json(
      isDesktop
        ? { ok: local_debug_clean.ok, is_desktop: true, local_debug_clean }
        : { ...(await controlBoard(body)), local_debug_clean },
    );
  },
} satisfies RouteTable;

async function controlBoard(body: JsonObject) {
  const { app_control } = await import('../../board/apps/control');
  return app_control({
    action: trimmed(body.action) || 'start',
    app_id: trimmed(body.app_id) || trimmed(body.app),
    target_path: typeof body.target_path === 'string' ? body.target_path : undefined,
  });
}
