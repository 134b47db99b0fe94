import { join } from 'node:path';
import type { OneShotServices } from '../commandLine/oneShot';
import { _spawn_bounded_log_process } from '../host/detachedProcesses';
import type { DebugRuntime } from '../projects/neighbours';
import { clean_debug_runtime } from './context/cleanContext';
import { read_or_collect_debug_context } from './context/readContext';
import { write_debug_context } from './context/writeContext';
import { _describe_exit_signal } from './exitCodes';
import { _read_bounded_file_tail } from './runtime/logTail';
import {
  _ensure_debug_runtime_dir,
  DEBUG_APP_LOG_FILENAME,
  DEBUG_RUNTIME_REL_DIR,
} from './runtime/runtimeFolder';

/** Running programs and their failures, as builds and the command line use them. */
export const debugRuntime: DebugRuntime & OneShotServices['debug'] = {
  // What failed is answered too: a project that cannot be written to must not hide it.
  writeFailure: (folder, failure) =>
    write_debug_context(folder, failure).catch((error: Error) => {
      console.error(`The failure could not be recorded in ${folder}: ${error.message}`);
    }),
  readContext: (folder) => read_or_collect_debug_context(folder, { persist_if_supplemented: false }),
  clean: (folder, { reason, keepAppLog }: { reason: string; keepAppLog?: boolean }) =>
    clean_debug_runtime(folder, { reason, keep_live_app_log: keepAppLog }),
  startLogged: async (folder, argv, env) => {
    const log_path = join(await _ensure_debug_runtime_dir(folder), DEBUG_APP_LOG_FILENAME);
    const running = await _spawn_bounded_log_process({ cmd: argv, cwd: folder, env, log_path });
    return {
      // On a busy computer it is only known a while after the start.
      get pid() {
        return running.pid;
      },
      exitCode: () => running.poll(),
    };
  },
  appLogTail: (folder) =>
    _read_bounded_file_tail(join(folder, DEBUG_RUNTIME_REL_DIR, DEBUG_APP_LOG_FILENAME)),
  exitSignal: _describe_exit_signal,
};
