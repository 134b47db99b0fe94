import { basename, dirname, join, relative, resolve } from 'node:path';
import { runCommand } from '../../../node/process/runCommand';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import { rememberPerFile } from '../../paths/fileMemory';
import { isDir, isFile } from '../../paths/fileTests';
import { readJsonRecord } from '../../paths/jsonRecords';
import { resolveRealPath } from '../../paths/realPath';

/** Where builds put what they make, also those of a part of the project. */
export const OUTPUT_FOLDER = /^(?!\.\.\/|node_modules\/)(.*\/)?(target|dist|build|out|\.output|\.next)(\/|$)/;
/** Where tools that somebody has written may lie too. */
const SHARED_FOLDER = /(^|\/)build\//;
const BUILD_SERVER =
  /\b(run|yarn|pnpm|bun) preview\b|(?<![\w-])((vite|astro|nuxt|vitepress) preview|(next|nuxt|vinxi|waku) start|(gatsby|docusaurus) serve|(react-router|remix)-serve)\b/;
const FILE_SERVER = /^(serve|http-server|sirv|sirv-cli|live-server)(@.*)?$/;
const INTERPRETER = /^(node|nodemon|bun|electron|python3?|java|dotnet)$/;
const OPTION_WITH_VALUE = /^(-r|--require|--import|--loader|--env-file)$/;
/** What may stand before a program's name. */
const PREFIX = /^(\w+=.*|cross-env|env|exec|npx|bunx|-y|--yes)$/;
const SCRIPT = /\.([cm]?js|py)$/i;
const RUNS_SCRIPT = /^(npm|yarn|pnpm|bun) (?:run(?:-script)? )?(?:-\S+ )*([\w:.-]+)(.*)$/;
/** How a package manager is told that it is another package's script. */
const MEMBER = / (?:-w|--workspace|--prefix|-F|--filter|-C|--cwd|workspace)[ =](\S+)/;
/** The option with which builds are told where to put what they make. */
const WRITES_TO = /\s(?:-[do]|--out[\w-]*)[= ]["']?([\w./][\w./-]*)/g;
/** What one command of a line holds; "2>&1" does not end it. */
const ONE_COMMAND = /(?:"[^"]*"|'[^']*'|&\d|[^"'&|;\n])+/g;

/**
 * Whether a command only starts or serves what a build has made. Without the build there would be nothing, and after an
 * edit the old program. A line that does more than one thing may build by itself.
 */
export async function onlyStartsBuild(
  command: string,
  folder: string,
  { artifact, lang, build }: { artifact: string; lang: string; build: string },
): Promise<boolean> {
  const [only, ...others] = commandsBehind(command, folder);
  if (!only || others.length > 0) return false;
  const files = filesStartedBy(only, folder);
  const isSource = SCRIPT.test(artifact) && !isFile(join(folder, 'tsconfig.json'));
  return (
    BUILD_SERVER.test(`${command}\n${only.text}`) ||
    (!isSource && starts(command, artifact, folder)) ||
    isWritten(files, build, folder) ||
    (await isAnyOutput(files, folder, lang))
  );
}

/** Whether a command starts this file, or serves its folder, whatever else it does. */
export function starts(command: string, artifact: string, folder: string): boolean {
  const files = commandsBehind(command, folder).flatMap((part) => filesStartedBy(part, folder));
  return artifact !== '' && files.map(withoutEnding).includes(withoutEnding(placeIn(folder, artifact)));
}

/** Whether a build says that it makes one of these files, or the folder in which it lies. */
function isWritten(files: string[], build: string, folder: string): boolean {
  const outputs = commandsBehind(build, folder).flatMap(({ text, place }) =>
    [...text.matchAll(WRITES_TO)].map(([, output = '']) => placeIn(folder, resolve(place, output))),
  );
  return outputs.some((output) =>
    files.some((file) => withoutEnding(file) === withoutEnding(output) || file.startsWith(`${output}/`)),
  );
}

async function isAnyOutput(files: string[], folder: string, lang: string): Promise<boolean> {
  const made = files.filter((file) => OUTPUT_FOLDER.test(file));
  // What Git keeps was written by somebody. Of a program for Node it may also keep the output.
  const mayBeWritten = (file: string) => !lang.startsWith('ts-node-') && SHARED_FOLDER.test(file);
  const written = await Promise.all(made.map((file) => mayBeWritten(file) && isTracked(join(folder, file))));
  return written.includes(false);
}

const isTracked = rememberPerFile(async (file) => {
  const words = ['git', '-c', 'core.fsmonitor=false', '--literal-pathspecs', 'ls-files', '--error-unmatch'];
  return (await runCommand([...words, '--', basename(file)], { cwd: dirname(file) })).rc === 0;
});

interface Command {
  text: string;
  /** Where it runs. */
  place: string;
}

/** The single commands that a line comes to, behind the scripts of its package and of the members of its workspace. */
export function commandsBehind(line: string, folder: string): Command[] {
  const taken = new Set<string>();
  const take = (name: string, place: string) => {
    const { scripts } = readJsonRecord(join(place, 'package.json')) ?? {};
    const key = join(place, name);
    if (taken.has(key) || !isJsonObject(scripts)) return '';
    taken.add(key);
    return trimmed(scripts[name]);
  };
  const follow = (text: string, from: string): Command[] =>
    (text.match(ONE_COMMAND) ?? []).flatMap((part) => {
      const command = part.trim();
      const member = MEMBER.exec(command)?.[1];
      const [, runner, name = '', args] = RUNS_SCRIPT.exec(command.replace(MEMBER, '')) ?? [];
      const place = runner && member ? folderOf(member, from) : from;
      const script = runner ? take(name, place) : '';
      if (script) return [...follow(take(`pre${name}`, place), place), ...follow(script + args, place)];
      // Without such a script, these run the program of that name.
      const isProgram = runner && runner !== 'npm';
      return command ? [{ text: isProgram ? name + args : command, place }] : [];
    });
  return follow(line, folder);
}

/** A member is named by its folder or as a package, which the package manager has linked. */
function folderOf(member: string, root: string): string {
  const folder = [member, join('node_modules', member)].map((name) => join(root, name)).find(isDir);
  return folder ? resolveRealPath(folder) : root;
}

/** Their places in the folder. A server of files may be given several words; one of them is what it serves. */
function filesStartedBy({ text, place }: Command, folder: string): string[] {
  const words = (text.match(/(?:"[^"]*"|'[^']*'|[^\s"'])+/g) ?? []).map((word) => word.replace(/["']/g, ''));
  const first = words.findIndex((word) => !PREFIX.test(word));
  const program = words[first] ?? '';
  // Others may stand before it, which only set variables.
  const interpreter = words.findIndex((word) => INTERPRETER.test(word));
  const files = FILE_SERVER.test(program)
    ? valuesBehind(first, words)
    : [program, ...(interpreter < 0 ? [] : valuesBehind(interpreter, words).slice(0, 1))];
  return files.map((file) => placeOfStarted(file, place, folder));
}

const valuesBehind = (start: number, words: string[]) =>
  words.filter(
    (word, at) => at > start && !word.startsWith('-') && !OPTION_WITH_VALUE.test(words[at - 1] ?? ''),
  );

const placeOfStarted = (file: string, place: string, folder: string) =>
  placeIn(folder, resolve(place, file === '.' ? mainOf(place) : file));
const mainOf = (folder: string) => trimmed(readJsonRecord(join(folder, 'package.json'))?.main) || 'index.js';
const placeIn = (folder: string, file: string) =>
  relative(folder, resolve(folder, file)).replaceAll('\\', '/');

/** Node finds a file without it, Windows a program, and a browser the page of a folder. */
const withoutEnding = (file: string) => file.replace(/(\/index)?\.([cm]?js|html|exe)$/i, '');
