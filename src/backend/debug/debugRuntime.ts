import { join } from 'node:path';
import type { OneShotServices } from '../commandLine/oneShot';
import { endProjectProgram, startProjectProgram } from '../host/projectPrograms';
import { isValidTargetId } from '../model/manifest/targetIds';
import type { DebugRuntime, FailureRecord } from '../projects/neighbours';
import { clean_debug_runtime } from './context/cleanContext';
import { read_or_collect_debug_context } from './context/readContext';
import { write_debug_context } from './context/writeContext';
import { _describe_exit_signal } from './exitCodes';
import { _read_bounded_file_tail } from './runtime/logTail';
import { DEBUG_APP_LOG_FILENAME, DEBUG_RUNTIME_REL_DIR } from './runtime/runtimeFolder';

/** Running programs and their failures, as builds and the command line use them. */
export const debugRuntime: DebugRuntime & OneShotServices['debug'] = {
  writeFailure: async (folder, { target_id = '', target_cwd, ...failure }) => {
    await record(folder, failure);
    if (isValidTargetId(target_id)) await record(folder, { ...failure, target_id, target_cwd });
  },
  readContext: (folder) => read_or_collect_debug_context(folder, { persist_if_supplemented: false }),
  clean: async (folder, { reason, keepAppLog, target_id = '' }: CleanRequest) => {
    if (isValidTargetId(target_id)) {
      // The log there is not the one of the project's program.
      await clean_debug_runtime(folder, { reason, target_id, keep_live_app_log: true });
    }
    return clean_debug_runtime(folder, { reason, keep_live_app_log: keepAppLog });
  },
  startLogged: async (folder, argv, env) => {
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
  appLogTail: (folder) =>
    _read_bounded_file_tail(join(folder, DEBUG_RUNTIME_REL_DIR, DEBUG_APP_LOG_FILENAME)),
  exitSignal: _describe_exit_signal,
};

type CleanRequest = Parameters<DebugRuntime['clean']>[1];

/** What failed is answered too: a project that cannot be written to must not hide it. */
async function record(folder: string, failure: FailureRecord): Promise<void> {
  await write_debug_context(folder, failure).catch((error: Error) => {
    console.error(`The failure could not be recorded in ${folder}: ${error.message}`);
  });
}
