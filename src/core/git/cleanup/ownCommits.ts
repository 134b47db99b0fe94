import { lookWithGit } from '../look';
import { runGit } from '../runGit';
import { NO_WATCHER } from '../status';

/** For folders of any size: what cannot be read to its end would count as work for ever. */
export const THOROUGH = { timeoutMs: 30_000, maxBytes: 256 * 1024 * 1024 };

/** A build may fetch a single commit, which no remote branch names then; `west` keeps its branches elsewhere. */
const FETCHED = ['--remotes', '--glob=refs/west', 'FETCH_HEAD'];
const MADE_BY = /^(commit|rebase|cherry-pick|am|revert|(merge|pull)\b(?!.*: Fast-forward$))\b/;

/** Whether a clone has commits that no remote has. One that cannot be read counts as having some. */
export async function hasOwnCommits(folder: string, clone: string[] = []): Promise<boolean> {
  const list = async (...options: string[]) => {
    const known = ['--not', ...FETCHED, ...options];
    const command = ['rev-list', '--ignore-missing', 'HEAD', '--all', ...known, '--'];
    const { ok, stdout } = await runGit(folder, [...NO_WATCHER, ...clone, ...command], THOROUGH);
    return ok ? stdout.split('\n').filter(Boolean) : undefined;
  };
  if ((await list('-n1'))?.length === 0) return false;
  if ((await list('-n1', '--tags'))?.length !== 0) return true;
  // A tag may be fetched as well as made here, and so may its commits.
  const made = await commitsMadeHere(folder, clone);
  return (await list())?.some((commit) => made?.has(commit) ?? true) ?? true;
}

async function commitsMadeHere(folder: string, clone: string[]): Promise<Set<string> | undefined> {
  const log = ['log', '--walk-reflogs', '--ignore-missing', '--format=%H%x09%gs', 'HEAD', '--branches', '--'];
  const { ok, stdout } = await lookWithGit(folder, [...clone, ...log], THOROUGH);
  const entries = stdout.split('\n').map((line) => line.split('\t'));
  const made = entries.filter(([, subject = '']) => MADE_BY.test(subject));
  return ok ? new Set(made.map(([commit = '']) => commit)) : undefined;
}
