import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { safeRealpath } from '../paths';
import { gitOutput, runGit } from '../runGit';
import type { WorktreePorcelainEntry } from '../worktreeList';
import { hasPausedOperation } from './hiddenChanges';
import { THOROUGH } from './ownCommits';
import { getNamedRefsContaining } from './refs';
import { clonesHoldCommits } from './submodules';

/**
 * Whether work would be lost with git's record of a worktree whose folder is gone: its own commits, its submodules',
 * what is staged, or what a paused rebase or the like has put aside.
 */
export async function isLastHolder(
  repoRoot: string,
  { detached, head, path }: WorktreePorcelainEntry,
): Promise<boolean> {
  if (detached && (await getNamedRefsContaining(repoRoot, head)).length === 0) return true;
  const record = await findRecord(repoRoot, path);
  if (record === undefined) return false;
  return hasPausedOperation(record) || (await holdsStagedChanges(record)) || clonesHoldCommits(record);
}

/** Where a missing worktree lies now, when the project or a folder around both was moved or renamed. */
export async function findMoved(
  repoRoot: string,
  { path }: WorktreePorcelainEntry,
): Promise<string | undefined> {
  const record = await findRecord(repoRoot, path);
  if (record === undefined) return undefined;
  // One of the folders around the project is the one from which the rest of the way is the same as before.
  const way = path.split(/[\\/]/);
  for (let around = repoRoot; ; around = dirname(around)) {
    for (let start = way.length - 1; start > 0; start--) {
      const folder = join(around, ...way.slice(start));
      if (await belongsTo(folder, record)) return folder;
    }
    if (dirname(around) === around) return undefined;
  }
}

/** A worktree's `.git` is a file that names its record, at the place that this had when git last wrote it. */
async function belongsTo(folder: string, record: string): Promise<boolean> {
  const [, place] = /^gitdir: (.+)/.exec(await readFile(join(folder, '.git'), 'utf8').catch(() => '')) ?? [];
  if (place === undefined) return false;
  const named = resolve(folder, place);
  if (existsSync(named)) return safeRealpath(named) === safeRealpath(record);
  return basename(named) === basename(record);
}

/** The index lies in the record. A worktree that never had its files checked out has none. */
async function holdsStagedChanges(record: string): Promise<boolean> {
  if (!existsSync(join(record, 'index'))) return false;
  const compare = ['diff', '--cached', '--quiet', '--no-ext-diff', '--ignore-submodules=none'];
  return !(await runGit(record, ['--git-dir=.', ...compare], THOROUGH)).ok;
}

/** Git keeps a folder for each worktree, with a file that names where the worktree's `.git` lies. */
async function findRecord(repoRoot: string, worktree: string): Promise<string | undefined> {
  const shared = await gitOutput(repoRoot, ['rev-parse', '--git-common-dir']);
  const records = resolve(repoRoot, shared ?? '.git', 'worktrees');
  for (const name of await readdir(records).catch(() => [])) {
    const record = join(records, name);
    const place = await readFile(join(record, 'gitdir'), 'utf8').catch(() => '');
    if (resolve(record, place.trimEnd()) === join(worktree, '.git')) return record;
  }
  return undefined;
}
