import { homedir } from 'node:os';
import { join } from 'node:path';

/** A path with a leading "~" written out. Another user's home ("~name") is left as it is. */
export function expandHome(path: string): string {
  if (path === '~') return homedir();
  return /^~[/\\]/.test(path) ? join(homedir(), path.slice(2)) : path;
}
