/*
 * Confines the planner's file access to the worktree and holds the folder listing and file reading
 * built on that. A relative path is first checked as text, then resolved through its links and
 * compared with the real root, and only the resolved target is used for reading. Results leave
 * through two small helpers, one for findings, which are cut to a maximum length, and one for
 * refusals, which are marked as errors.
 */
import type { Dirent } from 'node:fs';
import { open, readdir, realpath, stat } from 'node:fs/promises';
import { relative, resolve, sep } from 'node:path';
import { errorText } from '../../../shared/errorText';
import { isSafeRelativeSubpath } from '../../gates/references/paths';
import { truncateText } from '../../models/answers/text';
import type { ToolCallResult } from '../../models/calls/records';

export const PLANNER_TOOL_OUTPUT_MAX_CHARS = 6000;
/**
 * Matched by name alone and at any depth, so a plain file called out or target is left out of
 * listings and searches as well.
 */
export const PLANNER_SEARCH_SKIP_DIRS = new Set([
  '.git',
  'node_modules',
  'dist',
  'out',
  'target',
  '.venv',
  '__pycache__',
]);
const MAX_LISTED_NAMES = 200;
const MAX_READ_BYTES = 16 * 1024;

/** A place in the worktree, with all links resolved. `relPath` is empty for the root. */
export interface WorktreePlace {
  root: string;
  target: string;
  relPath: string;
}

export async function resolveWorktreeSubpath(
  worktreeRoot: string,
  relPath: string,
): Promise<WorktreePlace | { error: string }> {
  const path = relPath.trim() || '.';
  if (!isSafeRelativeSubpath(path)) return { error: `Invalid or unsafe relative path: ${relPath.trim()}` };
  try {
    const root = await realpath(worktreeRoot);
    // Resolving needs something to exist at the path; otherwise it throws, and the caller gets the
    // error from the catch below.
    const target = await realpath(resolve(root, path));
    // The separator matters: without it, /work/shop-old would count as lying inside /work/shop.
    if (target !== root && !target.startsWith(root + sep))
      return { error: 'Path escapes delivery worktree.' };
    // Joined with forward slashes on every platform, so results and git filters look alike on
    // Windows.
    return { root, target, relPath: relative(root, target).split(sep).join('/') };
  } catch (error) {
    return { error: `Path not accessible: ${errorText(error)}` };
  }
}

export async function executePlannerListDir(worktreeRoot: string, path: string): Promise<ToolCallResult> {
  const place = await resolveWorktreeSubpath(worktreeRoot, path);
  if ('error' in place) return refusal(place.error);
  try {
    if (!(await stat(place.target)).isDirectory()) return refusal(`Not a directory: ${path || '.'}`);
    const names = (await visibleEntries(place.target)).map(listedName).sort();
    // With 250 names the first 200 are listed, followed by a line that says 50 more.
    const more = names.length > MAX_LISTED_NAMES ? `\n... (${names.length - MAX_LISTED_NAMES} more)` : '';
    // The plus binds before the alternative, so the text for an empty folder appears only when
    // there are no names at all.
    return finding(names.slice(0, MAX_LISTED_NAMES).join('\n') + more || '(empty directory)');
  } catch (error) {
    return refusal(`Could not list directory: ${errorText(error)}`);
  }
}

export async function executePlannerReadFile(worktreeRoot: string, path: string): Promise<ToolCallResult> {
  // The resolver turns an empty path into the root, so it has to be refused before that.
  if (!path) return refusal('Invalid or unsafe relative path: ');
  const place = await resolveWorktreeSubpath(worktreeRoot, path);
  if ('error' in place) return refusal(place.error);
  try {
    const text = await readBeginning(place.target, MAX_READ_BYTES);
    return text === undefined ? refusal(`Not a regular file: ${path}`) : finding(text);
  } catch (error) {
    return refusal(`Could not read file: ${errorText(error)}`);
  }
}

/** Nothing for what is no regular file: opening a pipe would wait for ever. */
export async function readBeginning(file: string, maxBytes: number): Promise<string | undefined> {
  if (!(await stat(file)).isFile()) return undefined;
  const handle = await open(file);
  try {
    // Only the bytes really read are decoded; the rest of the buffer is zeros and would end up in
    // the text of a shorter file.
    const { buffer, bytesRead } = await handle.read(Buffer.alloc(maxBytes), 0, maxBytes, 0);
    return buffer.toString('utf8', 0, bytesRead);
  } finally {
    await handle.close();
  }
}

export async function visibleEntries(folder: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.filter(({ name }) => !PLANNER_SEARCH_SKIP_DIRS.has(name));
}

export function listedName(entry: Dirent): string {
  return entry.isDirectory() ? `${entry.name}/` : entry.name;
}

export function finding(text: string): ToolCallResult {
  return { content: truncateText(text, PLANNER_TOOL_OUTPUT_MAX_CHARS) };
}

export function refusal(content: string): ToolCallResult {
  return { content, isError: true };
}
