import { lstat, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { replaceFile } from '../../../node/replaceFile';
import { resolveContainedPath } from '../../paths/containment';
import { isFile, isFolder } from '../../paths/fileTests';

/**
 * Keeps a folder out of a project's repository: by the repository's private list, which changes none of the user's
 * files, and only without one by an ignore file that is there. A failure keeps nobody from working.
 */
export async function keepOutOfGit(root: string, folder: string): Promise<void> {
  const ignoreFile = resolveContainedPath(root, '.gitignore');
  const hasIgnoreFile = ignoreFile !== undefined && isFile(ignoreFile);
  if (hasIgnoreFile && (await readText(ignoreFile)).includes(folder)) return;
  const git = await resolveEffectiveGitDir(root);
  const privateList = git && resolveContainedPath(git, 'info/exclude');
  if (privateList && (await addEntry(privateList, folder))) return;
  if (hasIgnoreFile) await addEntry(ignoreFile, folder);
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
  return isFile(join(candidate, 'HEAD')) && isFolder(candidate) ? candidate : undefined;
}

async function addEntry(file: string, folder: string): Promise<boolean> {
  const text = await readText(file);
  if (text.includes(folder)) return true;
  const gap = text === '' || text.endsWith('\n') ? '' : '\n';
  return replaceFile(file, `${text}${gap}${folder}/\n`).then(
    () => true,
    () => false,
  );
}

/** The text of a file; empty when there is none. */
const readText = (file: string) => readFile(file, 'utf8').catch(() => '');
