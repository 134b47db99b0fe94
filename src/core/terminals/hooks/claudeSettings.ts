import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { isPlainObject } from '../../../shared/settings/plainObjects';
import type { AgentHookEventName } from '../monitor/signals/hookEvent';
import { HOOK_EVENTS } from './hookEvents';

const HOOK_TIMEOUT_SECONDS = 5;
const SETTINGS_ARGUMENT = /(?:^|\s)--settings(?:=|\s+)(?:"([^"]*)"|'([^']*)'|(\S+))/;

export interface ClaudeArguments {
  /** The arguments without the settings that were read from them. */
  args: string;
  settings: Record<string, unknown>;
}

/**
 * Takes the user's own settings out of the arguments, so that the hooks can be added to them. Undefined when
 * the launch must stay as it is: it wants no hooks, or its settings cannot be read and would be lost.
 */
export function extractClaudeSettingsArg(args: string, cwd: string): ClaudeArguments | undefined {
  if (/(?:^|\s)--(?:bare|safe-mode)(?=\s|$)/.test(args)) return undefined;
  if (!/(?:^|\s)--settings(?:=|\s)/.test(args)) return { args, settings: {} };
  const found = SETTINGS_ARGUMENT.exec(args);
  if (!found) return undefined;
  const [whole, doubleQuoted, singleQuoted, bare] = found;
  const settings = readSettings((doubleQuoted ?? singleQuoted ?? bare ?? '').trim(), cwd);
  if (!settings) return undefined;
  const rest = [args.slice(0, found.index), args.slice(found.index + whole.length)];
  return {
    args: rest
      .map((part) => part.trim())
      .filter(Boolean)
      .join(' '),
    settings,
  };
}

function readSettings(value: string, cwd: string): Record<string, unknown> | undefined {
  try {
    const text = value.startsWith('{') ? value : readFileSync(resolve(cwd, value), 'utf8');
    const settings: unknown = JSON.parse(text);
    return isPlainObject(settings) ? settings : undefined;
  } catch {
    return undefined;
  }
}

/** The user's settings with one more hook for each event, after the user's own. */
export function withHooks(
  settings: Record<string, unknown>,
  commandFor: (event: AgentHookEventName) => string,
): Record<string, unknown> {
  const hooks = isPlainObject(settings.hooks) ? { ...settings.hooks } : {};
  for (const event of HOOK_EVENTS) {
    const own = hooks[event];
    const command = { type: 'command', command: commandFor(event), timeout: HOOK_TIMEOUT_SECONDS };
    hooks[event] = [...(Array.isArray(own) ? own : []), { hooks: [command] }];
  }
  return { ...settings, hooks };
}
