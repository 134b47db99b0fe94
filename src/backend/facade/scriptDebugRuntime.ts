import {
  type CleanOptions,
  clean_debug_runtime as clean,
  type DebugCleanResult,
} from '../debug/context/cleanContext';
import {
  type DebugContextReadResult,
  type DebugSupplements,
  read_or_collect_debug_context as read,
} from '../debug/context/readContext';
import type { BoundedLogProcess } from '../host/boundedLogProcess';
import { _spawn_bounded_log_process as spawn } from '../host/detachedProcesses';

// Scripts give values one after the other and know some options by other names.

export function clean_debug_runtime(
  folder: string,
  request: string | CleanOptions = 'manual',
  keep_live_app_log = false,
): Promise<DebugCleanResult> {
  const options = typeof request === 'string' ? { reason: request } : request;
  return clean(folder, { keep_live_app_log, ...options });
}

type ScriptSupplements = DebugSupplements & { extra_terminal_tail?: string; extra_ui_error?: string };

export function read_or_collect_debug_context(
  folder: string,
  { extra_terminal_tail, extra_ui_error, ...options }: ScriptSupplements = {},
): Promise<DebugContextReadResult> {
  return read(folder, {
    ...options,
    terminal_tail: extra_terminal_tail ?? options.terminal_tail,
    ui_error: extra_ui_error ?? options.ui_error,
  });
}

export function _spawn_bounded_log_process(
  cmd: readonly string[],
  cwd: string,
  env: NodeJS.ProcessEnv,
  log_path: string,
  max_bytes?: number,
): Promise<BoundedLogProcess> {
  return spawn({ cmd, cwd, env, log_path, max_bytes });
}
