import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { spawnChild } from '../../../node/process/spawnChild';

/**
 * Runs what the user's own settings have Codex run after each turn, since Codex runs only one such program and
 * the application has taken its place. Runs in the hook client.
 */
export function runUsersNotify(profile: string, told: string): void {
  const [program, ...args] = usersNotify(profile);
  if (!program) return;
  // It may ring the terminal's bell, so it keeps the terminal. On Windows it would end with this process.
  const detached = process.platform === 'win32';
  try {
    const options = { stdio: 'ignore', detached, windowsHide: true } as const;
    spawnChild(program, [...args, told], options).on('error', () => {});
  } catch {
    // Codex does not mind either.
  }
}

/** Codex also has settings for a profile, which come first. */
function usersNotify(profile: string): string[] {
  const folder = process.env.CODEX_HOME || join(homedir(), '.codex');
  const files = [...(profile ? [`${profile}.config.toml`] : []), 'config.toml'];
  return files.map((file) => readNotify(join(folder, file))).find(Boolean) ?? [];
}

const LONG_STRINGS = /"""[\s\S]*?"""|'''[\s\S]*?'''/g;
const NOTIFY = /^[ \t]*notify[ \t]*=[ \t]*\[((?:[\s,]|#.*\n|"(?:[^"\\\n]|\\.)*"|'[^'\n]*')*)\]/m;
const WORDS = /#.*|"(?:[^"\\\n]|\\.)*"|'[^'\n]*'/g;

/** The list of that name above the first table. */
function readNotify(file: string): string[] | undefined {
  try {
    const [settings = ''] = readFileSync(file, 'utf8')
      .replace(LONG_STRINGS, "''")
      .split(/^[ \t]*\[/m);
    const words = NOTIFY.exec(settings)?.[1]?.matchAll(WORDS);
    return words && [...words].flatMap(([word]) => (word.startsWith('#') ? [] : textOf(word)));
  } catch {
    return undefined;
  }
}

const textOf = (word: string): string => (word.startsWith("'") ? word.slice(1, -1) : JSON.parse(word));
