/*
 * Turns a request about an LED, a button or the safe state into flags for the board agent, runs
 * the agent and hands back its JSON.
 */
import { isJsonObject, word } from '../../../shared/jsonValues';
import type { JsonValue } from '../../../shared/settings/records';
import { shellSingleQuote } from '../../process/quoting';
import { parseJson } from '../jsonMembers';
import { boardTurn, withBoard } from '../link/boardOperation';
import { TARGET_BOARD_AGENT_BIN } from '../link/boardPaths';
import { runOnBoard } from '../link/boardShell';
import { askAgent } from './agent';

export type Actuation = Partial<Record<'action' | 'led' | 'brightness' | 'button' | 'safe_state', JsonValue>>;

/** Sets an LED, simulates the press of a button, or restores the safe state. The answer is the agent's own. */
export function board_actuate(
  request: Actuation | string = {},
  led?: string,
  brightness?: number,
  button?: string,
) {
  const actuation = typeof request === 'string' ? { action: request, led, brightness, button } : request;
  return withBoard(async ({ ssh_target }) => {
    const command = `${TARGET_BOARD_AGENT_BIN} actuate ${actuationFlags(actuation)}`;
    // askAgent may call this function twice, with an installation in between, so each try takes a
    // turn of its own.
    const { rc, stdout, stderr } = await askAgent(() =>
      boardTurn(() => runOnBoard(ssh_target, command, { timeout: 8 })),
    );
    const { value } = parseJson(stdout);
    // A JSON object is passed on even when the exit code is not 0, as it carries the agent's own
    // reason.
    return isJsonObject(value) ? value : { ok: rc === 0, stdout, error: stderr };
  });
}

/**
 * The safe state goes before everything else in the request, then a button, and whatever remains
 * sets an LED.
 */
export function actuationFlags({ action, led, brightness, button, safe_state }: Actuation): string {
  if (safe_state === true || action === 'safe_state') return '--safe-state';
  if (action === 'simulate_button') return `--simulate-button ${word(button) === 's8' ? 'S8' : 'S7'}`;
  // '128.9' becomes 128, a missing value 255, and text without a leading number 0.
  const level = Number.parseInt(String(brightness ?? 255), 10) || 0;
  return `--led ${shellSingleQuote(led || 'rgb-green')} --brightness ${Math.min(255, Math.max(0, level))}`;
}
