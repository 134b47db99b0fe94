import { realpathSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, relative, resolve, sep } from 'node:path';
import { diskAnswers } from '../../node/diskAnswers';
import { isInsideOrEqual, normalizeFsPath } from '../../shared/git/worktreePaths';

/** The path with all links resolved, or made absolute when nothing lies there. */
export function safeRealpath(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}

/**
 * Git names every folder without links. A project whose own path goes through one, and the folders around it, are
 * known to people by that path: the answer gives it back to them.
 */
export function asProjectNamesIt(projectPath: string): (path: string) => string {
  let known = resolve(projectPath);
  let real = safeRealpath(projectPath);
  if (normalizeFsPath(known) === normalizeFsPath(real)) return (path) => path;
  while (basename(known) === basename(real) && safeRealpath(dirname(known)) === dirname(real)) {
    known = dirname(known);
    real = dirname(real);
  }
  const [shown, inner] = [known.replaceAll('\\', '/'), normalizeFsPath(real)];
  return (path) =>
    isInsideOrEqual(normalizeFsPath(path), inner) ? `${shown}${path.slice(inner.length)}` : path;
}

export function isPathInsideOrEqual(child: string, parent: string): boolean {
  const way = relative(safeRealpath(parent), safeRealpath(child));
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** A network disk may take so long to wake up. */
const DISK_PATIENCE_MS = 30_000;

/** Asked before a look that would wait for a network disk that has gone away. */
export const folderAnswers = (path: string): Promise<boolean> => diskAnswers(path, DISK_PATIENCE_MS);

/** A folder whose disk does not answer counts as missing. */
export async function isDirectory(path: string): Promise<boolean> {
  if (!(await folderAnswers(path))) return false;
  return stat(path).then(
    (facts) => facts.isDirectory(),
    () => false,
  );
}

export async function mtimeMs(path: string): Promise<number | null> {
  return stat(path).then(
    (facts) => facts.mtimeMs,
    () => null,
  );
}
