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
  /** Where it lies, as seen from the build folder. */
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
  const chosenAtTop = chosenOutputFolder(top, readLists(top, knownLists('', projectName)));
  let level = [{ path: '', text: top }];
  for (let depth = 0; depth < MAX_DEPTH && level.length > 0; depth += 1) {
    const programs = level.flatMap(({ path, text }) => {
      const isChosen = [top, text].some((list) =>
        /RUNTIME_OUTPUT_DIRECTORY|EXECUTABLE_OUTPUT_PATH/.test(list),
      );
      return programsIn(text, path, projectName).map(({ outputFolder = chosenAtTop ?? path, ...program }) => {
        const chosenPlace = isChosen
          ? posix.relative(inBuild(path), inBuild(outputFolder)) || '.'
          : undefined;
        return { ...program, outputFolder, chosenPlace };
      });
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

/** A place in or beside the build folder, as a whole path. */
const inBuild = (place: string) => posix.join('/build-desktop', place);

function programsIn(
  text: string,
  path: string,
  projectName: string | undefined,
): (Pick<CMakeProgram, 'name' | 'fileName'> & { outputFolder?: string })[] {
  const lists = readLists(text, knownLists(path, projectName, firstArguments(text, 'project')[0]));
  const names = firstArguments(text, '(?:qt\\d?_)?add_executable', '[\\w.{}$-]+').flatMap((word) =>
    valuesOf(word, lists),
  );
  const fileNames = readProperty('OUTPUT_NAME', text, lists);
  const folders = readProperty('RUNTIME_OUTPUT_DIRECTORY', text.replace(FOR_WINDOWS, ''), lists);
  const usual = chosenOutputFolder(text, lists);
  return [...new Set(names.filter(isPlainName))].map((name) => ({
    name,
    fileName: fileNames.get(name)?.find(isPlainName),
    outputFolder: folderIn(folders.get(name)) ?? usual,
  }));
}

const isPlainName = (name: string) => /^[\w.-]+$/.test(name);

/** What CMake itself says in the list of a folder; folders as seen from the build folder. */
function knownLists(
  path: string,
  projectName = '',
  ownName = projectName,
): [name: string, values: string[]][] {
  const values = {
    CMAKE_PROJECT_NAME: projectName,
    PROJECT_NAME: ownName,
    CMAKE_BINARY_DIR: '.',
    PROJECT_BINARY_DIR: '.',
    CMAKE_CURRENT_BINARY_DIR: posix.join(path),
    CMAKE_SOURCE_DIR: '..',
    PROJECT_SOURCE_DIR: '..',
    CMAKE_CURRENT_SOURCE_DIR: posix.join('..', path),
    CMAKE_INSTALL_BINDIR: 'bin',
  };
  return Object.entries(values).map(([name, value]) => [name, value ? [value] : []]);
}

/** What is said first of a property of each program. */
function readProperty(
  property: string,
  text: string,
  lists: ReadonlyMap<string, string[]>,
): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const [, words = ''] of text.matchAll(/\bset_target_properties\s*\(([^)]*)\)/gi)) {
    const [targets = '', properties = ''] = words.split(/\sPROPERTIES\s/i);
    const word = new RegExp(`\\b${property}\\s+"?([^\\s"]+)`, 'i').exec(properties)?.[1] ?? '';
    const values = word ? valuesOf(word, lists) : [];
    for (const name of wordsOf(targets).flatMap((target) => valuesOf(target, lists))) {
      if (values.length > 0 && !found.has(name)) found.set(name, values);
    }
  }
  return found;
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

/** Where a build file puts programs, as seen from the build folder. */
function chosenOutputFolder(text: string, lists: ReadonlyMap<string, string[]>): string | undefined {
  const choice = /\bset\s*\(\s*(?:CMAKE_RUNTIME_OUTPUT_DIRECTORY|EXECUTABLE_OUTPUT_PATH)\s+"?([^\s")]+)/gi;
  const choices = text.replace(FOR_WINDOWS, '').matchAll(choice);
  return [...choices].map(([, word = '']) => folderIn(valuesOf(word, lists))).find(Boolean);
}

/** There the build is told the place in any case. */
const FOR_WINDOWS = /\bif\s*\(\s*(?:WIN32|MSVC|MINGW)\b[\s\S]{0,999}?(?=\belse|\bendif)/gi;

/** The folder that a value names, unless it lies outside the project. */
function folderIn([value]: readonly string[] = []): string | undefined {
  const folder = value && posix.join(value.replace(/\$<.*/, ''));
  return folder && !/^(\/|\.\.\/\.\.)/.test(folder) ? folder : undefined;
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
  const text = withoutComments(readFileSync(join(folder, 'CMakeLists.txt'), 'utf8'));
  const [, type = 'Release'] = [...text.replace(UNLESS_GIVEN, '').matchAll(OWN_TYPE)].at(-1) ?? [];
  return upToLast(')', text.replace(BUILD_TYPE, type));
}

const BUILD_TYPE = /\$\{CMAKE_BUILD_TYPE\}|\$<CONFIG>/g;
/**
 * The command that builds a project asks for a release. A project may insist on another type, or only have a default.
 * The last one mostly stands behind "else()".
 */
const OWN_TYPE = /\bset\s*\(\s*CMAKE_BUILD_TYPE\s+"?(\w+)"?\s*\)/gi;
const UNLESS_GIVEN = /\bif\s*\([^)]*CMAKE_BUILD_TYPE[\s\S]{0,999}?\bendif/gi;

const withoutComments = (text: string) => text.replace(/#.*$/gm, '');
