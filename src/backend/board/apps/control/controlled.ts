import type { CommandResult } from '../../../../node/process/commandResult';
import type { UiText } from '../../../../shared/language/authoredText';
import { refuse } from '../../../refusal';
import { type BoardRunner, failureText } from '../../link/boardShell';
import type { BoardRegistry } from '../registry';
import type { BoardAppObservation, TransportState } from '../running/observation';

/** The board as a control action has it to itself. */
export interface ControlledBoard {
  run: BoardRunner;
  registry: BoardRegistry;
  /** Writes the registry back, or ends the action. */
  save(): Promise<void>;
}

/** Beside `ok`, each action tells what belongs to it. */
export interface ControlAnswer {
  ok: boolean;
  error?: UiText;
  action?: string;
  id?: string;
  run_state?: BoardAppObservation['run_state'] | 'exited';
  transport_state?: TransportState;
  pid?: number | null;
  exit_code?: number;
  stdout?: string;
  stderr?: string;
  detail?: string;
  target_bin_path?: string;
  removed_path?: string;
  restored_sha256?: string;
  systemd_unit?: string;
  service_state?: string;
}

/** The output of a command; one that has failed ends the action. */
export function outputOf(result: CommandResult): string {
  return result.rc === 0 ? result.stdout : refuse(failureText(result));
}

/** The digest in what `sha256sum` has printed. */
export const digestIn = (output: string) => output.split(/\s/)[0] ?? '';
