import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { searchFolders } from '../../../node/process/childEnvironment';
import { programFolder } from '../../process/pythonEnvironment';

/** What may stand before the program: another folder, or variables. */
const BEFORE_PROGRAM = /^\s*(?:cd (?:'[^']*'|\S+) && |\w+=\S* )+/;

/**
 * The program and arguments that run a command line. A program that is not on PATH may be one that only the user's own
 * shell knows, through its start files. Those would also put other programs before a project's own Python.
 */
export function _inspector_shell_argv(
  command: string,
  env: NodeJS.ProcessEnv,
  platform = process.platform,
): string[] {
  const [program = ''] = command.trim().split(/\s+/);
  return platform === 'win32' || isOnPath(program, env) || isOwnPython(command, env)
    ? plainShellArgv(command, platform)
    : [env.SHELL || '/bin/sh', '-ilc', command];
}

function isOwnPython(command: string, { VIRTUAL_ENV }: NodeJS.ProcessEnv): boolean {
  const [program = ''] = command.replace(BEFORE_PROGRAM, '').split(/\s+/);
  return VIRTUAL_ENV !== undefined && isOnPath(program, { PATH: programFolder(VIRTUAL_ENV) });
}

/** The same through the system's shell, which reads no start files. */
export function plainShellArgv(command: string, platform = process.platform): string[] {
  return platform === 'win32' ? ['cmd.exe', '/d', '/s', '/c', `"${command}"`] : ['/bin/sh', '-c', command];
}

export function isOnPath(word: string, env: NodeJS.ProcessEnv): boolean {
  if (word === '' || word.startsWith('-') || word.includes('\0')) return false;
  if (/[/\\]/.test(word)) return isAbsolute(word) && existsSync(word);
  return searchFolders(env.PATH ?? env.Path).some((folder) => existsSync(join(folder, word)));
}
