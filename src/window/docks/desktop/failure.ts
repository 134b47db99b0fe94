import type { JsonObject, JsonValue } from '../../../shared/settings/records';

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
    stage: text(context.stage),
    signal: text(context.signal),
    crashed: context.crashed === true,
    error: text(context.error),
    exitCode: typeof exit_code === 'number' ? exit_code : undefined,
    command: text(context.command),
    stackFrames: Array.isArray(stack_frames) ? stack_frames.map(text) : [],
    isStale: context.stale_since_edit === true,
    output: text(context.app_log_tail) || text(context.stderr),
  };
}

const text = (value: JsonValue | undefined) => (typeof value === 'string' ? value : '');
