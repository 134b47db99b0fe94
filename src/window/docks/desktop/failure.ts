import type { HostRunnerState } from '../../../shared/answers/host';
import { textOf } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';

type Runner = Pick<HostRunnerState, 'command' | 'status' | 'started_at' | 'last_task'>;

/** What the docks show of a debug context. */
export interface CapturedFailure {
  stage: string;
  signal: string;
  crashed: boolean;
  error: string;
  exitCode: number | undefined;
  command: string;
  stackFrames: string[];
  isStale: boolean;
  /** The same command has done well since. */
  isPast: boolean;
  output: string;
}

/** The stage of a context that only holds what the user has handed over. */
const NOTHING_FAILED = 'live_output';

/** The context is a file of the project, which anyone may have written. */
export function failureOf(context: JsonObject | null, runner: Runner | null): CapturedFailure | undefined {
  if (!context || context.stage === NOTHING_FAILED) return undefined;
  const { exit_code, stack_frames } = context;
  return {
    stage: textOf(context.stage),
    signal: textOf(context.signal),
    crashed: context.crashed === true,
    error: textOf(context.error),
    exitCode: typeof exit_code === 'number' ? exit_code : undefined,
    command: textOf(context.command),
    stackFrames: Array.isArray(stack_frames) ? stack_frames.map(textOf) : [],
    isStale: context.stale_since_edit === true,
    isPast: runner !== null && hasDoneWellSince(context, runner),
    output: textOf(context.app_log_tail) || textOf(context.stderr),
  };
}

function hasDoneWellSince({ command, captured_at_epoch }: JsonObject, runner: Runner): boolean {
  const isSince = (time: string | null) => Date.parse(time ?? '') / 1000 > Number(captured_at_epoch);
  const { last_task: check, status, started_at } = runner;
  const hasPassed = check?.ok && check.command === command && isSince(check.finished_at);
  return hasPassed || (status !== 'error' && runner.command === command && isSince(started_at));
}
