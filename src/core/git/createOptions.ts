import { resolve } from 'node:path';
import { findWorktreeForPath } from '../../shared/git/worktreePaths';
import type { WorktreeCreateOptions } from '../../shared/git/worktrees';
import { asProjectNamesIt, safeRealpath } from './paths';
import { runGit } from './runGit';
import { type WorktreePorcelainEntry, worktreesOfProject } from './worktreeList';

/** What can be said about a new worktree before it is made: its repository and the branches that are there. */
export async function getWorktreeCreateOptions(projectPath: string): Promise<WorktreeCreateOptions> {
  const { ok, isGitRepo, error, worktrees } = await worktreesOfProject(projectPath);
  if (!isGitRepo) {
    const nothing = { hasCommits: false, repoRoot: '', currentBranch: null, shortHead: '', branches: [] };
    return { ok, isGitRepo, ...nothing, error };
  }
  const [repoRoot, head, refs] = await Promise.all([
    resolveMainRepoRoot(projectPath, worktrees),
    runGit(projectPath, ['rev-parse', '--short', 'HEAD']),
    // Short names would begin with "heads/" where a tag has the same name.
    runGit(projectPath, ['for-each-ref', '--sort=refname', '--format=%(refname:lstrip=2)', 'refs/heads']),
  ]);
  const shortHead = head.ok ? head.stdout.trim() : '';
  const shown = asProjectNamesIt(projectPath);
  const home =
    findWorktreeForPath(safeRealpath(projectPath), worktrees) ?? worktrees.find(({ bare }) => !bare);
  const names = refs.ok ? refs.stdout.split('\n').filter(Boolean) : [];
  return {
    ok,
    isGitRepo,
    hasCommits: shortHead !== '',
    repoRoot: shown(repoRoot),
    currentBranch: home?.branch ?? null,
    shortHead,
    branches: names.map((name) => {
      const user = worktrees.find(({ branch }) => branch === name);
      return { name, checkedOutIn: user ? shown(user.path) : null };
    }),
  };
}

/** Where new worktrees are made from; of a bare repository with no worktree, the repository itself. */
export async function resolveMainRepoRoot(
  projectPath: string,
  worktrees: readonly WorktreePorcelainEntry[],
): Promise<string> {
  const main = worktrees.find(({ bare }) => !bare);
  if (main) return main.path;
  const common = await runGit(projectPath, ['rev-parse', '--git-common-dir']);
  const root = common.ok ? resolve(projectPath, common.stdout.trim()) : projectPath;
  return root.replaceAll('\\', '/');
}
