/*
 * Binds the services for deploying, diagnosing and inspecting a desktop program to plain functions
 * for scripts. Calls that concern one target pass through byId or byOptions, which turn a folder
 * and an id into a scope; the others reach their service directly. The returned object keeps no
 * state of its own, but one of its functions replaces a hook on the shared inspector.
 */
import type { JsonObject } from '../../shared/settings/records';
import { lookupProjectMetaSafe } from '../debug/runtime/projectFacts';
import { resolve_launch_plan } from '../desktop/inspector/launchPlan';
import type { InspectorLaunch } from '../host/runner/liveInspector';
import { resolveRealPath } from '../paths/realPath';
import type { BackendServices } from '../services';
import { namingTargets } from './scriptHost';

/** Deploy, diagnosis and the live inspector for scripts. */
export function scriptDesktop({ inspector, programs, model }: BackendServices) {
  const { byId, byOptions } = namingTargets(model);
  return {
    /** Whether a project runs on this computer, its stored record and its deploy manifest. */
    _is_project_dir_desktop: async (folder: string) => {
      const { isDesktop, studioEntry, manifest } = await lookupProjectMetaSafe(resolveRealPath(folder));
      return [isDesktop, studioEntry, manifest] as const;
    },
    deploy_project_unified: (request: JsonObject = {}) => programs.deploy(request),
    diagnose_project_unified: (request: JsonObject = {}) => programs.diagnose(request),

    resolve_launch_plan: byId(async (scope) => resolve_launch_plan(scope)),
    desktop_inspector_state: byId((scope) => inspector.state(scope)),
    desktop_inspector_host_view: byId(async (scope) => inspector.view(scope) ?? null),
    desktop_inspector_launch: byOptions((scope, options?: InspectorLaunch) =>
      inspector.launch(scope, options),
    ),
    // The port and the script are known only at the call, so the work is wrapped anew each time.
    // An empty or null script goes on as undefined.
    desktop_inspector_attach_existing: (
      folder: string,
      port: number,
      script?: string | null,
      targetId?: string,
    ) => byId((scope) => inspector.attach(scope, port, script || undefined))(folder, targetId),
    desktop_inspector_command: (folder: string, command: JsonObject, targetId?: string) =>
      byId((scope) => inspector.command(scope, command))(folder, targetId),
    desktop_inspector_screenshot: byId(async (scope) => {
      const png = await inspector.screenshot(scope);
      // Both fields are there in either case: an answer with an error becomes a null png and its
      // text, a picture comes with an empty error.
      return 'error' in png ? { png: null, error: png.error } : { png, error: '' };
    }),
    desktop_inspector_stop: byId((scope) => inspector.stop(scope)),
    desktop_inspector_clear_stopped_session: byId(async (scope) => inspector.forgetStopped(scope)),
    register_host_runner_stop_hook: (hook: (folder: string, targetId: string) => Promise<unknown>) => {
      // There is one place for the hook, so a second registration replaces the first.
      inspector.stopPlainRun = ({ rootDir, targetId }) => hook(rootDir, targetId);
    },
    desktop_inspector_shutdown_all: () => inspector.shutdown(),
    _desktop_inspector_resume_after_shutdown: () => inspector.resume(),
  };
}
