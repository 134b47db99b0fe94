import type { GateCopy } from '../snapshot/readOnlyCopy';

/** A gate that is about to start. */
export interface GateStart {
  executable: string;
  argv: readonly string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  allowNetwork: boolean;
  copy: GateCopy;
}

/** What is started for it: the gate itself, or what fences it in. */
export interface Launch {
  program: string;
  args: readonly string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** It reports on descriptor 3. */
  hasStatusPipe?: true;
  /** It ends the gate, and all that the gate started, when its input ends. */
  endsWithInput?: true;
  /** Tells from how it ended whether the gate never came to run. */
  explain?(end: LaunchEnd): StartFailure | undefined;
}

export interface LaunchEnd {
  exitCode: number | null;
  output: string;
  status: string;
}

export interface StartFailure {
  /** The gate's own fault, such as a mistyped program. */
  launchError?: string;
  /** The sandbox did not come up. */
  sandboxError?: string;
}

export function sandboxFailure(output: string, mode: string): StartFailure {
  return { sandboxError: output.trim().slice(0, 300) || `Sandbox (${mode}) failed to initialize.` };
}
