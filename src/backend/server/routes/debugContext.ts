/*
 * Reads and clears what is recorded about a project's last failure. Each handler first has scopeOf
 * turn the folder and target of the request into a root folder and a target id, then calls the
 * debug module with them. Both POST addresses for the context share one handler, which adds what
 * the client has seen itself.
 */
import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { clean_debug_runtime } from '../../debug/context/cleanContext';
import { readDebugContext } from '../../host/debugRuntime';
import { resolveTargetExecution } from '../../host/executionScope';
import type { ProjectModel } from '../../projectModel/projectModel';
import { json } from '../answers';
import type { RouteHandler, RouteTable } from '../router';

/** What is known about the last failure of a project or target. Without a target the project's first is meant. */
export function debugContextRoutes({ inspect }: ProjectModel) {
  // An empty folder means the backend's root, which is looked up at each request and not once when
  // the routes are made.
  const scopeOf = (folder: JsonValue | undefined, targetId: JsonValue | undefined) =>
    resolveTargetExecution(trimmed(folder) || backendState.ROOT, trimmed(targetId), inspect);

  const collect: RouteHandler = async ({ body }) => {
    const { rootDir, targetId } = await scopeOf(body.project_dir, body.target_id);
    return json(await readDebugContext(rootDir, { ...supplements(body), target_id: targetId }));
  };
  return {
    'GET /api/apps/debug-context': async ({ query }) => {
      const { rootDir, targetId } = await scopeOf(query('project_dir'), query('target_id'));
      // A GET brings no supplements and switches persist_if_supplemented off; the POST handler
      // leaves that option unset.
      const options = { target_id: targetId, persist_if_supplemented: false };
      return json(await readDebugContext(rootDir, options));
    },
    'POST /api/apps/debug-context': collect,
    'POST /api/host/debug-context': collect,
    'POST /api/apps/debug-clean': async ({ body }) => {
      const { rootDir, targetId } = await scopeOf(body.project_dir, body.target_id);
      const reason = trimmed(body.reason) || 'api_clean';
      return json(await clean_debug_runtime(rootDir, { reason, target_id: targetId }));
    },
  } satisfies RouteTable;
}

/**
 * Names the members that are passed on, so nothing else in the body reaches the debug module.
 * `ui_selection` goes on as it came, whatever JSON value it is.
 */
function supplements(body: JsonObject) {
  return {
    terminal_tail: trimmed(body.terminal_tail),
    ui_error: trimmed(body.ui_error),
    ui_selection: body.ui_selection,
    screenshot_b64: trimmed(body.screenshot_b64),
  };
}
