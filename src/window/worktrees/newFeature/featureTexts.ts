/*
 * Derives the branch name from an issue, and the agent's first prompt from an issue or a
 * description. Only the issue's body or the description is cut to size; the instructions and the
 * issue's title and address stay whole.
 */
import type { FeatureIssue } from '../../../shared/git/featureIssues';
import { quotePosix } from '../../../shared/shellQuoting';

const MAX_SLUG = 60;
// The prompt, in its quotes, is part of one argument of a command line, and systems limit those.
const MAX_BYTES = 90_000;
const MAX_LENGTH_ON_WINDOWS = 20_000;

export function featureBranchName({ number, title }: FeatureIssue): string {
  const words = title.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  // The trailing hyphen is removed after the cut, since the cut itself may end on one.
  const slug = words.replace(/^-/, '').slice(0, MAX_SLUG).replace(/-$/, '');
  // A title without a Latin letter or digit leaves no slug, and the number stands alone.
  return slug ? `feat/${number}-${slug}` : `feat/${number}`;
}

/** The agent's first instruction. */
export function featurePrompt(
  description: string,
  issue: FeatureIssue | undefined,
  isWindows = globalThis.navigator?.platform.startsWith('Win'),
): string {
  const cut = (text: string, rest: string) => cutToFit(text, isWindows, `[Cut here. ${rest}]`);
  return [
    'Implement this new feature in the current branch and worktree. Follow the project instructions and run relevant local checks.',
    issue
      ? `Issue: ${issue.url}\n${issue.title}\n\n${cut(issue.body, `The full text is at ${issue.url}`)}`
      : cut(description.trim(), 'Ask the user for the rest if you need it.'),
    issue
      ? 'Use the linked issue as the requirements.'
      : 'The user chose to continue without a GitHub issue. Do not create an issue.',
    'Keep unrelated changes intact. Report the changes and verification results.',
  ].join('\n\n');
}

function cutToFit(text: string, isWindows: boolean, note: string): string {
  let start = isWindows ? text.slice(0, MAX_LENGTH_ON_WINDOWS) : text;
  // Shrinks in proportion: 120,000 characters that take 180,000 bytes become 60,000. It repeats
  // because the part that is kept may hold more bytes per character than the whole.
  while (!isWindows && bytesOf(start) > MAX_BYTES) {
    start = start.slice(0, (start.length * MAX_BYTES) / bytesOf(start));
  }
  // A cut can fall inside a surrogate pair, so a lone first half at the end is dropped.
  return start === text ? text : `${start.replace(/[\ud800-\udbff]$/, '')}\n${note}`;
}

/**
 * Measures the text as quoted for the shell, where an apostrophe grows, but without the outer
 * quotes.
 */
const bytesOf = (text: string) => new TextEncoder().encode(quotePosix(text).slice(1, -1)).length;
