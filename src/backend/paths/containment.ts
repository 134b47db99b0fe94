import { lstatSync, realpathSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { isMissing } from '../../node/readIfThere';
import { isFile } from './fileTests';

export interface ContainmentOptions {
  /** The base folder itself is an acceptable answer. */
  allowEqual?: boolean;
  /** Refuse a path that is, or passes through, a symbolic link. On unless switched off. */
  rejectSymlinks?: boolean;
}

/** The real path of `path` inside `base`, whether it exists or not; nothing when it would lie outside. */
export function resolveContainedPath(
  base: string,
  path: string,
  { allowEqual = false, rejectSymlinks = true }: ContainmentOptions = {},
): string | undefined {
  if (typeof path !== 'string' || path.includes('\0')) return undefined;
  const root = resolve(base);
  const candidate = resolve(root, path);
  if (!isInside(root, candidate, allowEqual)) return undefined;
  if (rejectSymlinks && hasSymlinkSegment(candidate, root)) return undefined;
  const real = resolveRealAncestorPath(candidate);
  return isInside(resolveRealAncestorPath(root), real, allowEqual) ? real : undefined;
}

/** The real path of a regular file inside `root` that is no secret and no version control data. */
export function isContainedRealFile(
  root: string,
  path: string,
  { blockSensitiveDotfiles = true } = {},
): string | undefined {
  const file = resolveContainedPath(root, path);
  if (file === undefined) return undefined;
  const segments = relative(resolveRealAncestorPath(root), file).split(/[/\\]+/);
  if (blockSensitiveDotfiles && segments.some(isSensitiveName)) return undefined;
  return isFile(file) ? file : undefined;
}

/** Whether `path` lies in `root`, judged by the two texts alone. */
export function isInside(root: string, path: string, allowEqual = true): boolean {
  const way = relative(root, path);
  if (way === '') return allowEqual;
  return way !== '..' && !/^\.\.[/\\]/.test(way) && !isAbsolute(way);
}

/** Whether a component of `path`, up to and including `boundary`, is a symbolic link or cannot be examined. */
export function hasSymlinkSegment(path: string, boundary?: string): boolean {
  const end = boundary === undefined ? undefined : resolve(boundary);
  let current = resolve(path);
  for (;;) {
    if (isLinkOrUnreadable(current)) return true;
    const parent = dirname(current);
    const leftBoundary = end !== undefined && (current === end || !current.startsWith(end));
    if (leftBoundary || parent === current) return false;
    current = parent;
  }
}

/** The real path of the nearest existing ancestor, with the missing names joined to it. */
export function resolveRealAncestorPath(path: string): string {
  const absolute = resolve(path);
  let missing = '';
  for (let current = absolute; ; current = dirname(current)) {
    try {
      return join(realpathSync.native(current), missing);
    } catch (error) {
      if (!isMissing(error) || dirname(current) === current) return absolute;
      missing = join(basename(current), missing);
    }
  }
}

function isLinkOrUnreadable(path: string): boolean {
  try {
    return lstatSync(path).isSymbolicLink();
  } catch (error) {
    return !isMissing(error);
  }
}

/** File systems that do not tell ".ENV" from ".env" open the same file for both. */
export function isSensitiveName(name: string): boolean {
  return /^(\.git|\.env|\.env\..*)$/i.test(name);
}
