import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { ENTRIES } from '../../projectModel/buildFiles/python';
import { declaredStart } from './pythonScript';
import {
  doesSomething,
  imports,
  type PythonSource,
  readPython,
  runScript,
  startOf,
  startsItself,
} from './pythonSource';

/** The names of the files with which programs begin, and where they lie. */
const USUAL = [...ENTRIES, 'streamlit_app.py', 'wsgi.py', 'manage.py', '__main__.py'];
const PACKAGE = '__init__.py';
const PLACES = ['', 'app', 'src'];

/**
 * How the program is started to which a file of the folder belongs. That one was found by its name and place alone: it
 * may be a helper, or define a server that only its framework can start. Only a usual name or the project's description
 * tells of another one: any other script may be there to be run only now and then.
 */
export function pythonStart(folder: string, own: string): string {
  if (!isFile(join(folder, own))) return '';
  const source = readPython(folder, own);
  const usual = usualFiles(folder, own).map((file) => readPython(folder, file));
  const isModule = usual.some((other) => imports(other, own));
  const isProgram = startsItself(source) || (!isModule && isActive(source));
  const isBeside = ({ file }: PythonSource) => posix.dirname(file) === posix.dirname(own);
  // An import would have taken these, had they been there: somebody has added them since.
  const isLater = (other: PythonSource) =>
    ENTRIES.includes(other.file) || (isBeside(other) && other.file < own);
  const others = usual.filter((other) => !isProgram || !isLater(other));
  const beside = others.filter(isBeside);
  const isUser = (other: PythonSource) => isActive(other) && (!doesSomething(source) || imports(other, own));
  const likely = isUsual(own) ? [source] : [...beside, source, ...others];
  return (
    likely.map((other) => startOf(other)).find(Boolean) ||
    (!doesSomething(source) && declaredStart(folder)) ||
    startOrRun(beside.find(isUser) ?? source)
  );
}

/** How a file is started that somebody has named. */
export function namedPythonStart(folder: string, file: string): string {
  const source = readPython(folder, file);
  return startOf(source, !doesSomething(source)) || runScript(source);
}

const isActive = (source: PythonSource) => startOf(source) !== '' || doesSomething(source);
const startOrRun = (source: PythonSource) => startOf(source) || runScript(source);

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

const isUsual = (file: string) => USUAL.includes(posix.basename(file));
