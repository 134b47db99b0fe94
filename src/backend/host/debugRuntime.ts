import { join } from 'node:path';
import { DEBUG_RUNTIME_REL_DIR } from '../../shared/projects/defaults';
import { clean_debug_runtime } from '../debug/context/cleanContext';
import { read_or_collect_debug_context } from '../debug/context/readContext';
import { write_debug_context } from '../debug/context/writeContext';
import { _describe_exit_signal } from '../debug/exitCodes';
import { _read_bounded_file_tail } from '../debug/runtime/logTail';
import { DEBUG_APP_LOG_FILENAME } from '../debug/runtime/runtimeFolder';
import { isValidTargetId } from '../projectModel/manifest/targetIds';
import { endProjectProgram, startProjectProgram } from './projectPrograms';

export type DebugRuntime = typeof debugRuntime;

/** Running programs and their failures, as builds and the command line use them. */
export const debugRuntime = {
  writeFailure: async (folder: string, { target_id = '', target_cwd, ...failure }: FailureRecord) => {
    await record(folder, failure);
    if (isValidTargetId(target_id)) await record(folder, { ...failure, target_id, target_cwd });
  },
  readContext: (folder: string) => read_or_collect_debug_context(folder, { persist_if_supplemented: false }),
  clean: async (folder: string, { reason, keepAppLog, target_id = '' }: CleanRequest) => {
    if (isValidTargetId(target_id)) {
      // The log there is not the one of the project's program.
      await clean_debug_runtime(folder, { reason, target_id, keep_live_app_log: true });
    }
    return clean_debug_runtime(folder, { reason, keep_live_app_log: keepAppLog });
  },
  startLogged: async (folder: string, argv: string[], env: NodeJS.ProcessEnv): Promise<LoggedProgram> => {
    const running = await startProjectProgram(folder, argv, env);
    return {
      // On a busy computer it is only known a while after the start.
      get pid() {
        return running.pid;
      },
      exitCode: () => running.poll(),
    };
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

/** What failed is answered too: a project that cannot be written to must not hide it. */
async function record(folder: string, failure: FailureRecord): Promise<void> {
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
