/*
 * Looks for a literal piece of text, line by line, in one file or in the files below a folder, and
 * returns each hit as path, line number and text. The start path is confined to the worktree, a
 * generator then yields paths one at a time, and each is resolved and measured again before it is
 * read. The walk ends as soon as enough matches or enough files are reached.
 */
import { readFile, stat } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { trimmed } from '../../../shared/jsonValues';
import { truncateText } from '../../models/answers/text';
import type { ToolCallResult } from '../../models/calls/records';
import { wholeNumber } from '../values';
import { finding, refusal, resolveWorktreeSubpath, visibleEntries } from './worktreeFiles';

const PLANNER_SEARCH_MAX_FILES = 600;
const PLANNER_SEARCH_MAX_FILE_BYTES = 256 * 1024;
const MAX_QUERY_CHARS = 200;
const MAX_MATCH_CHARS = 160;

export async function executePlannerSearchFiles(
  worktreeRoot: string,
  args: Record<string, unknown>,
): Promise<ToolCallResult> {
  const query = trimmed(args.query);
  if (!query) return refusal('search_files requires a non-empty query.');
  if (query.length > MAX_QUERY_CHARS) return refusal('search_files query exceeds maximum length.');
  const place = await resolveWorktreeSubpath(worktreeRoot, trimmed(args.path));
  if ('error' in place) return refusal(place.error);
  const start = await stat(place.target).catch(() => undefined);
  if (!start) return refusal('Search path not found.');

  const fold = (text: string) => (args.caseSensitive === true ? text : text.toLowerCase());
  const maxMatches = wholeNumber(args.maxMatches, { least: 1, most: 50, usual: 25 });
  const matches: string[] = [];
  let filesRead = 0;
  for await (const path of start.isDirectory() ? filesBelow(place.root, place.relPath) : [place.relPath]) {
    const text = await readSearchable(place.root, path).catch(() => undefined);
    if (text === undefined) continue;
    // A NUL character marks a file as binary: it yields no lines, yet still counts as read below.
    for (const [index, line] of text.includes('\0') ? [] : text.split(/\r?\n/).entries()) {
      if (matches.length < maxMatches && fold(line).includes(fold(query))) {
        matches.push(`${path}:${index + 1}: ${truncateText(line, MAX_MATCH_CHARS)}`);
      }
    }
    // Files that were skipped as unreadable, too large or not regular do not reach this count.
    filesRead += 1;
    if (matches.length >= maxMatches || filesRead >= PLANNER_SEARCH_MAX_FILES) break;
  }
  return finding(matches.join('\n') || '(no matches)');
}

/** A link is never entered, so the walk stays in the worktree. */
async function* filesBelow(root: string, folder: string): AsyncGenerator<string> {
  // A folder that cannot be read counts as empty, so the rest of the search goes on.
  const entries = await visibleEntries(join(root, folder)).catch(() => []);
  // Sorting fixes the order of the walk, and with it which matches are kept when the limit cuts
  // the search short.
  for (const entry of entries.sort((a, b) => a.name.localeCompare(b.name))) {
    const path = posix.join(folder, entry.name);
    if (entry.isDirectory()) yield* filesBelow(root, path);
    else yield path;
  }
}

async function readSearchable(root: string, path: string): Promise<string | undefined> {
  const place = await resolveWorktreeSubpath(root, path);
  if ('error' in place) return undefined;
  const facts = await stat(place.target);
  // A link to a folder is yielded by the walk like a file, and is dropped here because its target
  // is no regular file.
  if (!facts.isFile() || facts.size > PLANNER_SEARCH_MAX_FILE_BYTES) return undefined;
  return readFile(place.target, 'utf8');
}
