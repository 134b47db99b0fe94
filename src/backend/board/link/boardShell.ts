import type { CommandResult } from '../../../node/process/commandResult';
import {
  type BytesResult,
  type CommandOptions,
  runCommand,
  runForBytes,
} from '../../../node/process/runCommand';
import { whichSync } from '../../../node/process/which';
import { backendState } from '../../context';

/**
 * The board's image knows only older keys, and nobody is there to answer a question. What ssh remarks, also about the
 * forwardings of the user's own settings, would stand among the words of the board. By itself it would wait on a cut
 * link for as long as the command may take.
 */
export const SSH_BASE_OPTS = [
  'HostKeyAlgorithms=+ssh-rsa',
  'PubkeyAcceptedAlgorithms=+ssh-rsa',
  'StrictHostKeyChecking=accept-new',
  'ConnectTimeout=4',
  'BatchMode=yes',
  'LogLevel=ERROR',
  'ClearAllForwardings=yes',
  'ForwardX11=no',
  'ServerAliveInterval=5',
  'ServerAliveCountMax=2',
].flatMap((option) => ['-o', option]);

/**
 * Runs a command text in the board's shell. Every value in it must have gone through `shellSingleQuote`. After the codes
 * 124, 127 and 255 nobody knows whether the command has done its work.
 */
export function runOnBoard(
  sshTarget: string,
  command: string,
  options: { timeout: number; input?: Uint8Array },
): Promise<CommandResult> {
  return run_cmd(sshCommand(sshTarget, command), options);
}

/** Runs a command text on one board, within so many seconds. */
export type BoardRunner = (command: string, timeout: number, input?: Uint8Array) => Promise<CommandResult>;

export function runnerFor(sshTarget: string): BoardRunner {
  return (command, timeout, input) => runOnBoard(sshTarget, command, { timeout, input });
}

/** What a command that has failed says about it. */
export const failureText = ({ rc, stdout, stderr }: CommandResult) => stderr || stdout || `Exit code ${rc}`;

/** The words that run a command text on the board, for whoever needs its output as bytes or other options. */
export function sshCommand(sshTarget: string, command: string, options = SSH_BASE_OPTS): string[] {
  return ['ssh', ...options, '--', `root@${sshTarget}`, command];
}

/** Whether a command with this status may or may not have done its work. */
export const isUnacknowledged = (rc: number) => rc === 124 || rc === 127 || rc === 255;

/** Runs a program on this computer for the board link: from the resources root, unless another folder is named. */
export function run_cmd(cmd: readonly string[], options: CommandOptions = {}): Promise<CommandResult> {
  return runCommand(cmd, { ...options, cwd: options.cwd || backendState.ROOT });
}

/**
 * What a tool prints that only some systems have; nothing when it is missing. Polls ask for these, and the
 * attempt to start a missing one holds the event loop as long as a real start: on a busy computer 50 ms.
 */
export async function outputIfInstalled(
  [tool = '', ...args]: readonly string[],
  timeout: number,
): Promise<string> {
  if (!whichSync(tool)) return '';
  return (await run_cmd([tool, ...args], { timeout })).stdout;
}

/** Runs a program with bytes in both directions. */
export function runBinaryPipe(
  cmd: readonly string[],
  inputBuf: Uint8Array,
  timeoutSec = 30,
): Promise<BytesResult> {
  return runForBytes(cmd, { input: inputBuf, timeout: timeoutSec, cwd: backendState.ROOT });
}
