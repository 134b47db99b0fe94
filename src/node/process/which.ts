import { accessSync, constants, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { searchFolders } from './childEnvironment';

/** The absolute path of an executable, looked up as a shell would, but never in relative folders. */
export function whichSync(command: string, searchPath = process.env.PATH): string | undefined {
  if (command === '' || command.startsWith('-') || command.includes('\0')) return undefined;
  if (/[/\\]/.test(command)) {
    const file = resolve(command);
    return isExecutableFile(file) ? file : undefined;
  }
  return [...new Set(searchFolders(searchPath))]
    .flatMap((folder) => executableExtensions().map((extension) => join(folder, command + extension)))
    .find(isExecutableFile);
}

function executableExtensions(): string[] {
  return process.platform === 'win32' ? (process.env.PATHEXT || '.EXE;.CMD;.BAT;.COM').split(';') : [''];
}

function isExecutableFile(path: string): boolean {
  try {
    if (!statSync(path).isFile()) return false;
    if (process.platform !== 'win32') accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
