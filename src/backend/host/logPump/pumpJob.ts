/** What the log pump is to run, and where it writes. All paths are absolute. */
export interface PumpJob {
  log: string;
  /** The most bytes that the log may have. */
  cap: number;
  status: string;
  folder: string;
  program: string;
  args: string[];
}

export function toArguments({ log, cap, status, folder, program, args }: PumpJob): string[] {
  return [log, String(cap), status, folder, program, ...args];
}

export function fromArguments([
  log = '',
  cap = '',
  status = '',
  folder = '',
  program = '',
  ...args
]: string[]): PumpJob {
  return { log, cap: Number(cap), status, folder, program, args };
}
