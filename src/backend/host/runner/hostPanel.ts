import type { HostClearLogsResult, HostRunnerDiagnosis, HostRunnerLogs } from '../../../shared/answers/host';
import type { BackendFailure } from '../../../shared/projects/records';
import { clean_debug_runtime } from '../../debug/context/cleanContext';
import { resolve_host_commands } from '../commands/detectCommands';
import { readDebugContext } from '../debugRuntime';
import { missingFolder, placeOf, type TargetExecutionScope } from '../executionScope';
import { OWN_PROCESS, recordFailedRun } from './failures';
import type { HostRunner } from './hostRunner';
import type { TaskOptions } from './hostTasks';

/** All that is known about a target's last run, task and failure. Nothing is stored. */
export async function host_runner_logs(
  runner: HostRunner,
  scope: TargetExecutionScope,
): Promise<HostRunnerLogs | BackendFailure> {
  const state = await runner.state(scope);
  if (!state.ok) return { ok: false, error: state.error };
  const { running, status, pid, command, exit_code, signal, detected_url, uptime_seconds } = state;
  const options = { target_id: scope.targetId, persist_if_supplemented: false };
  const debug = await readDebugContext(scope.rootDir, options);
  return {
    ok: true,
    ...placeOf(scope),
    runner: { running, status, pid, command, exit_code, signal, detected_url, uptime_seconds },
    log_rel_path: state.log_rel_path,
    log_tail: state.log_tail,
    last_task: state.last_task,
    has_captured_error: debug.ok && debug.has_captured_error,
    debug_context: debug.ok ? debug.context : null,
  };
}

/** The same after the quickest check that the target has, and with the place of a crash when that passes. */
export async function host_runner_diagnose(
  runner: HostRunner,
  scope: TargetExecutionScope,
  { timeout_ms = 90_000, base_env }: Pick<TaskOptions, 'timeout_ms' | 'base_env'> = {},
): Promise<HostRunnerDiagnosis | BackendFailure> {
  const commands = await resolve_host_commands(scope);
  // Without its packages a check can only fail, and its record would take the place of the crash.
  const state = await runner.state(scope);
  const hidesCrash = commands.install_hint !== '' && state.ok && state.status === 'error';
  const kinds = hidesCrash ? [] : (['typecheck', 'build', 'test'] as const);
  const kind = kinds.find((name) => commands[name] !== '');
  const check = kind ? await runner.tasks.run(scope, { kind, timeout_ms, base_env }) : null;
  if (check?.ok ?? true) await locateCrash(runner, scope);
  const logs = await host_runner_logs(runner, scope);
  return logs.ok ? { ...logs, check_ran: check !== null, check_ok: check?.ok ?? true, check } : logs;
}

/** Adds to the record of a crash where it was, also when an earlier backend has seen it. */
async function locateCrash(runner: HostRunner, scope: TargetExecutionScope): Promise<void> {
  // The user may have started the program again during the check.
  const state = await runner.state(scope);
  if (!state.ok || state.running) return;
  const { command } = state;
  const options = { target_id: scope.targetId, persist_if_supplemented: false };
  const debug = await readDebugContext(scope.rootDir, options);
  const { source, signal, exit_code } = (debug.ok && debug.context) || {};
  if (source !== 'host_runner' || !signal) return;
  const found = await runner.findCrash(scope, command);
  if (found) await recordFailedRun(scope, { command, exitCode: Number(exit_code) }, OWN_PROCESS, found);
}

/** Forgets the last failure, task and ended run. The log files stay. */
export async function host_runner_clear_logs(
  runner: HostRunner,
  scope: TargetExecutionScope,
  reason = 'host_panel_clear',
): Promise<HostClearLogsResult | BackendFailure> {
  const missing = missingFolder(scope);
  if (missing) return missing;
  runner.forgetEnded(scope);
  const options = { reason, target_id: scope.targetId, keep_live_app_log: true };
  return { ok: true, ...placeOf(scope), cleaned: await clean_debug_runtime(scope.rootDir, options) };
}
