import { existsSync } from 'node:fs';
import { lstat, readFile } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { appendLines } from './appendLines';
import { resolveContainedPath, resolveRealAncestorPath } from './containment';
import { isDir, isFile } from './fileTests';

/**
 * Keeps a folder out of a project's repository: by the repository's private list, which changes none of the user's
 * files, and only without one by an ignore file that is there.
 */
export async function keepOutOfGit(root: string, folder: string): Promise<void> {
  const ignoreFile = resolveContainedPath(root, '.gitignore');
  const hasIgnoreFile = ignoreFile !== undefined && isFile(ignoreFile);
  if (hasIgnoreFile && (await readText(ignoreFile)).includes(folder)) return;
  const git = await resolveEffectiveGitDir(root);
  const privateList = git && resolveContainedPath(git, 'info/exclude');
  if (privateList && (await addIgnoreEntry(privateList, folder))) return;
  if (!git && (await excludeInOuterRepository(root, folder))) return;
  if (hasIgnoreFile) await addIgnoreEntry(ignoreFile, folder);
}

/** For a project that is a sub-folder of a repository. Answers false where there is none, or nothing can be written. */
export async function excludeInOuterRepository(root: string, folder: string): Promise<boolean> {
  const project = resolveRealAncestorPath(root);
  for (let outer = project; outer !== dirname(outer); ) {
    outer = dirname(outer);
    const git = await resolveEffectiveGitDir(outer);
    // An agent's sandbox may leave an empty one there, which git does not see either.
    if (!git || !existsSync(join(git, 'HEAD'))) continue;
    const way = relative(outer, project).replaceAll(sep, '/');
    const privateList = resolveContainedPath(git, 'info/exclude');
    // In that list a line is a pattern.
    if (!privateList || /[\r\n]/.test(way)) return false;
    return addIgnoreEntry(privateList, `/${way.replace(/[\\*?[]/g, '\\$&')}/${folder}`);
  }
  return false;
}

/**
 * Adds a folder to a list of what git ignores, unless the list speaks of it. Answers false when the list cannot be
 * written, which is to keep nobody from working.
 */
export async function addIgnoreEntry(file: string, folder: string): Promise<boolean> {
  try {
    const isThere = isFile(file) && speaksOf(await readFile(file, 'utf8'), folder);
    if (!isThere) await appendLines(file, `${folder}/\n`);
    return true;
  } catch {
    return false;
  }
}

/** The entry for a folder of the same name further down does not count. */
function speaksOf(list: string, folder: string): boolean {
  const bare = (line: string) => line.replace(/^[\s#!*/]+/, '');
  return list.split('\n').some((line) => bare(line).startsWith(bare(folder)));
}

/** The folder with the private list of a project's repository, which working trees of one repository share. */
export async function resolveEffectiveGitDir(root: string): Promise<string | undefined> {
  const git = join(root, '.git');
  const entry = await lstat(git).catch(() => undefined);
  if (entry?.isDirectory()) return git;
  if (!entry?.isFile()) return undefined;
  const named = /^\s*gitdir:\s*(.+?)\s*$/m.exec(await readText(git))?.[1];
  if (!named) return undefined;
  const own = resolve(root, named);
  const pointer = resolveContainedPath(own, 'commondir');
  const shared = pointer && (await readText(pointer)).trim();
  const candidate = shared ? resolve(own, shared) : own;
  return isFile(join(candidate, 'HEAD')) && isDir(candidate) ? candidate : undefined;
}

/** The text of a file; empty when it cannot be read. */
const readText = (file: string) => readFile(file, 'utf8').catch(() => '');
