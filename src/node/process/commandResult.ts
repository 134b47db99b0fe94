/** A finished child process. */
export interface CommandResult {
  /** The exit status, or one of `COMMAND_CODES`. */
  rc: number;
  stdout: string;
  stderr: string;
  /** The signal that ended it, if one did that did not come from here. */
  signal?: NodeJS.Signals;
  /** It was ended at the time-out; a program may also answer that code itself. */
  timedOut?: boolean;
  /** It was ended because it wrote more than it may. */
  saidTooMuch?: boolean;
}

export const COMMAND_CODES = {
  /** Refused, not started, too much output, or ended in an unknown way. */
  failed: 1,
  timedOut: 124,
  notFound: 127,
  /** A program ended by a signal, whichever it was. */
  signalled: 137,
  /** A shell ended by a signal. */
  shellSignalled: -9,
} as const;
