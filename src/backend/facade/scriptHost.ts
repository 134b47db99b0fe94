/*
 * Offers the program runner and the project's targets as functions that a script calls with a
 * folder, an id or an options object. namingTargets supplies the two wrappers for this: both
 * resolve the folder and the id to an execution scope before the work begins, and the desktop
 * functions use them too. The functions for project targets take a whole request instead and pass
 * it on unchanged.
 */
import type { ChildProcess } from 'node:child_process';
import { killGroup } from '../../node/process/childGroup';
import type { JsonObject } from '../../shared/settings/records';
import { resolve_host_commands } from '../host/commands/detectCommands';
import { resolveTargetExecution, type TargetExecutionScope } from '../host/executionScope';
import { host_runner_clear_logs, host_runner_diagnose, host_runner_logs } from '../host/runner/hostPanel';
import type { StartOptions } from '../host/runner/hostRunner';
import type { TaskOptions } from '../host/runner/hostTasks';
import type { BackendServices } from '../services';

/** The runner and the targets for scripts. */
export function scriptHost({ host, model }: BackendServices) {
  const { runner, targets } = host;
  const { byId, byOptions } = namingTargets(model);
  return {
    _HOST_RUNNER_ENTRIES: runner.entries,
    _terminate_task_process_tree,
    resolve_host_commands: byId(resolve_host_commands),
    host_runner_state: byId((scope) => runner.state(scope)),
    host_runner_start: byOptions((scope, options?: StartOptions) => runner.start(scope, options)),
    host_runner_stop: byId((scope) => runner.stop(scope)),
    host_runner_restart: byOptions((scope, options?: StartOptions) => runner.restart(scope, options)),
    host_runner_task: byOptions((scope, options?: TaskOptions) => runner.tasks.run(scope, options)),
    host_runner_logs: byId((scope) => host_runner_logs(runner, scope)),
    host_runner_diagnose: byOptions((scope, options?: TaskOptions) =>
      host_runner_diagnose(runner, scope, options),
    ),
    // A script gives the reason before the id, while a function made by byId takes the id second,
    // so the reason is captured here first.
    host_runner_clear_logs: (folder: string, reason?: string, targetId?: string) =>
      byId((scope) => host_runner_clear_logs(runner, scope, reason))(folder, targetId),
    host_runner_shutdown_all: () => runner.shutdown(),
    _host_runner_resume_after_shutdown: () => runner.resume(),

    getProjectTargetsStatus: (request: JsonObject = {}) => targets.status(request),
    getTargetLogs: (request: JsonObject = {}) => targets.logs(request),
    buildProjectTarget: (request: JsonObject = {}) => targets.build(request),
    runProjectTarget: (request: JsonObject = {}) => targets.run(request),
    stopProjectTarget: (request: JsonObject = {}) => targets.stop(request),
    /** Ends the builds for the board. They have got their signal when this returns. */
    stopAllTargetsSync: () => void host.stopBoardBuilds(),
  };
}

/** Ends a program and all that it started, also one that the script itself has started, which leads no group. */
function _terminate_task_process_tree(
  child?: ChildProcess | null,
  { signal = 'SIGKILL' }: { signal?: NodeJS.Signals } = {},
): void {
  if (!child) return;
  killGroup(child, signal);
  // The group's signal misses a child that leads no group, so the child gets one of its own,
  // unless its exit code is known already.
  if (child.exitCode === null) child.kill(signal);
}

/** Scripts name a target by its project's folder and its id, alone or among options. */
export function namingTargets(model: BackendServices['model']) {
  // Resolving comes first at each call. When it fails, the promise rejects and the work never
  // begins.
  const byId =
    <T>(work: (scope: TargetExecutionScope) => Promise<T>) =>
    async (folder: string, targetId = '') =>
      work(await resolveTargetExecution(folder, targetId, model.inspect));
  // The options reach the work whole, target_id included. Without options the id is undefined,
  // which the default in byId turns into an empty one.
  const byOptions =
    <Options, T>(work: (scope: TargetExecutionScope, options?: Options) => Promise<T>) =>
    (folder: string, options?: Options & { target_id?: string }) =>
      byId((scope) => work(scope, options))(folder, options?.target_id);

  return { byId, byOptions };
}
