import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { hasOwnCommits } from './ownCommits';

const SUBMODULE = /^. 160000 .*\t/;

/** The paths at which an index has submodules, checked out or not. */
export const submodulesIn = (index: string[]): string[] =>
  index
    .filter((entry) => SUBMODULE.test(entry))
    .map((entry) => Buffer.from(entry.replace(SUBMODULE, ''), 'latin1').toString());

/**
 * Whether the clones in a worktree's own git folder have commits that no remote has. They go with the worktree, but
 * outlast its folder and the submodules that are no longer checked out.
 */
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
