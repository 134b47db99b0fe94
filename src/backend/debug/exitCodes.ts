import { constants } from 'node:os';

/** How a program ended, as one number: its status, or minus the number of the signal that ended it. */
export function exitCodeFromSpawn(status: number | null, signal: string | null): number {
  if (status !== null) return status;
  if (signal === null) return 1;
  const number = Object.entries(constants.signals).find(([name]) => name === signal)?.[1];
  return -(number || constants.signals.SIGKILL);
}

export { exitCodeFromSpawn as _exit_code_from_spawn };

/** Signals by their numbers on Linux and on macOS; the two differ in SIGBUS. */
const EXIT_SIGNAL_MAP = new Map([
  [4, 'SIGILL'],
  [6, 'SIGABRT'],
  [7, 'SIGBUS'],
  [8, 'SIGFPE'],
  [9, 'SIGKILL'],
  [10, 'SIGBUS'],
  [11, 'SIGSEGV'],
  [13, 'SIGPIPE'],
  [15, 'SIGTERM'],
]);

/** The signal behind an exit code. Shells tell it as 128 and its number. */
export function _describe_exit_signal(returncode: number | null | undefined): string | undefined {
  if (!returncode) return undefined;
  if (returncode < 0) return EXIT_SIGNAL_MAP.get(-returncode) ?? `SIG${-returncode}`;
  return returncode > 128 ? EXIT_SIGNAL_MAP.get(returncode - 128) : undefined;
}
