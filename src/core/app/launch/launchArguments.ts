/*
 * Reads what a launch asks for by command line or environment: a persona, a debugging port, a
 * whole-new start. The two searches rank their sources in opposite order: for the persona an
 * argument beats the variable, for the port the variable beats the arguments.
 */
import { type Environment, readVariable } from '../../../shared/environment';
import { normalizeWorkbenchPersona, type WorkbenchPersona } from '../../../shared/persona';

const PERSONA_FLAGS = new Map<string, WorkbenchPersona>([
  ['--kest-desktop', 'kest-desktop'],
  ['--varnet-desktop', 'kest-desktop'],
  ['--desktop', 'kest-desktop'],
  ['--kest-arm', 'kest-arm'],
  ['--varnet-arm', 'kest-arm'],
  ['--arm', 'kest-arm'],
]);

/** The persona that a launch asks for by an argument or, without one, by the environment. */
export function parseExplicitStartupPersona(
  args: readonly string[],
  environment: Environment,
): WorkbenchPersona | undefined {
  for (const [index, arg] of args.entries()) {
    const flagged = PERSONA_FLAGS.get(arg);
    if (flagged) return flagged;
    // The joined form needs one non-blank character after the equals sign; otherwise the loop goes
    // on to the next argument.
    const named = arg === '--persona' ? args[index + 1] : arg.match(/^--persona=(.*\S.*)$/)?.[1];
    if (named) return normalizeWorkbenchPersona(named);
  }
  const name = readVariable(environment, 'KEST_PERSONA');
  return name ? normalizeWorkbenchPersona(name) : undefined;
}

export function hasWholeNewFlag(environment: Environment, args: readonly string[]): boolean {
  return environment.KEST_WHOLE_NEW?.trim() === '1' || args.some((arg) => arg.trim() === '--whole-new');
}

/** The port's digits as they were written; empty when the launch names none. */
export function parseRemoteDebuggingPort(environment: Environment, args: readonly string[]): string {
  const fromEnvironment = environment.REMOTE_DEBUGGING_PORT?.trim() ?? '';
  if (isPort(fromEnvironment)) return fromEnvironment;
  for (const [index, arg] of args.entries()) {
    const [name, joined] = arg.split('=', 2);
    if (name?.toLowerCase() !== '--remote-debugging-port') continue;
    // An empty joined value stays empty and does not borrow the next argument; an unusable one
    // leaves later arguments their turn.
    const port = joined ?? args[index + 1] ?? '';
    if (isPort(port)) return port;
  }
  return '';
}

function isPort(digits: string): boolean {
  // The number only serves to refuse zero: 09333 passes and keeps its leading zero.
  return /^\d+$/.test(digits) && Number(digits) > 0;
}
