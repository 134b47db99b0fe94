import { dirname, join } from 'node:path';
import { isInside } from '../paths/containment';
import { isFile } from '../paths/fileTests';
import { withProgramsOf } from './searchPath';

const NAMES = ['.venv', 'venv', 'env'];
/** These look for the environment themselves, and take an activated one for it. */
const CHOOSES_ITSELF = /\b(poetry|pipenv|pdm|hatch|uv|conda|mamba) run\b/;

/** Where a command of a project runs. */
export interface CommandPlace {
  folder: string;
  project: string;
  command?: string;
}

/** The Python environment that lies in a folder of a project, or in the nearest one above it there. */
export function findPythonEnvironment({ folder, project }: CommandPlace): string | undefined {
  const own = NAMES.map((name) => join(folder, name)).find((path) => isFile(join(path, 'pyvenv.cfg')));
  if (own || folder === project || !isInside(project, folder)) return own;
  return findPythonEnvironment({ folder: dirname(folder), project });
}

/** One that was made on another computer, or for another system, has none that runs here. */
export function hasPython(environment: string): boolean {
  return ['python', 'python3', 'python.exe'].some((name) => isFile(join(programFolder(environment), name)));
}

export function programFolder(environment: string): string {
  return join(environment, process.platform === 'win32' ? 'Scripts' : 'bin');
}

/** The environment of a command after the project's own Python environment has been activated. */
export function withPythonEnvironment(
  env: NodeJS.ProcessEnv,
  { folder, project, command = '' }: CommandPlace,
): NodeJS.ProcessEnv {
  const found = CHOOSES_ITSELF.test(command) ? undefined : findPythonEnvironment({ folder, project });
  if (!found) return env;
  const { PYTHONHOME, ...others } = env;
  return { ...withProgramsOf(programFolder(found), others), VIRTUAL_ENV: found };
}
