import { runGit } from './runGit';

export const getRemoteBranchesContaining = (repoRoot: string, commit: string) =>
  refsContaining(repoRoot, commit, ['refs/remotes']);

/** Branches, remote branches and tags. */
export const getNamedRefsContaining = (repoRoot: string, commit: string) =>
  refsContaining(repoRoot, commit, ['refs/heads', 'refs/remotes', 'refs/tags']);

async function refsContaining(repoRoot: string, commit: string, kinds: string[]): Promise<string[]> {
  if (!commit) return [];
  const format = '--format=%(refname:short)';
  const run = await runGit(repoRoot, ['for-each-ref', '--contains', commit, format, ...kinds]);
  if (!run.ok) return [];
  const names = run.stdout.split('\n').map((line) => line.trim());
  // A remote's HEAD is no branch of its own; its short name is the remote's.
  return names.filter((name) => name && name !== 'origin' && !name.endsWith('/HEAD'));
}
