/*
 * Asks git which refs reach a commit, so that callers can tell where else it is kept. A failed
 * call gives the same empty list as a commit that no ref reaches.
 */
import { runGit } from '../runGit';

export const getRemoteBranchesContaining = (repoRoot: string, commit: string) =>
  refsContaining(repoRoot, commit, ['refs/remotes']);

/** Branches, remote branches and tags. */
export const getNamedRefsContaining = (repoRoot: string, commit: string) =>
  refsContaining(repoRoot, commit, ['refs/heads', 'refs/remotes', 'refs/tags']);

async function refsContaining(repoRoot: string, commit: string, kinds: string[]): Promise<string[]> {
  if (!commit) return [];
  // Dropping two parts turns refs/remotes/origin/main into origin/main.
  const format = '--format=%(refname:lstrip=2)';
  const run = await runGit(repoRoot, ['for-each-ref', '--contains', commit, format, ...kinds]);
  if (!run.ok) return [];
  const names = run.stdout.split('\n').map((line) => line.trim());
  // A remote's HEAD is no branch of its own.
  return names.filter((name) => name && !name.endsWith('/HEAD'));
}
