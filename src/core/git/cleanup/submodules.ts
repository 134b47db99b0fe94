import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { gitOutput, runGit } from '../runGit';
import { NO_WATCHER } from '../status';
import { CLEANUP_STATUS_TIMEOUT_MS } from './worktreeStatus';

const OWN_COMMITS = ['rev-list', '-n1', 'HEAD', '--all', '--not', '--remotes', '--tags', '--'];
const CHANGES = ['status', '--porcelain', '--untracked-files=normal', '--ignore-submodules=none'];

/**
 * Whether a submodule of a worktree, at any depth, has changes or commits that no remote has. Each worktree has
 * clones of its own, which go with it. What cannot be read counts as work.
 */
export async function holdsSubmoduleWork(folder: string): Promise<boolean> {
  const inEach = ['submodule', 'foreach', '--quiet', '--recursive', 'git'];
  if (
    (await saysAnything(folder, [...inEach, ...CHANGES])) ||
    (await saysAnything(folder, [...inEach, ...OWN_COMMITS]))
  )
    return true;
  // A submodule that is no longer checked out has left its clone behind.
  const gitFolder = await gitOutput(folder, ['rev-parse', '--absolute-git-dir']);
  return !gitFolder || clonesHoldCommits(gitFolder);
}

/** Whether the clones in a worktree's own git folder, which outlasts the worktree's, have commits that no remote has. */
export async function clonesHoldCommits(gitFolder: string): Promise<boolean> {
  for await (const clone of clonesIn(join(gitFolder, 'modules'))) {
    // The work tree that the clone names may be gone.
    const at = [`--git-dir=${clone}`, `--work-tree=${gitFolder}`];
    if (await saysAnything(gitFolder, [...at, ...OWN_COMMITS])) return true;
  }
  return false;
}

async function saysAnything(folder: string, args: string[]): Promise<boolean> {
  const run = await runGit(folder, [...NO_WATCHER, ...args], { timeoutMs: CLEANUP_STATUS_TIMEOUT_MS });
  return !run.ok || run.stdout.trim() !== '';
}

/** Clones are filed under their submodules' names, which may hold slashes. */
async function* clonesIn(store: string): AsyncGenerator<string> {
  for (const entry of await readdir(store, { withFileTypes: true }).catch(() => [])) {
    if (!entry.isDirectory()) continue;
    const path = join(store, entry.name);
    const isClone = existsSync(join(path, 'HEAD'));
    if (isClone) yield path;
    yield* clonesIn(isClone ? join(path, 'modules') : path);
  }
}
