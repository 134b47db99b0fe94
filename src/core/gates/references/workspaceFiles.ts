import { readdirSync, readFileSync, type Stats, statSync } from 'node:fs';
import { join, posix } from 'node:path';
import { isPathInsideOrEqual } from '../../git/paths';
import { isSafeRelativeSubpath, joinInside } from './paths';

const NODE_SCRIPT_EXTENSIONS = ['.js', '.mjs', '.cjs', '.ts', '.mts', '.cts'];
const FOLDER_INDEXES = ['/index.js', '/index.mjs', '/index.ts'];

/** The file of the worktree that a word of a command names, if any. */
export function tryResolveWorkspaceFile(
  realRoot: string,
  folder: string,
  token: string,
  tryExtensions: boolean,
): string | undefined {
  const word = token.trim().replace(/^['"]|['"]$/g, '');
  if (word.startsWith('-')) {
    const value = /^-[^=]+=(.+)$/s.exec(word)?.[1];
    return value && tryResolveWorkspaceFile(realRoot, folder, value, tryExtensions);
  }
  const path = isSafeRelativeSubpath(word) ? joinInside(folder, word) : undefined;
  if (path === undefined) return undefined;
  const endings = tryExtensions && !posix.extname(path) ? [...NODE_SCRIPT_EXTENSIONS, ...FOLDER_INDEXES] : [];
  return ['', ...endings]
    .map((ending) => posix.join('.', path + ending))
    .find((candidate) => isWorkspaceFile(realRoot, candidate));
}

/** A regular file, which no link takes out of the worktree. */
export function isWorkspaceFile(realRoot: string, path: string): boolean {
  return lookInside(realRoot, path)?.isFile() === true;
}

export function isWorkspaceFolder(realRoot: string, path: string): boolean {
  return lookInside(realRoot, path)?.isDirectory() === true;
}

/** Undefined for what is not there, and for what a link takes out of the worktree. */
export function lookInside(realRoot: string, path: string): Stats | undefined {
  const place = join(realRoot, path);
  try {
    const facts = statSync(place);
    return isPathInsideOrEqual(place, realRoot) ? facts : undefined;
  } catch {
    return undefined;
  }
}

/** Empty when it cannot be read. */
export function readWorkspaceFile(realRoot: string, path: string): string {
  try {
    return isWorkspaceFile(realRoot, path) ? readFileSync(join(realRoot, path), 'utf8') : '';
  } catch {
    return '';
  }
}

export function foldersIn(realRoot: string, path: string): string[] {
  try {
    const found = readdirSync(join(realRoot, path), { withFileTypes: true });
    return found.flatMap((entry) => (entry.isDirectory() ? posix.join(path, entry.name) : []));
  } catch {
    return [];
  }
}
