import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { safeRealpath } from '../../git/paths';
import { groupAtKeys, parseTerminalProcesses, TERMINAL_COLUMNS } from '../process/processTable';

const PS_TIMEOUT_S = 5;

const configFolder = () => process.env.CLAUDE_CONFIG_DIR || join(homedir(), '.claude');

/** Where Claude Code keeps its conversations of a folder, which it knows by its real path. */
export function claudeConversations(cwd: string): string {
  return join(configFolder(), 'projects', safeRealpath(cwd).replace(/[^A-Za-z0-9]/g, '-'));
}

/** The file of the conversation in this folder that the Claude Code at a terminal's keys is in, once it has one. */
export async function claudeConversationAtKeys(terminal: number, cwd: string): Promise<string | undefined> {
  if (process.platform === 'win32') return undefined;
  const { stdout } = await runCommand(['ps', '-eo', TERMINAL_COLUMNS], { timeout: PS_TIMEOUT_S });
  const rows = parseTerminalProcesses(stdout);
  const group = groupAtKeys(terminal, rows);
  return rows
    .filter(({ pgid }) => pgid === group)
    .map(({ pid }) => join(claudeConversations(cwd), `${readClaudeSessionId(pid)}.jsonl`))
    .find((file) => existsSync(file));
}

/** Each running Claude Code keeps a note for the others, under the number of its process. */
function readClaudeSessionId(pid: number): unknown {
  try {
    return JSON.parse(readFileSync(join(configFolder(), 'sessions', `${pid}.json`), 'utf8')).sessionId;
  } catch {
    return undefined;
  }
}

/** Whether there is a conversation to go on with; without one `--continue` fails. */
export function canContinueClaude(cwd: string): boolean {
  try {
    return readdirSync(claudeConversations(cwd)).some((file) => file.endsWith('.jsonl'));
  } catch {
    return false;
  }
}
