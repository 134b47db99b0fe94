import { trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { backendState } from '../../context';
import { resolveTargetExecution, type TargetExecutionScope } from '../../host/executionScope';
import { host_runner_clear_logs, host_runner_diagnose, host_runner_logs } from '../../host/runner/hostPanel';
import type { HostRunner } from '../../host/runner/hostRunner';
import type { ProjectTargets } from '../../host/targets/projectTargets';
import type { ProjectModel } from '../../projectModel/projectModel';
import { json } from '../answers';
import type { RouteRequest, RouteTable } from '../router';

/** The program and the tasks of a target on this computer. Without a target the project's first is meant. */
export function hostRoutes(runner: HostRunner, { inspect }: ProjectModel) {
  const route =
    <Result extends object>(work: (scope: TargetExecutionScope, values: JsonObject) => Promise<Result>) =>
    async (request: RouteRequest) => {
      const values = valuesOf(request);
      const folder = trimmed(values.project_dir) || backendState.ROOT;
      return json(
        await work(await resolveTargetExecution(folder, trimmed(values.target_id), inspect), values),
      );
    };
  return {
    'GET /api/host/state': route((scope) => runner.state(scope)),
    'GET /api/host/logs': route((scope) => host_runner_logs(runner, scope)),
    'POST /api/host/start': route((scope, { command }) => runner.start(scope, { command: trimmed(command) })),
    'POST /api/host/stop': route((scope) => runner.stop(scope)),
    'POST /api/host/restart': route((scope, { command }) =>
      runner.restart(scope, { command: trimmed(command) }),
    ),
    'POST /api/host/task': route((scope, { kind, command, timeout_ms }) =>
      runner.tasks.run(scope, {
        kind: trimmed(kind),
        command: trimmed(command),
        timeout_ms: numberOf(timeout_ms),
      }),
    ),
    'POST /api/host/diagnose': route((scope, { timeout_ms }) =>
      host_runner_diagnose(runner, scope, { timeout_ms: numberOf(timeout_ms) }),
    ),
    'POST /api/host/clear-logs': route((scope, { reason }) =>
      host_runner_clear_logs(runner, scope, trimmed(reason) || undefined),
    ),
  } satisfies RouteTable;
}

/** The targets of a project, on this computer and on the board alike. */
export function targetRoutes(targets: ProjectTargets) {
  return {
    'GET /api/targets/status': async (request) => json(await targets.status(valuesOf(request))),
    'GET /api/targets/logs': async (request) => json(await targets.logs(valuesOf(request))),
    'POST /api/targets/build': async ({ body }) => json(await targets.build(body)),
    'POST /api/targets/run': async ({ body }) => json(await targets.run(body)),
    'POST /api/targets/stop': async ({ body }) => json(await targets.stop(body)),
  } satisfies RouteTable;
}

/** A GET says in its query what a POST says in its body. */
function valuesOf({ query, body }: RouteRequest): JsonObject {
  const names = ['project_id', 'project_dir', 'target_id', 'max_bytes'];
  return { ...Object.fromEntries(names.map((name) => [name, query(name) ?? ''])), ...body };
}

const numberOf = (value: JsonValue | undefined) => (typeof value === 'number' ? value : undefined);
