import { findOnPathWindows } from '../../../node/process/windowsPath';
import {
  type CommandPlace,
  findPythonEnvironment,
  hasPython,
  programFolder,
} from '../../process/pythonEnvironment';

/** What lies there under the names of Python only opens the Store. */
const STORE = /\\Microsoft\\WindowsApps\\/i;

/** On Windows the name under which a command of a project finds Python: first in the environment that it brings. */
export function withProjectPython(command: string, place: CommandPlace): string {
  return withPythonOf(findPythonEnvironment(place), command);
}

export function withPythonOf(environment: string | undefined, command: string): string {
  if (!environment || !hasPython(environment)) return withPythonThere(command);
  const PATH = programFolder(environment);
  return withPythonThere(command, process.platform, (name) => findOnPathWindows(name, { PATH }));
}

/** On Windows the usual installer brings `python` and `py`, and no `python3`. */
export function withPythonThere(
  command: string,
  platform = process.platform,
  find = (name: string) => findOnPathWindows(name, process.env),
): string {
  if (platform !== 'win32' || !command.includes('python3')) return command;
  const program = ['python3', 'python', 'py'].find((name) => {
    const file = find(name);
    return file !== undefined && !STORE.test(file);
  });
  return command.replace(/(^\s*|&&\s*)python3(?=\s|$)/g, `$1${program ?? 'python3'}`);
}
