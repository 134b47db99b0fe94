import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { packageHolder, pythonRun } from '../../projectModel/buildFiles/python';
import { textIfReadable } from '../../projectModel/buildFiles/readText';
import { hostSystem } from '../../projectModel/hostSystem';
import { serverStart } from './pythonServer';

const PACKAGE = '__init__.py';

const DJANGO = 'execute_from_command_line(';
const STREAMLIT = /^(import|from) streamlit\b/m;
const STARTS =
  /^(if\b.*\b__main__\b|while\b|(main|start|serve|sys\.exit|webview\.start|(?!subprocess\.)[\w.()]*\b(run\w*|serve_forever|mainloop|launch|exec_?))\()/m;
/** The same within a "try" or a "with", where servers are prepared too. */
const STARTS_WITHIN =
  /^[ \t]+(while (True|1)\b|(main|(?!subprocess\.)[\w.]+\.(run|serve_forever|mainloop))\()/m;
/** Beside the rest of the program. */
const STARTS_ASIDE = [/\b(Thread|Process)\(/, /\.start\(/];
const SERVES = /\b(app|application|socketio|server|uvicorn)\.run\(|\b(serve|serve_forever)\(/;
/** Less than that: a module may do so too, to prepare itself. */
const DOES_SOMETHING = /^([\w.]+\(|(for|with|try)\b)/m;
/** Comments and long texts, which may begin at the margin of whatever they stand in. Short texts may hold their signs. */
const NO_CODE = /#.*|("""|''')[\s\S]*?\1|("[^"\n]*"|'[^'\n]*')/g;
const DEFINITION = /^(async[ \t]+)?(def|class)\b.*(\r?\n([ \t)].*)?)*/gm;

/** One file of a Python project. */
export interface PythonSource {
  folder: string;
  file: string;
  /** Its code alone. */
  text: string;
}

export function readPython(folder: string, file: string): PythonSource {
  return { folder, file, text: textIfReadable(join(folder, file)).replace(NO_CODE, '$2') };
}

const isPackage = ({ file }: PythonSource) => posix.basename(file) === PACKAGE;
/** A package only prepares itself. */
export const doesSomething = (source: PythonSource) => !isPackage(source) && DOES_SOMETHING.test(source.text);

export function imports({ text }: PythonSource, module: string): boolean {
  const name = posix.basename(module, '.py');
  const lines = text.match(/^[ \t]*(from|import)\s.*/gm) ?? [];
  return lines.some((line) => line.split(/\W+/).includes(name));
}

/**
 * How a file is started that begins something, or defines a server; nothing for any other. A server that it takes from
 * elsewhere may only be what it works with.
 */
export function startOf(source: PythonSource, mayServeTaken = true): string {
  const { folder, file, text } = source;
  const word = hostSystem.word(file);
  if (text.includes(DJANGO)) return `python3 ${word} runserver`;
  // By itself it would open a browser, and first ask for an address to write to.
  if (STREAMLIT.test(text))
    return `python3 -m streamlit run ${word} --server.headless true --server.address localhost`;
  if (!isPackage(source) && startsItself(source)) return runScript(source);
  const holder = holderOf(source);
  const path = posix.relative(holder, isPackage(source) ? posix.dirname(file) : file.replace(/\.py$/, ''));
  return serverStart({ folder, text, holder, name: path.replaceAll('/', '.') }, mayServeTaken);
}

/** Run as a script, the file does more than to prepare or define. */
export function startsItself({ text }: PythonSource): boolean {
  if (STARTS.test(text)) return true;
  const outside = text.replace(DEFINITION, '');
  return (
    STARTS_WITHIN.test(outside) || (STARTS_ASIDE.every((part) => part.test(outside)) && SERVES.test(text))
  );
}

export const runScript = (source: PythonSource) =>
  pythonRun(source.folder, source.file, hostSystem, holderOf(source));

/** The folder from which the file's own imports are found. */
function holderOf({ folder, file, text }: PythonSource): string {
  const place = posix.dirname(file);
  const [top = ''] = place.split('/');
  const imported = [...text.matchAll(/^[ \t]*(?:from|import)\s+([\w.]+)/gm)].map(([, name = '']) => name);
  const isFromTop = imported.some((name) => name.split('.')[0] === top);
  if (isFromTop && !isFile(join(folder, place, `${top}.py`))) return '.';
  const holder = packageHolder(folder, file);
  const isPart = holder === place && imported.some((name) => name.startsWith('.'));
  return isPart ? posix.dirname(place) : holder;
}
