import { basename } from 'node:path';
import { uiText } from '../../../shared/language/authoredText';
import { reasonAgainst } from '../../board/apps/owner';
import { ownerOf } from '../../board/apps/projectIdentity';
import { _load_target_registry } from '../../board/apps/registry';
import {
  MARK_FUNCTIONS,
  MARKED,
  markOf,
  PROCESS_FUNCTIONS,
  SAFE_STATE,
} from '../../board/apps/running/processScripts';
import { runToItsEnd } from '../../board/apps/running/toItsEnd';
import { aloneOnBoard } from '../../board/link/boardLock';
import { runnerFor, runOnBoard } from '../../board/link/boardShell';
import { uploadStaged } from '../../board/link/upload';
import { splitVerification } from '../../board/toolchains/verificationRecord';
import { shellSingleQuote } from '../../process/quoting';
import { RUNS_ON } from '../../projectModel/rules/execModes';
import { refuse } from '../../refusal';

export interface BoardProgram {
  content: Uint8Array;
  /** Where it goes on the board. */
  path: string;
  restoresLeds: boolean;
  /** The folder of the project that has chosen the path itself, where another's program may lie. */
  chosenBy?: string;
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

/** Uploads a program to the board, checks that it arrived whole, and runs it there. */
export function runDirectlyOnBoard(
  sshTarget: string,
  { content, path, restoresLeds, chosenBy, seconds = 15 }: BoardProgram,
): Promise<BoardRunResult> {
  const work = { name: `run of ${basename(path)}`, seconds: 120 };
  return aloneOnBoard(sshTarget, work, async () => {
    if (chosenBy) {
      const registry = await _load_target_registry(sshTarget);
      const reason = await reasonAgainst({ binary: path }, await ownerOf(chosenBy), registry);
      if (reason) refuse(reason);
    }
    const staging = `${path}.staging`;
    const {
      ok,
      hostSha256: p0,
      boardSha256: p1,
    } = await uploadStaged(sshTarget, content, staging, { executable: true });
    if (!ok) refuse(uiText('Target staging SHA-256 mismatch: host={p0}, target={p1}', { p0, p1 }));
    const [staged, file] = [staging, path].map(shellSingleQuote);
    const [first, program] = [`mv -f ${staged} ${file}`, `${file}${restoresLeds ? ' --restore-leds' : ''}`];
    const command = `${first} && ${program}`;
    const steps = {
      first: `mark=${shellSingleQuote(markOf('', path))}\n${first} || exit`,
      program: `${MARKED} ${program}`,
    };
    const run = await runToItsEnd(steps, seconds, runnerFor(sshTarget));
    const stderr =
      run.timedOut && !run.hasEnded
        ? `The program ran longer than ${seconds}s and ${await stopOnBoard(sshTarget, path)}`
        : run.stderr;
    const { stdout, hardware_verification } = splitVerification(run.stdout);
    return { command, exit_code: run.rc, stderr, stdout: stdout || run.stdout, hardware_verification };
  });
}

/**
 * The end of the connection does not end the program, which would go on driving outputs. It gets the chance to put
 * them back into their safe state first. Answers what became of it.
 */
async function stopOnBoard(sshTarget: string, path: string): Promise<string> {
  const script = `${PROCESS_FUNCTIONS}${MARK_FUNCTIONS}
mark=${shellSingleQuote(markOf('', path))}
allow 300
end_marked || { signal=KILL; allow 30; end_marked; }
status=$?
${SAFE_STATE}
exit "$status"`;
  const { rc } = await runOnBoard(sshTarget, script, { timeout: 55 });
  return rc === 0
    ? `was stopped on the board.${RUNS_ON}`
    : 'could not be stopped: it may still run on the board.';
}
