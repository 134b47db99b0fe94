import type { ExecMode } from '../../../shared/projects/records';
import { STACK_EXEC_MODES, type StackExecModes } from './stacks';

export const BOARD_EXEC_MODES: ReadonlySet<ExecMode> = new Set(['oneshot', 'service']);
export const DESKTOP_EXEC_MODES: ReadonlySet<ExecMode> = new Set(['gui', 'oneshot', 'service']);

/** Follows the word that a program was stopped since it did not end by itself. */
export const RUNS_ON = ' With "mode": "service" in ipc-deploy.json it runs on.';

const USUAL_MODES: readonly ExecMode[] = ['oneshot', 'service'];

/** The modes in which a stack can run on its side, this computer or a board. Never empty. */
export function _allowed_exec_modes(is_desktop: boolean, lang = ''): ExecMode[] {
  const accepted = is_desktop ? DESKTOP_EXEC_MODES : BOARD_EXEC_MODES;
  const modes = (stackModes(lang)?.modes ?? USUAL_MODES).filter((mode) => accepted.has(mode));
  return modes.length > 0 ? modes : [...USUAL_MODES];
}

/** The wanted mode when it is allowed, else the one that fits best. */
export function _normalize_exec_mode(
  mode: string,
  is_desktop: boolean,
  lang = '',
  project_type = '',
): ExecMode {
  const allowed = _allowed_exec_modes(is_desktop, lang);
  const wishes = [
    mode.trim().toLowerCase(),
    stackModes(lang)?.default,
    project_type === 'backend-service' && 'service',
  ];
  for (const wish of wishes) {
    const found = allowed.find((candidate) => candidate === wish);
    if (found) return found;
  }
  return allowed[0] ?? 'oneshot';
}

function stackModes(lang: string): StackExecModes | undefined {
  const id = lang.trim().toLowerCase();
  return Object.hasOwn(STACK_EXEC_MODES, id) ? STACK_EXEC_MODES[id] : undefined;
}
