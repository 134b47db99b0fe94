import { readdirSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** Whether Claude Code has a conversation of this folder to go on with; without one `--continue` fails. */
export function canContinueClaude(cwd: string): boolean {
  const projects = join(process.env.CLAUDE_CONFIG_DIR || join(homedir(), '.claude'), 'projects');
  try {
    const name = realpathSync(cwd).replace(/[^A-Za-z0-9]/g, '-');
    return readdirSync(join(projects, name)).some((file) => file.endsWith('.jsonl'));
  } catch {
    return false;
  }
}
