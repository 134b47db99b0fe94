import { join } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isDir, isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { programFolder } from '../../process/pythonEnvironment';
import { textIfReadable } from '../../projectModel/buildFiles/readText';

const TESTS = 'tests';

/** The module that runs the tests of a Python project; nothing when it has none. */
export function pythonTests(folder: string, environment: string | undefined): string {
  const hasOwn = listFolder(folder).some(({ name }) => /^test_.*\.py$|_test\.py$/.test(name));
  if (!hasOwn && !isDir(join(folder, TESTS))) return '';
  if (hasPytest(environment)) return 'pytest';
  const isUnittest = (name: string) =>
    /^test.*\.py$/.test(name) && textIfReadable(join(folder, TESTS, name)).includes('unittest');
  const names = listFolder(join(folder, TESTS)).map(({ name }) => name);
  // From above it looks only into packages.
  const isHidden = !hasOwn && !names.includes('__init__.py') && names.some(isUnittest);
  return isHidden ? `unittest discover -s ${TESTS}` : 'unittest discover';
}

/** The Python of an environment finds the system's packages only where it was told to. */
function hasPytest(environment: string | undefined): boolean {
  if (!environment) return Boolean(whichSync('pytest'));
  const own = join(programFolder(environment), 'pytest');
  const settings = textIfReadable(join(environment, 'pyvenv.cfg'));
  const usesSystem = /^include-system-site-packages\s*=\s*true/im.test(settings);
  return [own, `${own}.exe`].some(isFile) || (usesSystem && Boolean(whichSync('pytest')));
}
