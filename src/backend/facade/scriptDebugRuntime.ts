/*
 * Turns the calls of scripts into those that the working functions expect, by putting values into
 * an options object or into a fixed order. Nothing else happens here: each function passes on the
 * result of the one it wraps, and no state is kept between calls.
 */
import {
  type CleanOptions,
  clean_debug_runtime as clean,
  type DebugCleanResult,
} from '../debug/context/cleanContext';
import type { DebugContextReadResult, DebugSupplements } from '../debug/context/readContext';
import { _read_recent_macos_ips_crash_report as readReport } from '../debug/crashCapture/macCrashReport';
import { _run_native_crash_shim_probe as probe } from '../debug/crashCapture/shimProbe';
import type { BoundedLogProcess } from '../host/boundedLogProcess';
import { readDebugContext as read } from '../host/debugRuntime';
import { _spawn_bounded_log_process as spawn } from '../host/detachedProcesses';

// Scripts give values one after the other and know some options by other names.

export function clean_debug_runtime(
  folder: string,
  request: string | CleanOptions = 'manual',
  keep_live_app_log = false,
): Promise<DebugCleanResult> {
  const options = typeof request === 'string' ? { reason: request } : request;
  // The request is spread last, so a keep_live_app_log of its own wins over the third argument.
  return clean(folder, { keep_live_app_log, ...options });
}

type ScriptSupplements = DebugSupplements & { extra_terminal_tail?: string; extra_ui_error?: string };

export function read_or_collect_debug_context(
  folder: string,
  { extra_terminal_tail, extra_ui_error, ...options }: ScriptSupplements = {},
): Promise<DebugContextReadResult> {
  // Only null and undefined fall through to the plain name: an empty extra_ui_error still replaces
  // ui_error.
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

/** The project's folder and the program's arguments may come in either order. */
export function _run_native_crash_shim_probe(
  bin_path: string,
  second: string | unknown[],
  third?: string | unknown[],
  run_env?: NodeJS.ProcessEnv,
) {
  // The array tells the two apart: ['-v'], '/p' and '/p', ['-v'] both give the folder '/p'.
  // Without an array the program gets no arguments.
  const [folder, args] = Array.isArray(second) ? [third, second] : [second, third];
  return probe(bin_path, String(folder), Array.isArray(args) ? args.map(String) : [], run_env);
}

export function _read_recent_macos_ips_crash_report(
  bin_path: string,
  since: number | { since_epoch?: number; min_mtime?: number; reports_dirs?: string[] } = 0,
  reports_dirs?: string[],
) {
  // In the object form since_epoch goes before min_mtime, and its own reports_dirs before the
  // third argument.
  return typeof since === 'number'
    ? readReport(bin_path, since, reports_dirs)
    : readReport(bin_path, since.since_epoch ?? since.min_mtime, since.reports_dirs ?? reports_dirs);
}
