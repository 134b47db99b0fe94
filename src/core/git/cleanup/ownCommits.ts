import { runGit } from '../runGit';
import { NO_WATCHER } from '../status';

/** For folders of any size: what cannot be read to its end would count as work for ever. */
export const THOROUGH = { timeoutMs: 30_000, maxBytes: 256 * 1024 * 1024 };

/** A build may fetch a single commit, which no remote branch names then. */
const FETCHED = ['--remotes', '--tags', 'FETCH_HEAD'];
const OWN_COMMITS = ['rev-list', '-n1', '--ignore-missing', 'HEAD', '--all', '--not', ...FETCHED, '--'];

/** Whether a clone has commits that no remote has. One that cannot be read counts as having some. */
export async function hasOwnCommits(folder: string, clone: string[] = []): Promise<boolean> {
  const run = await runGit(folder, [...NO_WATCHER, ...clone, ...OWN_COMMITS], THOROUGH);
  return !run.ok || run.stdout.trim() !== '';
}
