/*
 * Starts a built desktop artifact and reports how it went. A native program in mode 'oneshot' is
 * waited for, up to ten seconds; in other modes it is started through the debug runtime and left
 * running after a look one second later. The script of a ts-node-cli project is run once with
 * Node, and other artifacts that are not native give undefined. Both ways share one environment,
 * with Rust backtraces switched on.
 */
import { constants } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { COMMAND_CODES } from '../../../node/process/commandResult';
import { runCommand } from '../../../node/process/runCommand';
import { whichSync } from '../../../node/process/which';
import { errorText } from '../../../shared/errorText';
import { lastCharacters, SHOWN_OF_ENDLESS } from '../../debug/cleanOutput';
import { withCapturableWindow } from '../../host/capturableWindows';
import type { DebugRuntime } from '../../host/debugRuntime';
import { printingLines } from '../../host/printedLines';
import { RUNS_ON } from '../../projectModel/rules/execModes';

export interface DesktopProgram {
  folder: string;
  /** The target's own folder there. */
  workDir: string;
  targetId?: string;
  artifact: string;
  name: string;
  lang: string;
  mode: string;
  /** The artifact is a program that this computer can start itself. */
  native: boolean;
}

/**
 * launched_pid is a number only if the program was still running at the last look; exit_code is
 * then 0 although it has not exited.
 */
export interface RunResult {
  exit_code: number;
  stdout: string;
  stderr: string;
  launched_pid: number | null;
}

/** Runs a built desktop program and answers how it went; nothing for an artifact that is not run here. */
export async function runDesktopProgram(
  program: DesktopProgram,
  debug: DebugRuntime,
): Promise<RunResult | undefined> {
  const { artifact, native, lang, mode } = program;
  if (native && mode !== 'oneshot') return launch(program, debug);
  if (native) return runOnce([artifact], program);
  // Without a node on the path, the executable of this very process runs the script.
  return lang === 'ts-node-cli'
    ? runOnce([whichSync('node') ?? process.execPath, artifact], program)
    : undefined;
}

const environmentOf = (lang: string, artifact: string) =>
  printingLines({ ...process.env, RUST_BACKTRACE: '1' }, lang, artifact);

/** Starts a program that stays, and looks after a second whether it did. */
async function launch(
  { folder, workDir, targetId, artifact, name, lang, mode }: DesktopProgram,
  debug: DebugRuntime,
): Promise<RunResult> {
  try {
    const place = { folder: workDir, project: folder };
    const env = await withCapturableWindow(await environmentOf(lang, artifact), lang, place);
    const program = await debug.startLogged(folder, [artifact], env, targetId);
    // Long enough to catch a program that breaks off while starting; one that fails later is still
    // answered as launched.
    await wait(1000);
    // null means still running. A 0 this early is a clean finish without a pid, and any other code
    // is a failure that brings the log's tail as its stderr.
    const code = program.exitCode();
    const log = await debug.appLogTail(folder);
    if (code === null) {
      const launched = `Launched ${mode} app ${name} (pid ${program.pid}).`;
      return {
        exit_code: 0,
        stdout: log ? `${launched}\n${log}` : launched,
        stderr: '',
        launched_pid: program.pid,
      };
    }
    if (code === 0) {
      const stdout = log || `${name} completed cleanly (exit 0).`;
      return { exit_code: 0, stdout, stderr: '', launched_pid: null };
    }
    const stderr =
      `App exited immediately with code ${code}${inBrackets(debug.exitSignal(code))}.\n${log}`.trim();
    return { exit_code: code, stdout: '', stderr, launched_pid: null };
  } catch (error) {
    // Covers the preparations as well as the start, so the caller gets a failed result instead of
    // an exception.
    const stderr = errorText(error);
    return { exit_code: COMMAND_CODES.failed, stdout: '', stderr, launched_pid: null };
  }
}

async function runOnce(
  argv: string[],
  { folder, lang, artifact, native }: DesktopProgram,
): Promise<RunResult> {
  const env = await environmentOf(lang, artifact);
  const result = await runCommand(argv, { cwd: folder, timeout: 10, env });
  // Both a timeout and too much output leave a text without a natural end, so only its last
  // characters are kept.
  const isEndless = result.timedOut || result.saidTooMuch;
  // An end by signal becomes the negative signal number: SIGSEGV is 11 on Linux, so the code is
  // -11. Without a signal it is rc.
  return {
    exit_code: result.signal ? -constants.signals[result.signal] : result.rc,
    stdout: isEndless ? lastCharacters(result.stdout, SHOWN_OF_ENDLESS) : result.stdout,
    stderr: result.timedOut ? `Execution timed out after 10s.${native ? RUNS_ON : ''}` : result.stderr,
    launched_pid: null,
  };
}

/** " (SIGSEGV)", or nothing when no signal is known. */
export const inBrackets = (signal: string | undefined) => (signal ? ` (${signal})` : '');
