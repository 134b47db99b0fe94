import { basename, isAbsolute, posix } from 'node:path';

export function normalizeRelPath(path: string): string {
  return path.replaceAll('\\', '/').replace(/^\.\//, '');
}

/** Whether a path stays inside the folder that it starts from, judged by its text alone. */
export function isSafeRelativeSubpath(path: unknown): path is string {
  if (typeof path !== 'string' || path === '' || path.includes('\0') || isAbsolute(path)) return false;
  const folded = posix.normalize(normalizeRelPath(path));
  return folded !== '..' && !folded.startsWith('../') && !folded.startsWith('/');
}

/** The name by which a program is known on every system. */
export function normalizeExecBasename(executable: string): string {
  return basename(executable.trim())
    .toLowerCase()
    .replace(/\.(cmd|exe|bat|ps1)$/, '');
}

/** A path as a command in that folder names it; undefined when it leaves the worktree, whose root is ''. */
export function joinInside(folder: string, path: string): string | undefined {
  const step = normalizeRelPath(path);
  const joined = posix.join(folder, step);
  if (isAbsolute(step) || !isSafeRelativeSubpath(joined)) return undefined;
  return joined.replace(/\/$/, '').replace(/^\.$/, '');
}
