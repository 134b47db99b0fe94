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
/** What one command of a line holds; "2>&1" does not end it. */
const ONE_COMMAND = /(?:"[^"]*"|'[^']*'|&\d|[^"'&|;\n])+/g;

/**
 * Whether a command only starts or serves what a build has made. Without the build there would be nothing, and after an
 * edit the old program. A line that does more than one thing may build by itself.
 */
export function onlyStartsBuild(command: string, folder: string, artifact: string): boolean {
  const [only = '', ...others] = commandsBehind(command, folder);
  if (others.length > 0) return false;
  const isSource = SCRIPT.test(artifact) && !isFile(join(folder, 'tsconfig.json'));
  return (
    BUILD_SERVER.test(`${command}\n${only}`) ||
    filesStartedBy(only, folder).some((file) => OUTPUT_FOLDER.test(file)) ||
    (!isSource && starts(only, artifact, folder))
  );
}

/** Whether a command starts this file, or serves its folder, whatever else it does. */
export function starts(command: string, artifact: string, folder: string): boolean {
  const files = commandsBehind(command, folder).flatMap((part) => filesStartedBy(part, folder));
  return artifact !== '' && files.map(withoutEnding).includes(withoutEnding(placeIn(folder, artifact)));
}

/** The single commands that a line comes to, behind the scripts of its package. */
function commandsBehind(line: string, folder: string): string[] {
  const { scripts } = readJsonRecord(join(folder, 'package.json')) ?? {};
  const left = new Map(isJsonObject(scripts) ? Object.entries(scripts) : []);
  const take = (name: string) => {
    const script = trimmed(left.get(name));
    left.delete(name);
    return script;
  };
  const follow = (text: string): string[] =>
    (text.match(ONE_COMMAND) ?? []).flatMap((part) => {
      const command = part.trim();
      const [, runner, name = '', args] =
        /^(npm|yarn|pnpm|bun) (?:run(?:-script)? )?(?:-\S+ )*([\w:.-]+)(.*)$/.exec(command) ?? [];
      const script = runner ? take(name) : '';
      if (script) return [...follow(take(`pre${name}`)), ...follow(script + args)];
      // Without such a script, these run the program of that name.
      const isProgram = runner && runner !== 'npm';
      return command ? [isProgram ? name + args : command] : [];
    });
  return follow(line);
}

/** Their places in the folder. A server of files may be given several words; one of them is what it serves. */
function filesStartedBy(command: string, folder: string): string[] {
  const words = command.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? [];
  const start = words.findIndex((word) => !PREFIX.test(word));
  const [program = '', ...rest] = words.slice(start).map((word) => word.replace(/["']/g, ''));
  const values = rest.filter(
    (word, at) => !word.startsWith('-') && !OPTION_WITH_VALUE.test(rest[at - 1] ?? ''),
  );
  const files = FILE_SERVER.test(program)
    ? values
    : INTERPRETER.test(program)
      ? values.slice(0, 1)
      : [program];
  return files.map((file) => placeIn(folder, file === '.' ? mainOf(folder) : file));
}

const mainOf = (folder: string) => trimmed(readJsonRecord(join(folder, 'package.json'))?.main) || 'index.js';
const placeIn = (folder: string, file: string) =>
  relative(folder, resolve(folder, file)).replaceAll('\\', '/');

/** Node finds a file without it, Windows a program, and a browser the page of a folder. */
const withoutEnding = (file: string) => file.replace(/(\/index)?\.([cm]?js|html|exe)$/i, '');
