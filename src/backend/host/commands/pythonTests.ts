import { join } from 'node:path';
import { whichSync } from '../../../node/process/which';
import { isDir, isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { hasPython, programFolder } from '../../process/pythonEnvironment';
import { textIfReadable } from '../../projectModel/buildFiles/readText';

const TESTS = 'tests';
/** The dock asks every few seconds, and the tests of one project are written alike. */
const MOST_READ = 12;
/** Where pytest is told about a Django project; without that it can test no part of it. */
const PYTEST_SETTINGS = [
  'pytest.ini',
  'pyproject.toml',
  'setup.cfg',
  'tox.ini',
  'conftest.py',
  'tests/conftest.py',
];

/** What Python is given to run the tests of a project; nothing when it has none. */
export function pythonTests(folder: string, environment: string | undefined): string {
  const hasOwn = listFolder(folder).some(({ name }) => /^test_.*\.py$|_test\.py$/.test(name));
  if (!hasOwn && !isDir(join(folder, TESTS))) return '';
  const names = listFolder(join(folder, TESTS)).map(({ name }) => name);
  const read = (file: string) => textIfReadable(join(folder, file));
  const files = names.filter((name) => /^test.*\.py$/.test(name)).slice(0, MOST_READ);
  const use = (module: string) => files.some((name) => read(`${TESTS}/${name}`).includes(module));
  const isForDjango = isFile(join(folder, 'manage.py')) && use('django.test');
  if (isForDjango && !PYTEST_SETTINGS.some((file) => read(file).includes('DJANGO_SETTINGS_MODULE'))) {
    return 'manage.py test';
  }
  if (hasPytest(environment)) return '-m pytest';
  // From above it looks only into packages.
  const isHidden = !hasOwn && !names.includes('__init__.py') && use('unittest');
  return isHidden ? `-m unittest discover -s ${TESTS}` : '-m unittest discover';
}

/** The Python of an environment finds the system's packages only where it was told to. */
function hasPytest(environment: string | undefined): boolean {
  if (!environment || !hasPython(environment)) return Boolean(whichSync('pytest'));
  const own = join(programFolder(environment), 'pytest');
  const settings = textIfReadable(join(environment, 'pyvenv.cfg'));
  const usesSystem = /^include-system-site-packages\s*=\s*true/im.test(settings);
  return [own, `${own}.exe`].some(isFile) || (usesSystem && Boolean(whichSync('pytest')));
}
