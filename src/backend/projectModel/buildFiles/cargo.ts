import { readdirSync, readFileSync } from 'node:fs';
import { join, parse } from 'node:path';
import { isDir, isFile } from '../../paths/fileTests';
import { foldersIn, matchingFolders } from './folderNames';
import { upToLast } from './readText';

/** What a Cargo package or workspace builds. */
export interface CargoProject {
  text: string;
  packageName?: string;
  /** The programs that the package names itself, or keeps in "src/bin". */
  binaries: string[];
  hasMain: boolean;
  hasLibrary: boolean;
  isWorkspace: boolean;
  usesGui: boolean;
}

const GUI_CRATES = ['eframe', 'egui', 'slint', 'iced', 'gpui'];

/** Fails when the manifest cannot be read. */
export function readCargoProject(folder: string): CargoProject {
  const text = readFileSync(join(folder, 'Cargo.toml'), 'utf8');
  const named = namesAfter(text, '[[bin]]');
  const binFolder = join(folder, 'src', 'bin');
  const files = isDir(binFolder) ? readdirSync(binFolder).sort() : [];
  const stems = files.filter((name) => name.endsWith('.rs')).map((name) => parse(name).name);
  return {
    text,
    packageName: cargoPackageName(text),
    binaries: [...new Set([...named, ...stems])],
    hasMain: isFile(join(folder, 'src', 'main.rs')),
    hasLibrary: text.includes('[lib]') || isFile(join(folder, 'src', 'lib.rs')),
    isWorkspace: text.includes('[workspace]'),
    usesGui: GUI_CRATES.some((name) => text.includes(name)),
  };
}

export function cargoPackageName(text: string): string | undefined {
  return namesAfter(text, '[package]')[0];
}

/** The names of all tables of one kind. A name behind a value with a bracket is not found. */
function namesAfter(text: string, table: string): string[] {
  return text
    .split(table)
    .slice(1)
    .flatMap((rest) => {
      const [body = ''] = rest.split('[', 1);
      const name = /^[ \t]*name[ \t]*=[ \t]*"([^"\n]*)"/m.exec(body)?.[1]?.trim();
      return name ? [name] : [];
    });
}

/**
 * The packages of a workspace as paths relative to it: every sub-folder that is a package, and those that the
 * workspace lists further down.
 */
export function cargoWorkspaceMembers(folder: string, text: string): string[] {
  const excluded = new Set(pathList(text, 'exclude').flatMap((pattern) => matchingFolders(folder, pattern)));
  const deeper = pathList(text, 'members').filter((pattern) => pattern.includes('/'));
  const members = [...foldersIn(folder), ...deeper.flatMap((pattern) => matchingFolders(folder, pattern))];
  return [...new Set(members)].filter(
    (member) => !excluded.has(member) && isFile(join(folder, member, 'Cargo.toml')),
  );
}

/** A list of paths inside the workspace; those that lead out of it are left out. */
function pathList(text: string, name: string): string[] {
  const list =
    new RegExp(`^[ \\t]*${name}[ \\t]*=[ \\t]*\\[([^\\]]*)\\]`, 'm').exec(upToLast(']', text))?.[1] ?? '';
  const paths = [...list.replace(/#.*$/gm, '').matchAll(/"([^"]+)"/g)].map(([, path = '']) => path);
  return paths.filter((path) => !path.startsWith('/') && !path.split('/').includes('..'));
}

/** The programs of a package, of a workspace or of both, by name. */
export function cargoPrograms(folder: string, project: CargoProject): string[] {
  const members =
    project.isWorkspace && project.binaries.length === 0 ? readMembers(folder, project.text) : [];
  return [...new Set([project, ...members].flatMap(ownPrograms))];
}

/** The name of a package that only has a library; of a workspace without any program the first such package. */
export function cargoLibrary(folder: string, project: CargoProject): string | undefined {
  if (cargoPrograms(folder, project).length > 0) return undefined;
  if (project.hasLibrary) return project.packageName;
  const members = project.isWorkspace ? readMembers(folder, project.text) : [];
  return members.find(({ hasLibrary, text }) => hasLibrary && !text.includes('proc-macro'))?.packageName;
}

function readMembers(folder: string, text: string): CargoProject[] {
  return cargoWorkspaceMembers(folder, text).map((member) => readCargoProject(join(folder, member)));
}

/** A package that lists its programs lists all; else "src/main.rs" is one of the package's name. */
function ownPrograms({ text, binaries, hasMain, packageName }: CargoProject): string[] {
  const isListed = text.includes('[[bin]]');
  if (isListed && binaries.length > 0) return binaries;
  return packageName && (hasMain || isListed) ? [packageName, ...binaries] : binaries;
}
