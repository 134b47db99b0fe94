import { findOnPathWindows } from '../../../node/process/windowsPath';
import { type CommandPlace, findPythonEnvironment, programFolder } from '../../process/pythonEnvironment';

/** What lies there under the names of Python only opens the Store. */
const STORE = /\\Microsoft\\WindowsApps\\/i;

/** The same for a command of a project, whose own Python comes first. */
export function withProjectPython(command: string, place: CommandPlace): string {
  const environment = findPythonEnvironment(place);
  if (!environment) return withPythonThere(command);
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
