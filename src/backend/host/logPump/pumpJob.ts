/** What the log pump is to run, and where it writes. All paths are absolute. */
export interface PumpJob {
  log: string;
  /** The most bytes that the log may have. */
  cap: number;
  status: string;
  folder: string;
  /** NODE_OPTIONS of the program. The pump is a Node program too, and would load or wait for what is meant for that one. */
  nodeOptions: string;
  program: string;
  args: string[];
}

export function toArguments({ log, cap, status, folder, nodeOptions, program, args }: PumpJob): string[] {
  return [log, String(cap), status, folder, nodeOptions, program, ...args];
}

export function fromArguments([
  log = '',
  cap = '',
  status = '',
  folder = '',
  nodeOptions = '',
  program = '',
  ...args
]: string[]): PumpJob {
  return { log, cap: Number(cap), status, folder, nodeOptions, program, args };
}
