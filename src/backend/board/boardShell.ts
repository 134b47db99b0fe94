import type { CommandResult } from '../process/commandResult';
import { runCommand } from '../process/runCommand';

/** The board's image knows only older keys, and nobody is there to answer a question. */
export const SSH_BASE_OPTS = [
  'HostKeyAlgorithms=+ssh-rsa',
  'PubkeyAcceptedAlgorithms=+ssh-rsa',
  'StrictHostKeyChecking=accept-new',
  'ConnectTimeout=4',
  'BatchMode=yes',
].flatMap((option) => ['-o', option]);

/** Runs a command text in the board's shell. Every value in it must have gone through `shellSingleQuote`. */
export function runOnBoard(
  sshTarget: string,
  command: string,
  options: { timeout: number; input?: Uint8Array },
): Promise<CommandResult> {
  return runCommand(['ssh', ...SSH_BASE_OPTS, '--', `root@${sshTarget}`, command], options);
}
