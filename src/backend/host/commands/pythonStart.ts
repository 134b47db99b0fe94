import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { ENTRIES } from '../../projectModel/buildFiles/python';
import { declaredStart } from './pythonScript';
import {
  doesSomething,
  imports,
  type PythonSource,
  readPython,
  runScript,
  servesAside,
  startOf,
  startsItself,
} from './pythonSource';

/** The names of the files with which programs begin, and where they lie. */
const USUAL = [...ENTRIES, 'streamlit_app.py', 'wsgi.py', 'manage.py', '__main__.py'];
const PACKAGE = '__init__.py';
const PLACES = ['', 'app', 'src'];

const NO_PROGRAM = /^(test_|setup\.|conftest\.|__)|_test\.py$/;
/** A script whose name begins or ends so changes or sends something once: it is for whoever calls it. */
const ERRAND =
  /^(clean|cleanup|clear|delete|deploy|drop|erase|fix|import|install|migrate|move|post|prune|publish|purge|push|release|remove|rename|reset|restore|seed|send|sync|tweet|uninstall|update|upgrade|upload|wipe)$/i;
/** Among more of them there is no telling which one is the program. */
const MOST_READ = 30;

/**
 * How the program is started to which a file of the folder belongs. That one was found by its name and place alone: it
 * may be a helper, or define a server that only its framework can start.
 */
export function pythonStart(folder: string, own: string): string {
  if (!isFile(join(folder, own))) return '';
  const read = (file: string) => readPython(folder, file);
  const source = read(own);
  const program = servesAside(source) && onlyUser(source);
  if (program) return runScript(program);
  const start = startOf(source);
  if (start && isUsual(source)) return start;

  const usual = isUsual(source) ? [] : usualFiles(folder, own).map(read);
  const beside = filesBeside(folder, own).map(read);
  const isModule = [...usual, ...beside].some((other) => imports(other, own));
  const isProgram = startsItself(source) || (!isModule && (start !== '' || doesSomething(source)));
  const isBeside = ({ file }: PythonSource) => posix.dirname(file) === posix.dirname(own);
  // An import would have taken these, had they been there: somebody has added them since.
  const isLater = (other: PythonSource) =>
    ENTRIES.includes(other.file) || (isBeside(other) && other.file < own);
  const others = usual.filter((other) => !isProgram || !isLater(other));
  return (
    firstStart(others.filter(isBeside)) ||
    start ||
    firstStart(others) ||
    (!doesSomething(source) && declaredStart(folder)) ||
    startOrRun((!isProgram && programBeside(source, beside)) || source)
  );
}

/** How a file is started that somebody has named. */
export function namedPythonStart(folder: string, file: string): string {
  const source = readPython(folder, file);
  return startOf(source, !doesSomething(source)) || runScript(source);
}

const startOrRun = (source: PythonSource) => startOf(source) || runScript(source);

function firstStart(sources: PythonSource[]): string {
  for (const source of sources) {
    const start = startOf(source);
    if (start) return start;
  }
  return '';
}

/** The one script beside a file that imports it. */
function onlyUser({ folder, file }: PythonSource): PythonSource | undefined {
  const [only, ...others] = filesBeside(folder, file)
    .map((other) => readPython(folder, other))
    .filter((other) => imports(other, file) && (startsItself(other) || doesSomething(other)));
  return only && others.length === 0 && !isErrand(only) ? only : undefined;
}

/** The program to which a helper belongs. Of several scripts it is none: some are there to be run only now and then. */
function programBeside(own: PythonSource, beside: PythonSource[]): PythonSource | undefined {
  const active = beside.filter((source) => doesSomething(source) || startOf(source));
  const user = active.find((source) => isUsual(source) && imports(source, own.file));
  const usual = user ?? (doesSomething(own) ? undefined : active.find(isUsual));
  if (usual || isUsual(own)) return usual;
  const isModule = ({ file }: PythonSource) => beside.some((other) => imports(other, file));
  const scripts = active.filter((source) => startsItself(source) || !isModule(source));
  const [only, ...others] = scripts;
  const isPart = only && (startOf(only) || imports(only, own.file));
  return isPart && others.length === 0 && !isErrand(only) ? only : undefined;
}

function isErrand({ file }: PythonSource): boolean {
  const words = posix.basename(file, '.py').split(/[_-]/);
  return [words.at(0), words.at(-1)].some((word = '') => ERRAND.test(word));
}

/** Those beside a file come first. */
function usualFiles(folder: string, own: string): string[] {
  const above = [posix.dirname(own)];
  for (let place = above[0]; place && place !== '.'; above.push(place)) place = posix.dirname(place);
  const files = above
    .flatMap((place) => PLACES.map((name) => posix.join(place, name)))
    .flatMap((place) => [...USUAL, PACKAGE].map((name) => posix.join(place, name)))
    .filter((file) => file !== PACKAGE && file !== own && isFile(join(folder, file)));
  return [...new Set(files)];
}

function filesBeside(folder: string, own: string): string[] {
  const place = posix.dirname(own);
  const files = listFolder(join(folder, place))
    .map(({ name }) => name)
    .filter((name) => name.endsWith('.py') && !NO_PROGRAM.test(name))
    .sort()
    .map((name) => posix.join(place, name))
    .filter((file) => file !== own);
  return files.length > MOST_READ ? [] : files;
}

const isUsual = ({ file }: PythonSource) => USUAL.includes(posix.basename(file));
