import { statSync } from 'node:fs';
import { extname, join } from 'node:path';

const DEFAULT_EXTENSIONS = '.COM;.EXE;.BAT;.CMD';

/** The file that Windows would start for a name. */
export function findOnPathWindows(executable: string, env: NodeJS.ProcessEnv): string | undefined {
  const extensions = extname(executable) ? [] : entriesOf(env.PATHEXT ?? DEFAULT_EXTENSIONS);
  const extended = extensions.map((extension) => executable + extension);
  if (/[/\\]/.test(executable)) return [executable, ...extended].find(isFile);
  return entriesOf(env.PATH ?? env.Path ?? '')
    .flatMap((folder) => [...extended, executable].map((name) => join(folder, name)))
    .find(isFile);
}

function entriesOf(list: string): string[] {
  return list
    .split(';')
    .map((entry) => entry.trim().replace(/^"(.*)"$/, '$1'))
    .filter(Boolean);
}

export function isFile(path: string): boolean {
  try {
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
