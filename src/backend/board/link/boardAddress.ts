import { connect } from 'node:net';

/** Where the board is when it has given itself an address. */
export const DEFAULT_FALLBACK_IPV4 = '169.254.45.100';
/** The board's processor tells one of these at its start. */
export const EXPECTED_JTAG_ID = '0x0bb3802f';
export const EXPECTED_SILICON_REV = 'SR1.0';

const SSH_PROBE_FAILURE_TTL_MS = 10_000;
/** A board that has taken the call may need a little longer for its greeting. */
const GREETING_MS = 400;
const _SSH_PROBE_FAILED_AT = new Map<string, number>();

/**
 * Whether an SSH server answers at an address, within so many seconds. One that did not is left alone for a while,
 * unless `looksAgain`.
 */
export async function _tcp_ssh_probe(host: string, timeout = 0.55, looksAgain = false): Promise<boolean> {
  if (!looksAgain && wasMissed(host)) return false;
  const answers = await greetsAsSsh(host, Math.max(150, Math.round(timeout * 1000)));
  if (answers) _SSH_PROBE_FAILED_AT.delete(host);
  else _SSH_PROBE_FAILED_AT.set(host, Date.now());
  return answers;
}

/** Whether the last probe of this address has failed, a moment ago. */
export function wasMissed(host: string): boolean {
  return Date.now() - (_SSH_PROBE_FAILED_AT.get(host) ?? 0) < SSH_PROBE_FAILURE_TTL_MS;
}

/** Somebody has logged in there. */
export function forgetMiss(host: string): void {
  _SSH_PROBE_FAILED_AT.delete(host);
}

function greetsAsSsh(host: string, limit: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect({ host, port: 22, timeout: limit });
    const end = (answers: boolean) => {
      clearTimeout(timer);
      socket.destroy();
      resolve(answers);
    };
    const timer = setTimeout(() => end(false), limit + GREETING_MS);
    socket.once('timeout', () => end(false));
    socket.once('data', (greeting) => end(greeting.includes('SSH-')));
    socket.once('error', () => end(false));
    socket.once('close', () => end(false));
  });
}
