import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { gitOutput, runGit } from '../runGit';
import { hasOwnCommits, THOROUGH } from './ownCommits';
import { holdsWork } from './worktreeStatus';

/** Git runs this in a shell, in each submodule. */
const PRINT_FOLDER = `printf '%s\\0' "$toplevel/$sm_path"`;

/**
 * Whether a submodule of a worktree, at any depth, has changes or commits that no remote has. Each worktree has
 * clones of its own, which go with it. What cannot be read counts as work.
 */
export async function holdsSubmoduleWork(folder: string): Promise<boolean> {
  const list = ['submodule', 'foreach', '--quiet', '--recursive', PRINT_FOLDER];
  const { ok, stdout } = await runGit(folder, list, THOROUGH);
  if (!ok) return true;
  for (const submodule of stdout.split('\0')) if (submodule && (await holdsWork(submodule))) return true;
  // A submodule that is no longer checked out has left its clone behind.
  const gitFolder = await gitOutput(folder, ['rev-parse', '--absolute-git-dir']);
  return !gitFolder || clonesHoldCommits(gitFolder);
}

/** Whether the clones in a worktree's own git folder, which outlasts the worktree's, have commits that no remote has. */
export async function clonesHoldCommits(gitFolder: string): Promise<boolean> {
  for await (const clone of clonesIn(join(gitFolder, 'modules'))) {
    // The work tree that the clone names may be gone.
    if (await hasOwnCommits(gitFolder, [`--git-dir=${clone}`, `--work-tree=${gitFolder}`])) return true;
  }
  return false;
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
