import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { ENTRIES, packageHolder, pythonRun } from '../../projectModel/buildFiles/python';
import { textIfReadable } from '../../projectModel/buildFiles/readText';
import { hostSystem } from '../../projectModel/hostSystem';
import { declaredStart } from './pythonScript';
import { serverStart } from './pythonServer';

/** The names of the files with which programs begin, and where they lie. */
const USUAL = [...ENTRIES, 'streamlit_app.py', 'wsgi.py', 'manage.py', '__main__.py'];
const PACKAGE = '__init__.py';
const PLACES = ['', 'app', 'src'];

const DJANGO = 'execute_from_command_line(';
const STREAMLIT = /^(import|from) streamlit\b/m;
const STARTS =
  /^(if\b.*\b__main__\b|while\b|(main|start|serve|sys\.exit|(?!subprocess\.)[\w.()]*\b(run\w*|serve_forever|mainloop|launch|exec_?))\()/m;
/** Less than that: a module may do so too, to prepare itself. */
const DOES_SOMETHING = /^([\w.]+\(|(for|with|try)\b)/m;

const NO_PROGRAM = /^(test_|setup\.|conftest\.|__)|_test\.py$/;
const MOST_READ = 12;

interface Source {
  folder: string;
  file: string;
  text: string;
}

/**
 * How the program is started to which a file of the folder belongs. That one was found by its name and place alone: it
 * may be a helper, or define a server that only its framework can start.
 */
export function pythonStart(folder: string, own: string): string {
  if (!isFile(join(folder, own))) return '';
  const read = (file: string): Source => ({ folder, file, text: textIfReadable(join(folder, file)) });
  const isMain = isUsual(own);
  const doesSomething = DOES_SOMETHING.test(read(own).text);
  const start =
    firstStart(isMain ? [own] : likelyFiles(folder, own), read) || (!doesSomething && declaredStart(folder));
  if (start) return start;

  const beside = filesBeside(folder, own).filter((file) => !isMain || isUsual(file));
  const users = beside.filter((file) => uses(read(file), own));
  const [program = own] = users;
  const isHelper = !isMain && !doesSomething;
  return firstStart(isHelper ? [...users, ...beside] : users, read) || runScript(read(program));
}

function firstStart(files: string[], read: (file: string) => Source): string {
  for (const file of files) {
    const start = startOf(read(file));
    if (start) return start;
  }
  return '';
}

/** Those beside a file come before it, since many a module can be started to try it out; others behind it. */
function likelyFiles(folder: string, own: string): string[] {
  const above = [posix.dirname(own)];
  for (let place = above[0]; place && place !== '.'; above.push(place)) place = posix.dirname(place);
  const usual = above
    .flatMap((place) => PLACES.map((name) => posix.join(place, name)))
    .flatMap((place) => [...USUAL, PACKAGE].map((name) => posix.join(place, name)))
    .filter((file) => file !== PACKAGE && isFile(join(folder, file)));
  const isBeside = (file: string) => posix.dirname(file) === posix.dirname(own);
  return [...new Set([...usual.filter(isBeside), own, ...usual])];
}

function filesBeside(folder: string, own: string): string[] {
  const place = posix.dirname(own);
  return listFolder(join(folder, place))
    .map(({ name }) => name)
    .filter((name) => name.endsWith('.py') && !NO_PROGRAM.test(name))
    .sort()
    .slice(0, MOST_READ)
    .map((name) => posix.join(place, name));
}

/** Whether a script takes something from a module, and does more than to define. */
function uses({ text }: Source, module: string): boolean {
  const name = posix.basename(module, '.py');
  const imports = text.match(/^[ \t]*(from|import)\s.*/gm) ?? [];
  return DOES_SOMETHING.test(text) && imports.some((line) => line.split(/\W+/).includes(name));
}

const isUsual = (file: string) => USUAL.includes(posix.basename(file));
const isPackage = (file: string) => posix.basename(file) === PACKAGE;

function startOf(source: Source): string {
  const { folder, file, text } = source;
  const word = hostSystem.word(file);
  if (text.includes(DJANGO)) return `python3 ${word} runserver`;
  // By itself it would open a browser, and first ask for an address to write to.
  if (STREAMLIT.test(text))
    return `python3 -m streamlit run ${word} --server.headless true --server.address localhost`;
  if (!isPackage(file) && STARTS.test(text)) return runScript(source);
  const holder = holderOf(source);
  const path = posix.relative(holder, isPackage(file) ? posix.dirname(file) : file.replace(/\.py$/, ''));
  return serverStart({ folder, text, holder, name: path.replaceAll('/', '.') });
}

const runScript = (source: Source) => pythonRun(source.folder, source.file, hostSystem, holderOf(source));

/** The folder from which the file's own imports are found. */
function holderOf({ folder, file, text }: Source): string {
  const place = posix.dirname(file);
  const [top = ''] = place.split('/');
  const imported = [...text.matchAll(/^[ \t]*(?:from|import)\s+([\w.]+)/gm)].map(([, name = '']) => name);
  const isFromTop = imported.some((name) => name.split('.')[0] === top);
  if (isFromTop && !isFile(join(folder, place, `${top}.py`))) return '.';
  const holder = packageHolder(folder, file);
  const isPart = holder === place && imported.some((name) => name.startsWith('.'));
  return isPart ? posix.dirname(place) : holder;
}
