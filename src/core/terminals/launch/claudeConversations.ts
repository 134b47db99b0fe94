import { readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { safeRealpath } from '../../git/paths';

/** Where Claude Code keeps its conversations of a folder, which it knows by its real path. */
export function claudeConversations(cwd: string): string {
  const configFolder = process.env.CLAUDE_CONFIG_DIR || join(homedir(), '.claude');
  return join(configFolder, 'projects', safeRealpath(cwd).replace(/[^A-Za-z0-9]/g, '-'));
}

/** Whether there is a conversation to go on with; without one `--continue` fails. */
export function canContinueClaude(cwd: string): boolean {
  try {
    return readdirSync(claudeConversations(cwd)).some((file) => file.endsWith('.jsonl'));
  } catch {
    return false;
  }
}
