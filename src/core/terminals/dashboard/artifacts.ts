/*
 * Picks the pull requests and files out of an agent's reply. Pull requests come first, linked ones
 * before mere mentions, and file names then fill the remaining places after a check on disk. That
 * check, `resolveDashboardFile`, is also exported, so a file can be held to the same rule when it
 * is opened.
 */
import { realpath, stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { isInsideOrEqual, normalizeFsPath } from '../../../shared/git/worktreePaths';
import type { DashboardArtifact } from '../../../shared/terminals/dashboard';
import { GITHUB_PATTERN } from './githubLinks';

const MAX_ARTIFACTS = 8;
/**
 * Bounds the disk lookups for a long reply in which few of the names exist.
 */
const MAX_CANDIDATES = 80;
const MAX_REFERENCE_CHARS = 400;

const PULL_URL = new RegExp(`${GITHUB_PATTERN}/[\\w.-]+/[\\w.-]+/pull/(\\d+)\\b`, 'g');
const PULL_MENTION = /\b(?:PR|pull request)\b\s*#\s*(\d+)/gi;
const QUOTED = /`([^`\r\n]+)`/g;
/**
 * Needs a folder and an extension, so a bare `notes.md` counts only in backticks. In
 * `docs/notes.md:3` the match ends before the colon; a name with a full stop right after it is not
 * matched.
 */
const PATH = /(?<=^|[\s([])(?:[\w.-]+[\\/])+[\w.-]+\.[\w-]+(?=$|[\s\])>,:])/gm;

/** The pull requests and files that a reply names. Only files that exist in the agent's folder are listed. */
export async function dashboardArtifacts(text: string, cwd: string): Promise<DashboardArtifact[]> {
  // Keyed by value, so a link given twice is listed once.
  const artifacts = new Map(findPullRequests(text).map((artifact) => [artifact.value, artifact]));
  for (const value of findFileReferences(text)) {
    if (artifacts.size >= MAX_ARTIFACTS) break;
    if (await resolveDashboardFile(cwd, value)) {
      artifacts.set(value, { kind: 'file', value, label: value, openable: true });
    }
  }
  // Pull requests are not limited above, so the cut is still needed.
  return [...artifacts.values()].slice(0, MAX_ARTIFACTS);
}

function findPullRequests(text: string): DashboardArtifact[] {
  const linked = [...text.matchAll(PULL_URL)].map(([url, number]) => ({ value: url, number }));
  // With a link to pull request 12, the words "PR #12" add no second entry. Only the number is
  // compared, not the repository.
  const numbers = new Set(linked.map(({ number }) => number));
  const mentioned = [...text.matchAll(PULL_MENTION)]
    .map(([, number]) => ({ value: `#${number}`, number }))
    .filter(({ number }) => !numbers.has(number));
  return [...linked, ...mentioned].map(({ value, number }) => {
    return { kind: 'pull', value, label: `PR #${number}`, openable: !value.startsWith('#') };
  });
}

/** Without the line and column that may follow the name. */
function findFileReferences(text: string): string[] {
  const quoted = [...text.matchAll(QUOTED)].map(([, reference = '']) => reference);
  const candidates = new Set([...quoted, ...(text.match(PATH) ?? [])]);
  // `docs/notes.md:42:7` becomes `docs/notes.md`. Names that become equal this way meet again in
  // the caller's map. A name without an extension, such as `docs`, is dropped before the disk is
  // touched.
  return [...candidates]
    .slice(0, MAX_CANDIDATES)
    .map((candidate) => candidate.replace(/:\d+(?::\d+)?$/, '').trim())
    .filter((reference) => /\.[A-Za-z\d]+$/.test(reference));
}

/** The real path of a file that lies in the folder, links followed; nothing for any other. */
export async function resolveDashboardFile(cwd: string, reference: string): Promise<string | undefined> {
  if (reference.length > MAX_REFERENCE_CHARS || /[\x00-\x1f]|^\w+:\/\//.test(reference)) return undefined;
  try {
    // Both paths are made real before they are compared, or a link inside the folder could lead
    // out unnoticed. An absolute reference replaces the folder in `resolve`, so it too depends on
    // the comparison.
    const folder = await realpath(cwd);
    const file = await realpath(resolve(folder, reference));
    const isInside = isInsideOrEqual(normalizeFsPath(file), normalizeFsPath(folder));
    // A missing file makes `realpath` throw, which ends as undefined like a folder or a file
    // outside.
    return isInside && (await stat(file)).isFile() ? file : undefined;
  } catch {
    return undefined;
  }
}
