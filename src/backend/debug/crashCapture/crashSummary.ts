import { runCommand } from '../../../node/process/runCommand';

/** Where a program crashed. Empty when a source of frames knows nothing, so that the next one is asked. */
export interface CrashReportSummary {
  /** The innermost first. */
  frames?: string[];
  signal_reason?: string | null;
  raw_output?: string;
  /** Only from the system's crash report. */
  signal?: string | null;
}

const LOOKUP_SECONDS = 3;

/** What a tool says about an address; empty when it is not installed or cannot tell. */
export async function lookUpSymbol(argv: string[], cwd?: string): Promise<string> {
  const { rc, stdout } = await runCommand(argv, { cwd, timeout: LOOKUP_SECONDS });
  return rc === 0 ? stdout : '';
}
