import { join } from 'node:path';
import { DEBUG_RUNTIME_REL_DIR } from '../../shared/projects/defaults';
import { clean_debug_runtime } from '../debug/context/cleanContext';
import { type DebugSupplements, read_or_collect_debug_context } from '../debug/context/readContext';
import { type DebugWriteRequest, write_debug_context } from '../debug/context/writeContext';
import { _describe_exit_signal } from '../debug/exitCodes';
import { _read_bounded_file_tail } from '../debug/runtime/logTail';
import { DEBUG_APP_LOG_FILENAME, debug_runtime_rel } from '../debug/runtime/runtimeFolder';
import { resolveRealPath } from '../paths/realPath';
import { isValidTargetId } from '../projectModel/manifest/targetIds';
import { isLogInUse } from './detachedProcesses';
import { endProjectProgram, startProjectProgram } from './projectPrograms';

export type DebugRuntime = typeof debugRuntime;

/** Running programs and their failures, as builds and the command line use them. */
export const debugRuntime = {
  writeFailure: async (folder: string, { target_id = '', target_cwd, ...failure }: FailureRecord) => {
    await recordFailure(folder, failure);
    if (isValidTargetId(target_id)) await recordFailure(folder, { ...failure, target_id, target_cwd });
  },
  // The command line does not know what the serving backend runs.
  readContext: (folder: string) =>
    read_or_collect_debug_context(folder, { persist_if_supplemented: false, keep_live_app_log: true }),
  clean: async (folder: string, { reason, keepAppLog, target_id = '' }: CleanRequest) => {
    if (isValidTargetId(target_id)) {
      // The log there is not the one of the project's program.
      await clean_debug_runtime(folder, { reason, target_id, keep_live_app_log: true });
    }
    return clean_debug_runtime(folder, { reason, keep_live_app_log: keepAppLog });
  },
  startLogged: async (
    folder: string,
    argv: string[],
    env: NodeJS.ProcessEnv,
    targetId?: string,
  ): Promise<LoggedProgram> => {
    const running = await startProjectProgram(folder, argv, env, targetId);
    return { pid: running.pid, exitCode: () => running.poll() };
  },
  endProgram: endProjectProgram,
  appLogTail: (folder: string) =>
    _read_bounded_file_tail(join(folder, DEBUG_RUNTIME_REL_DIR, DEBUG_APP_LOG_FILENAME)),
  exitSignal: _describe_exit_signal,
};

interface CleanRequest {
  reason: string;
  keepAppLog?: boolean;
  target_id?: string;
}

/** Reads a debug context. When its record has expired, the log of a program that still runs stays. */
export function readDebugContext(folder: string, supplements: DebugSupplements) {
  const log = join(resolveRealPath(folder), debug_runtime_rel(supplements.target_id), DEBUG_APP_LOG_FILENAME);
  return read_or_collect_debug_context(folder, { keep_live_app_log: isLogInUse(log), ...supplements });
}

/** What failed is answered too: a project that cannot be written to must not hide it. */
export async function recordFailure(folder: string, failure: DebugWriteRequest): Promise<void> {
  await write_debug_context(folder, failure).catch((error: Error) => {
    console.error(`The failure could not be recorded in ${folder}: ${error.message}`);
  });
}

/** What the debug context of a project records about a failure. */
export interface FailureRecord {
  source: 'build_deploy';
  stage: 'build' | 'artifact_check' | 'runtime' | 'target_runtime';
  project_id: string;
  project_name: string;
  project_type: string;
  lang: string;
  command: string;
  exit_code: number;
  error: string;
  stdout?: string;
  stderr?: string;
  signal?: string;
  target_bin_path?: string;
  ssh_target?: string;
  /** The target that was built, and its working folder in the project. */
  target_id?: string;
  target_cwd?: string;
}

/** A program that goes on running after the request that started it, its output kept in a log of limited size. */
export interface LoggedProgram {
  pid: number;
  /** The exit code, once it has ended. */
  exitCode(): number | null;
}
