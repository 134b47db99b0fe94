import { posix } from 'node:path';
import { uiText } from '../../../shared/language/authoredText';
import { runOnBoard } from '../../board/link/boardShell';
import { shellSingleQuote } from '../../process/quoting';
import { refuse } from '../../refusal';

export interface BoardProgram {
  content: Uint8Array;
  sha256: string;
  /** Where it goes on the board. */
  path: string;
  restoresLeds: boolean;
  /** How long it may run. */
  seconds?: number;
}

export interface BoardRunResult {
  command: string;
  exit_code: number;
  stdout: string;
  stderr: string;
  /** The record by which a starter program proves that it reached the board's hardware. */
  hardware_verification: unknown;
}

const VERIFICATION_PREFIX = 'IPC_LANG_VERIFY_JSON=';

/** Uploads a program to the board, checks that it arrived whole, and runs it there. */
export async function runDirectlyOnBoard(
  sshTarget: string,
  { content, sha256, path, restoresLeds, seconds = 15 }: BoardProgram,
): Promise<BoardRunResult> {
  const staging = `${path}.staging`;
  await upload(sshTarget, content, sha256, staging);
  const command = `mv -f ${shellSingleQuote(staging)} ${shellSingleQuote(path)} && ${shellSingleQuote(path)}${
    restoresLeds ? ' --restore-leds' : ''
  }`;
  const run = await runOnBoard(sshTarget, command, { timeout: seconds });
  const stderr = run.timedOut
    ? `The program ran longer than ${seconds}s and ${await stopOnBoard(sshTarget, path)}.`
    : run.stderr;
  return { command, exit_code: run.rc, stderr, ...splitOutput(run.stdout) };
}

async function upload(
  sshTarget: string,
  content: Uint8Array,
  sha256: string,
  staging: string,
): Promise<void> {
  const [folder, file] = [posix.dirname(staging), staging].map(shellSingleQuote);
  const command = `mkdir -p ${folder} && cat > ${file} && chmod +x ${file} && sha256sum ${file}`;
  const { rc, stdout } = await runOnBoard(sshTarget, command, { timeout: 30, input: content });
  const boardSha256 = stdout.split(/\s/)[0] ?? '';
  if (rc === 0 && boardSha256 === sha256) return;
  await runOnBoard(sshTarget, `rm -f ${file}`, { timeout: 5 });
  refuse(uiText('Target staging SHA-256 mismatch: host={p0}, target={p1}', { p0: sha256, p1: boardSha256 }));
}

/**
 * The end of the connection does not end the program, which would go on driving outputs. It gets the chance to put
 * them back into their safe state first. Answers what became of it.
 */
async function stopOnBoard(sshTarget: string, path: string): Promise<string> {
  const file = shellSingleQuote(path);
  // The shell compares the files itself: a program for each process would take a small board many seconds.
  const signalAll = (signal: string) =>
    `for p in /proc/[0-9]*; do [ "$p/exe" -ef ${file} ] && kill -${signal} "\${p#/proc/}"; done`;
  const command = `${signalAll('TERM')}; sleep 2; ${signalAll('KILL')}; true`;
  const { rc } = await runOnBoard(sshTarget, command, { timeout: 10 });
  return rc === 0 ? 'was stopped on the board' : 'could not be stopped: it may still run on the board';
}

function splitOutput(output: string): Pick<BoardRunResult, 'stdout' | 'hardware_verification'> {
  const lines = output.split(/\r?\n/);
  const verification = lines.findLast((line) => line.startsWith(VERIFICATION_PREFIX));
  const others = lines.filter((line) => !line.startsWith(VERIFICATION_PREFIX));
  return {
    stdout: others.length > 0 ? others.join('\n') : output,
    hardware_verification: verification ? parse(verification.slice(VERIFICATION_PREFIX.length)) : null,
  };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
