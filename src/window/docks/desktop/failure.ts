import { textOf } from '../../../shared/jsonValues';
import type { JsonObject } from '../../../shared/settings/records';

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
  output: string;
}

/** The context is a file of the project, which anyone may have written. */
export function failureOf(context: JsonObject | null): CapturedFailure | undefined {
  if (!context) return undefined;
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
    output: textOf(context.app_log_tail) || textOf(context.stderr),
  };
}
