import type { CommandResult } from '../../../../node/process/commandResult';
import { isUnacknowledged } from '../../link/boardShell';
import { STILL_RUNNING } from './processScripts';

/** Whether the board's answer is known to have arrived. */
export type TransportState = 'connected' | 'unknown';

/** What the board has confirmed of a start or a stop. */
export interface BoardAppObservation {
  ok: boolean;
  run_state: 'running' | 'stopped' | 'unknown';
  pid: number | null;
  transport_state: TransportState;
  stdout: string;
  stderr: string;
  error?: string;
}

export function parseBoardAppObservation(
  { rc, stdout, stderr }: CommandResult,
  expected: 'running' | 'stopped',
): BoardAppObservation {
  const transport_state: TransportState = isUnacknowledged(rc) ? 'unknown' : 'connected';
  const heard = { transport_state, stdout, stderr };
  const pid = Number(/^KEST_APP_RUNNING ([1-9]\d*)\s*$/m.exec(stdout)?.[1]);
  if (transport_state === 'connected' && Number.isSafeInteger(pid) && pid > 1) {
    const ok = rc === 0 && expected === 'running';
    return { ok, run_state: 'running', pid, ...heard, ...(!ok && { error: stderr || STILL_RUNNING }) };
  }
  if (rc === 0 && expected === 'stopped' && /^KEST_APP_STOPPED\s*$/m.test(stdout)) {
    return { ok: true, run_state: 'stopped', pid: null, ...heard };
  }
  const unconfirmed =
    transport_state === 'unknown'
      ? 'Board transport did not acknowledge the lifecycle result; reconcile target state before retrying.'
      : `Board did not confirm that the target application is ${expected}.`;
  return { ok: false, run_state: 'unknown', pid: null, ...heard, error: stderr || unconfirmed };
}

/** For commands in which a program that is missing on the board is an answer like any other. */
export function transportOf({ rc }: CommandResult): TransportState {
  return rc === 124 || rc === 255 ? 'unknown' : 'connected';
}
