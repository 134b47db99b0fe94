import type { FeatureIssue } from '../../../shared/git/featureIssues';

const MAX_SLUG = 60;
// The prompt is one argument of the agent's command line, and systems limit those.
const MAX_BODY_BYTES = 90_000;
const MAX_BODY_ON_WINDOWS = 20_000;

export function featureBranchName({ number, title }: FeatureIssue): string {
  const words = title.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  const slug = words.replace(/^-/, '').slice(0, MAX_SLUG).replace(/-$/, '');
  return slug ? `feat/${number}-${slug}` : `feat/${number}`;
}

/** The agent's first instruction. */
export function featurePrompt(
  description: string,
  issue: FeatureIssue | undefined,
  isWindows = globalThis.navigator?.platform.startsWith('Win'),
): string {
  return [
    'Implement this new feature in the current branch and worktree. Follow the project instructions and run relevant local checks.',
    issue ? `Issue: ${issue.url}\n${issue.title}\n\n${bodyThatFits(issue, isWindows)}` : description.trim(),
    issue
      ? 'Use the linked issue as the requirements.'
      : 'The user chose to continue without a GitHub issue. Do not create an issue.',
    'Keep unrelated changes intact. Report the changes and verification results.',
  ].join('\n\n');
}

function bodyThatFits({ body, url }: FeatureIssue, isWindows: boolean): string {
  const length = isWindows
    ? MAX_BODY_ON_WINDOWS
    : new TextEncoder().encodeInto(body, new Uint8Array(MAX_BODY_BYTES)).read;
  if (body.length <= length) return body;
  const start = body.slice(0, length).replace(/[\ud800-\udbff]$/, '');
  return `${start}\n[Cut here. The full text is at ${url}]`;
}
