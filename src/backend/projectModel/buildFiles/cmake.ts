import { readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { isFile } from '../../paths/fileTests';
import { IGNORE_SUBPROJECT_DIRS } from '../discovery/ignoredFolders';
import { upToLast } from './readText';

/** Makes CMake build for the board; the injector writes it into projects that need it. */
export const CMAKE_TOOLCHAIN_FILE = '.agents/aarch64-zig-toolchain.cmake';

export interface CMakeProject {
  text: string;
  projectName?: string;
  programs: CMakeProgram[];
}

export interface CMakeProgram {
  name: string;
  /** What its file is called, where that is not its name in the build. */
  fileName?: string;
  /** Where it lies in the build folder; empty for the build folder itself. */
  outputFolder: string;
  /** The way there from where CMake builds it, when the project itself says where its programs and DLLs go. */
  chosenPlace?: string;
}

/** Fails when the folder's CMakeLists.txt cannot be read. */
export function readCMakeProject(folder: string): CMakeProject {
  const text = readList(folder);
  const projectName = firstArguments(text, 'project')[0];
  return { text, projectName, programs: findPrograms(folder, text, projectName) };
}

/** The names of the direct sub-folders that belong to a build. */
export function cmakeSubfolders(text: string): string[] {
  return addedFolders(withoutComments(text)).flatMap((path) => path.split('/').slice(0, 1));
}

const MAX_DEPTH = 4;
/** Of one level: folders that add each other, or themselves through a link, would be read for ever. */
const MAX_FOLDERS = 500;
/** Lists and texts that are added to themselves again and again would fill the memory. */
const MAX_VALUES = 200;
const MAX_LENGTH = 200;

/** Only when the top folder makes no program, those of its sub-folders count, and so on downwards. */
function findPrograms(folder: string, top: string, projectName: string | undefined): CMakeProgram[] {
  let level = [{ path: '', text: top }];
  for (let depth = 0; depth < MAX_DEPTH && level.length > 0; depth += 1) {
    const programs = level.flatMap(({ path, text }) => {
      const outputFolder = chosenOutputFolder(text) ?? chosenOutputFolder(top) ?? path;
      const isChosen = [top, text].some((list) => list.includes('RUNTIME_OUTPUT_DIRECTORY'));
      const chosenPlace = isChosen ? posix.relative(`/${path}`, `/${outputFolder}`) || '.' : undefined;
      return programsIn(text, projectName).map((program) => ({ ...program, outputFolder, chosenPlace }));
    });
    if (programs.length > 0) return programs;
    const children = level.flatMap(({ path, text }) =>
      addedFolders(text)
        .filter((child) => !IGNORE_SUBPROJECT_DIRS.has(posix.basename(child)))
        .map((child) => posix.join(path, child)),
    );
    level = [...new Set(children)]
      .slice(0, MAX_FOLDERS)
      .filter((child) => isFile(join(folder, child, 'CMakeLists.txt')))
      .map((child) => ({ path: child, text: readList(join(folder, child)) }));
  }
  return [];
}

function programsIn(
  text: string,
  projectName: string | undefined,
): Pick<CMakeProgram, 'name' | 'fileName'>[] {
  const ownName = firstArguments(text, 'project')[0] ?? projectName;
  const lists = readLists(text, [
    ['CMAKE_PROJECT_NAME', projectName ? [projectName] : []],
    ['PROJECT_NAME', ownName ? [ownName] : []],
  ]);
  const names = firstArguments(text, 'add_executable', '[\\w.{}$-]+').flatMap((word) =>
    valuesOf(word, lists),
  );
  const fileNames = readFileNames(text, lists);
  return [...new Set(names.filter(isPlainName))].map((name) => ({ name, fileName: fileNames.get(name) }));
}

const isPlainName = (name: string) => /^[\w.-]+$/.test(name);

/** The names that programs give their files, of several the first. */
function readFileNames(text: string, lists: ReadonlyMap<string, string[]>): Map<string, string> {
  const fileNames = new Map<string, string>();
  for (const [, words = ''] of text.matchAll(/\bset_target_properties\s*\(([^)]*)\)/gi)) {
    const [targets = '', properties = ''] = words.split(/\sPROPERTIES\s/i);
    const word = /\bOUTPUT_NAME\s+"?([^\s"]+)/i.exec(properties)?.[1] ?? '';
    const fileName = valuesOf(word, lists).find(isPlainName);
    for (const name of wordsOf(targets).flatMap((target) => valuesOf(target, lists))) {
      if (fileName && !fileNames.has(name)) fileNames.set(name, fileName);
    }
  }
  return fileNames;
}

/** The values of variables. One that stands for each element of a list in turn has all of them. */
function readLists(text: string, known: [name: string, values: string[]][]): Map<string, string[]> {
  const lists = new Map(known);
  for (const [, name = '', rest = ''] of text.matchAll(/\bset\s*\(\s*(\w+)([^)]*)\)/gi)) {
    lists.set(
      name,
      wordsOf(rest).flatMap((word) => valuesOf(word, lists)),
    );
  }
  for (const [, name = '', rest = ''] of text.matchAll(/\bforeach\s*\(\s*(\w+)([^)]*)\)/gi)) {
    const words = wordsOf(rest.replace(/^\s*IN\s+ITEMS\b/, ''));
    const values = /^\s*IN\s+LISTS\b/.test(rest)
      ? words.flatMap((list) => lists.get(list) ?? [])
      : words.flatMap((word) => valuesOf(word, lists));
    lists.set(name, [...(lists.get(name) ?? []), ...values].slice(0, MAX_VALUES));
  }
  return lists;
}

const wordsOf = (text: string) => text.match(/[^\s"]+/g) ?? [];

/** What a word stands for: all values of the first variable in it. */
function valuesOf(word: string, lists: ReadonlyMap<string, string[]>): string[] {
  const [reference, name = ''] = /\$\{(\w+)\}/.exec(word) ?? [];
  if (!reference) return [word];
  return (lists.get(name) ?? [])
    .slice(0, MAX_VALUES)
    .map((value) => word.replace(reference, () => value))
    .map((text) => text.replace(/\$\{(\w+)\}/g, (_, other) => lists.get(other)?.[0] ?? ''))
    .map((text) => text.slice(0, MAX_LENGTH));
}

/** The folders that a CMakeLists.txt adds to its build, relative to its own and inside it. */
function addedFolders(text: string): string[] {
  const plain = text.replace(/\$\{(CMAKE|CMAKE_CURRENT|PROJECT)_SOURCE_DIR\}\//g, '');
  return firstArguments(plain, 'add_subdirectory')
    .map((path) => posix.normalize(path))
    .filter((path) => !/^(\.|\.\.)?(\/|$)/.test(path));
}

/** What a build file says about where programs go inside the build folder. */
function chosenOutputFolder(text: string): string | undefined {
  const place = /\bCMAKE_RUNTIME_OUTPUT_DIRECTORY\s+"?\$\{(?:CMAKE|PROJECT)_BINARY_DIR\}([\w./-]*)/.exec(
    text,
  )?.[1];
  return place?.replace(/^\/+|\/+$/g, '');
}

/** The first argument of every call of a command; of programs only those that are built here. */
function firstArguments(text: string, command: string, argument = '[\\w./-]+'): string[] {
  const calls = new RegExp(
    `\\b${command}\\s*\\(\\s*"?(${argument})"?(?=[\\s)])(?!\\s+(?:IMPORTED|ALIAS)\\b)`,
    'gi',
  );
  return [...text.matchAll(calls)].map(([, first = '']) => first);
}

function readList(folder: string): string {
  return upToLast(')', withoutComments(readFileSync(join(folder, 'CMakeLists.txt'), 'utf8')));
}

const withoutComments = (text: string) => text.replace(/#.*$/gm, '');
