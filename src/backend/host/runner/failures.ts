/*
 * Turns failed runs and failed tasks into debug records for one target. Both exported recorders
 * gather their own facts and pass them to `record`, which adds what identifies the target and
 * project. Their `source` values differ, and locateCrash relies on that: it only supplements a
 * record from `host_runner` that has a signal.
 */
import { basename } from 'node:path';
import type { HostTaskReceipt } from '../../../shared/answers/host';
import { trimmed } from '../../../shared/jsonValues';
import type { DebugFacts } from '../../debug/context/record';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { reasonIn } from '../../debug/failureReason';
import { DEBUG_APP_LOG_FILENAME } from '../../debug/runtime/runtimeFolder';
import { _slugify } from '../../projectModel/projectIds';
import { resolve_host_commands } from '../commands/detectCommands';
import { recordFailure } from '../debugRuntime';
import type { TargetExecutionScope } from '../executionScope';
import { extractHostStackFrames } from '../output/findInOutput';
import { readTargetLog } from '../output/logFiles';
import type { Run } from './run';

/** How messages call a program that the runner itself has started. */
export const OWN_PROCESS = 'Local process';

/** Tells where a command crashes, if that can be found. */
export type CrashFinder = (scope: TargetExecutionScope, command: string) => Promise<DebugFacts | undefined>;

/** Tells agents about a program that has failed, with the end of its log and what else has been `found`. */
export async function recordFailedRun(
  scope: TargetExecutionScope,
  run: Pick<Run, 'command' | 'exitCode' | 'error'>,
  what: string,
  found: DebugFacts = {},
): Promise<void> {
  const { lang } = await resolve_host_commands(scope);
  // A missing log gives empty text and so no frames, but the failure is still recorded.
  const log = await readTargetLog(scope, DEBUG_APP_LOG_FILENAME);
  // A run without an exit code is recorded as 1, and the signal is then derived from that 1 as
  // well.
  const exit_code = run.exitCode ?? 1;
  const signal = _describe_exit_signal(exit_code);
  // `found` is spread last, so what a crash finder knows, such as its own `stack_frames`, replaces
  // what was read from the log.
  await record(scope, {
    source: 'host_runner',
    stage: 'runtime',
    lang,
    command: run.command,
    exit_code,
    signal,
    error: run.error || `${what} exited with code ${exit_code}${signal ? ` (${signal})` : ''}`,
    app_log_tail: log,
    stderr: log,
    stack_frames: extractHostStackFrames(log),
    ...found,
  });
}

/**
 * Kinds other than `test`, a typecheck for example, are filed under the stage `build`. Frames are
 * sought in stderr first, so its lines survive when the limit of 24 cuts the list; the line break
 * keeps the two streams from sharing a line.
 */
export function recordFailedTask(scope: TargetExecutionScope, receipt: HostTaskReceipt, lang: string) {
  const { kind, command, exit_code, stdout, stderr } = receipt;
  return record(scope, {
    source: 'host_task',
    stage: kind === 'test' ? 'test' : 'build',
    lang,
    command,
    exit_code,
    error: reasonIn(receipt).slice(0, 4096) || `${kind} failed with exit code ${exit_code}`,
    stdout,
    stderr,
    stack_frames: extractHostStackFrames(`${stderr}\n${stdout}`),
  });
}

/**
 * The record belongs to `rootDir`, but the project's name and id come from the last part of
 * `workDir`. Facts come last and would override a field of the same name.
 */
function record({ rootDir, workDir, targetId, spec }: TargetExecutionScope, facts: DebugFacts) {
  return recordFailure(rootDir, {
    target_id: targetId,
    target_cwd: trimmed(spec?.cwd),
    project_id: _slugify(basename(workDir)),
    project_name: basename(workDir),
    project_type: 'desktop-app',
    ssh_target: 'local-host-os',
    keep_ui_selection: true,
    keep_screenshot: true,
    ...facts,
  });
}
