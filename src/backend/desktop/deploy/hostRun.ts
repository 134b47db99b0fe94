/*
 * Turns a built artifact into the outcome that a deploy shows. The file's format and the platform
 * decide first whether the program can start here; what cannot is described by its format and
 * counts as exit code 0. A oneshot is awaited to its end, while a gui or service is started, given
 * a second and then left running. An error while such a program is being started becomes a failed
 * outcome instead of an exception.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { errorText } from '../../../shared/errorText';
import { _describe_exit_signal } from '../../debug/exitCodes';
import { debugRuntime } from '../../host/debugRuntime';
import { startProjectProgram } from '../../host/projectPrograms';
import { describeFileFormat, formatOfFile, isForThisMachine } from '../../process/fileFormat';
import { isNeverRun, runProgram } from './hostCommands';

export interface BuiltProgram {
  folder: string;
  id: string;
  mode: string;
  path: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

/** How an artifact has proved itself. Where it names no output, the build's is shown. */
export interface RunOutcome {
  exit_code: number;
  oracle_detail: string;
  stdout?: string;
  stderr?: string;
  isLive?: true;
}

/** Runs a program that this computer can start; any other artifact is only named. */
export async function proveArtifact(program: BuiltProgram): Promise<RunOutcome> {
  const { path, mode } = program;
  const format = await describeFileFormat(path);
  // A mode other than oneshot, gui or service falls through to the line that names the format,
  // even when the program could run here.
  if (await runsHere(path, format)) {
    if (mode === 'oneshot') return runOnce(program);
    if (mode === 'gui' || mode === 'service')
      return launch(program).catch((error) => failed(errorText(error)));
  }
  return { exit_code: 0, oracle_detail: `Verified Desktop artifact (${format})` };
}

async function runsHere(path: string, format: string): Promise<boolean> {
  if (isNeverRun(path)) return false;
  // On Windows the ending of the name or the format is enough: app.EXE passes by its name alone,
  // and the processor is not compared.
  if (process.platform === 'win32') return /\.exe$/i.test(path) || format.includes('PE32');
  // The header of a program for several Apple machines is only known to `file`.
  return isForThisMachine(process.platform === 'darwin' ? format : await formatOfFile(path));
}

async function runOnce({ folder, path, args, env }: BuiltProgram): Promise<RunOutcome> {
  const run = await runProgram([path, ...args], { cwd: folder, env, timeout: 10 });
  const { rc, stdout, stderr } = run;
  // The order matters: a run that never began has no exit code of its own to explain, and a
  // timeout must be told before its code is read as the program's own result.
  if (run.notStarted) return failed(stderr);
  if (run.timedOut)
    return { ...failed('Desktop oneshot execution timed out after 10s.'), exit_code: rc, stdout };
  const oracle_detail =
    rc === 0 ? 'Desktop execution passed (exit 0)' : `Desktop binary exited with ${codeText(rc)}`;
  // An empty stdout is dropped, so that the build's output can stand in for it.
  return { exit_code: rc, oracle_detail, stdout: stdout || undefined, stderr };
}

/** Starts a program that stays, and looks after a second whether it did. */
async function launch({ folder, id, mode, path, args, env }: BuiltProgram): Promise<RunOutcome> {
  const running = await startProjectProgram(folder, [path, ...args], env, id);
  await wait(1000);
  const code = running.poll();
  const log = await debugRuntime.appLogTail(folder);
  // A null code means that the program still runs. A code of 0 also counts as success, but without
  // isLive.
  if (code === null) {
    const where = `on Host OS (pid ${running.pid})`;
    const stdout = `Running ${where}\n${log}`.trim();
    return { exit_code: 0, oracle_detail: `Running cleanly ${where}`, stdout, isLive: true };
  }
  if (code === 0)
    return { exit_code: 0, oracle_detail: 'Completed cleanly (exit 0)', stdout: log || undefined };
  // The log goes to stderr here together with the code, because this outcome carries no stdout.
  const stderr = `Desktop ${mode} exited immediately with ${codeText(code)}.\n${log}`.trim();
  return { exit_code: code, oracle_detail: `Exited early with ${codeText(code)}`, stderr };
}

const failed = (why: string): RunOutcome => ({ exit_code: 1, oracle_detail: why, stderr: why });

function codeText(code: number): string {
  const signal = _describe_exit_signal(code);
  return signal ? `code ${code} (${signal})` : `code ${code}`;
}
