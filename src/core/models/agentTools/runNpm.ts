import type { AgentInstallProgress } from '../../../shared/agents/agentTools';
import { runTool, type ToolPlace } from './runTool';

const INSTALL_SECONDS = 180;
const GRACE_MS = 5_000;
const KEPT_CHARS = 24_000;

export interface NpmRun {
  /** Null when it was ended, or never began. */
  exitCode: number | null;
  /** The end of what it printed. */
  output: string;
  startFailure?: string;
}

/** One installation. At its time-out everything that it has started ends with it. */
export async function runNpm(
  argv: string[],
  place: ToolPlace,
  report: (stream: AgentInstallProgress['stream'], chunk: string) => void,
): Promise<NpmRun> {
  let output = '';
  const { rc, signal, timedOut, stderr } = await runTool(argv, place, {
    timeout: INSTALL_SECONDS,
    graceMs: GRACE_MS,
    onText: (text, stream) => {
      output = (output + text).slice(-KEPT_CHARS);
      report(stream, text);
    },
  });
  if (timedOut || signal) return { exitCode: null, output: output.trim() };
  // A complaint that the program has not printed is the system's.
  if (stderr && !output) return { exitCode: null, output, startFailure: stderr };
  return { exitCode: rc, output: output.trim() };
}
