import { extname } from 'node:path';
import type { CommandResult } from '../../../node/process/commandResult';
import { BUILD_GRACE_MS, type CommandOptions, runCommand, runShell } from '../../../node/process/runCommand';
import { exitCodeFromSpawn } from '../../debug/exitCodes';
import { reasonIn } from '../../debug/failureReason';
import { buildCleanHostEnv } from '../../host/commands/environment';

/** Stands in answers where the board's have its address. */
export const THIS_COMPUTER = 'local-host-os';

const DATA_EXTENSIONS = ['.html', '.json', '.js', '.mjs', '.cjs', '.py', '.rlib'];

/** An artifact that is no program of its own. */
export const isNeverRun = (path: string) => DATA_EXTENSIONS.includes(extname(path).toLowerCase());

export const projectEnvironment = () => buildCleanHostEnv({ RUST_BACKTRACE: '1' });

/** A finished command, its texts trimmed. One that a signal ended has minus the signal's number as its `rc`. */
export interface Finished extends CommandResult {
  /** The error output then says why. */
  notStarted?: boolean;
}

/** Runs a build command. */
export async function runShellCapture(line: string, options: CommandOptions): Promise<Finished> {
  const result = withExitCode(await runShell(line, { ...options, graceMs: BUILD_GRACE_MS }));
  const stderr = result.timedOut ? `Timed out after ${options.timeout}s` : result.stderr.trim();
  return { ...result, stdout: result.stdout.trim(), stderr };
}

export async function runProgram(argv: string[], options: CommandOptions): Promise<Finished> {
  let notStarted = false;
  const result = await runCommand(argv, { ...options, onStartFailure: () => (notStarted = true) });
  return notStarted ? { ...result, rc: 1, notStarted } : withExitCode(result);
}

function withExitCode(result: CommandResult): CommandResult {
  return result.signal ? { ...result, rc: exitCodeFromSpawn(null, result.signal) } : result;
}

export function buildError(build: Finished): string {
  return reasonIn(build) || `Build failed (exit ${build.rc})`;
}
