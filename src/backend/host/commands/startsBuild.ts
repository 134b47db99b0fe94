import { join, relative, resolve } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';

/** Where builds put what they make. */
const OUTPUT_FOLDER = /^(target|dist|build|out|\.output)(\/|$)/;
const BUILD_SERVER =
  /\b(run|yarn|pnpm|bun) preview\b|(?<![\w-])((vite|astro|nuxt|vitepress) preview|(next|nuxt) start|(gatsby|docusaurus) serve|(react-router|remix)-serve)\b/;
const FILE_SERVER = /^(serve|http-server|sirv|live-server)$/;
const INTERPRETER = /^(node|nodemon|bun|electron|python3?|java|dotnet)$/;
const OPTION_WITH_VALUE = /^(-r|--require|--import|--loader|--env-file)$/;
/** What may stand before a program's name. */
const PREFIX = /^(\w+=.*|cross-env|env|exec|npx|bunx|-y|--yes)$/;
const SCRIPT = /\.([cm]?js|py)$/i;
/** One script may call the next. */
const MOST_SCRIPTS = 5;

/**
 * Whether a command only starts or serves what a build has made. Without the build there would be nothing, and after an
 * edit the old program. A line that does more than one thing may build by itself.
 */
export function onlyStartsBuild(command: string, folder: string, artifact: string): boolean {
  const { scripts, main } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const lines = linesBehind(command, isJsonObject(scripts) ? scripts : {});
  if (!lines || lines.some((line) => /[|;\n]|&(?!\d)/.test(line))) return false;
  if (BUILD_SERVER.test(lines.join('\n'))) return true;

  const [program = '', ...rest] = wordsOf(lines.at(-1) ?? '');
  const isBuilt = (file: string) => isOutput(file === '.' ? trimmed(main) : file, folder, artifact);
  if (FILE_SERVER.test(program)) return rest.some(isBuilt);
  if (!INTERPRETER.test(program)) return isBuilt(program);
  const file = rest.find((word, at) => !word.startsWith('-') && !OPTION_WITH_VALUE.test(rest[at - 1] ?? ''));
  return file !== undefined && isBuilt(file);
}

/** The command and the scripts of the package that it comes to; nothing when one of them has another run before it. */
function linesBehind(command: string, scripts: Readonly<Record<string, unknown>>): string[] | undefined {
  const lines = [command];
  while (lines.length < MOST_SCRIPTS) {
    const [, runner, name = '', args] =
      /^(npm|yarn|pnpm|bun) (?:run(?:-script)? )?(?:-\S+ )*([\w:.-]+)(.*)$/s.exec(lines.at(-1) ?? '') ?? [];
    if (!runner) break;
    if (trimmed(scripts[`pre${name}`])) return undefined;
    const script = Object.hasOwn(scripts, name) ? trimmed(scripts[name]) : '';
    // Without such a script, these run the program of that name.
    lines.push(script ? script + args : runner === 'npm' ? '' : name + args);
  }
  return lines;
}

function wordsOf(line: string): string[] {
  const words = line.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? [];
  const start = words.findIndex((word) => !PREFIX.test(word));
  return words.slice(start).map((word) => word.replace(/["']/g, ''));
}

function isOutput(file: string, folder: string, artifact: string): boolean {
  const placeOf = (name: string) => relative(folder, resolve(folder, name)).replaceAll('\\', '/');
  if (file === '' || OUTPUT_FOLDER.test(placeOf(file))) return file !== '';
  const isSource = SCRIPT.test(artifact) && !isFile(join(folder, 'tsconfig.json'));
  return artifact !== '' && !isSource && withoutEnding(placeOf(file)) === withoutEnding(placeOf(artifact));
}

/** Node finds a file without it, and so does Windows. */
const withoutEnding = (file: string) => file.replace(/(\/index)?\.([cm]?js|exe)$/i, '');
