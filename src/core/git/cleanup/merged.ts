import type { MergeKind } from '../../../shared/git/cleanGit';
import { mapLimited } from '../../../shared/mapLimited';
import { gitOutput, runGit } from '../runGit';
import { inBatches, linesOf, withInput } from './batches';
import { type Candidate, findCopied, type OwnCommit } from './copied';
import { THOROUGH } from './ownCommits';

const PROBES_AT_ONCE = 4;
const USUAL_BASES = ['origin/main', 'origin/master', 'main', 'master'];

/** The ref against which a repository's branches count as merged. */
export async function resolveBaseRef(repoRoot: string): Promise<string> {
  const remoteHead = await gitOutput(repoRoot, [
    'symbolic-ref',
    '--quiet',
    '--short',
    'refs/remotes/origin/HEAD',
  ]);
  for (const ref of remoteHead ? [remoteHead, ...USUAL_BASES] : USUAL_BASES) {
    if (await gitOutput(repoRoot, ['rev-parse', '--verify', ref])) return ref;
  }
  return 'HEAD';
}

/** How the work of a commit has come into the base: as it is, copied commit by commit, or all in one commit. */
export type Merge = 'ancestor' | 'picked' | 'squashed';

interface Search {
  repoRoot: string;
  base: string;
  own: Map<string, OwnCommit>;
}

/** `probeSquash` also finds a branch that was merged as one commit; this leaves an unnamed commit behind. */
export async function checkMergedIntoBase(
  repoRoot: string,
  commit: string,
  base: string,
  probeSquash = false,
): Promise<MergeKind | undefined> {
  return mergeKindOf((await findMerged(repoRoot, base, [commit], () => probeSquash)).get(commit));
}

export const mergeKindOf = (merge: Merge | undefined): MergeKind | undefined =>
  merge === 'ancestor' || !merge ? merge : 'patch_equivalent';

/** The same for many commits: the history of the base is long, and read only once for all of them. */
export async function findMerged(
  repoRoot: string,
  base: string,
  commits: readonly string[],
  probesSquash: (commit: string) => boolean,
): Promise<Map<string, Merge>> {
  const search: Search = { repoRoot, base, own: new Map() };
  const tips = [...new Set(commits)].filter(Boolean);
  const found = await inBatches(tips, (batch) => findOwnCommits(search, batch));
  const missed = new Set(
    await inBatches(
      found.filter(({ line }) => line?.left),
      (batch) => findMissed(search, batch),
    ),
  );
  const merged = new Map<string, Merge>();
  const candidates: Candidate[] = [];
  await mapLimited(found, PROBES_AT_ONCE, async ({ tip, line }) => {
    if (!line) return merged.set(tip, 'ancestor');
    const isInBase = line.left
      ? missed.has(tip)
      : (await runGit(repoRoot, ['merge-base', '--is-ancestor', tip, base])).ok;
    if (isInBase) return merged.set(tip, 'ancestor');
    // A merge may hold work of its own, done to resolve conflicts: then only all of the branch can be compared.
    if (line.fork) candidates.push({ tip, isSquashed: false, fork: line.fork, line });
    const squashed = probesSquash(tip) && (await squash(search, line));
    if (squashed) candidates.push({ tip, isSquashed: true, ...squashed });
  });
  const copied = await inBatches(candidates, (batch) => findCopied(repoRoot, base, batch));
  for (const { tip, isSquashed } of copied) {
    if (merged.get(tip) !== 'picked') merged.set(tip, isSquashed ? 'squashed' : 'picked');
  }
  return merged;
}

interface Tip {
  tip: string;
  line?: OwnCommit;
}

async function findOwnCommits({ repoRoot, base, own }: Search, tips: string[]): Promise<Tip[] | undefined> {
  const list = ['rev-list', '--topo-order', '--reverse', '--parents', '--stdin'];
  const { ok, stdout } = await runGit(repoRoot, list, withInput([...tips, `^${base}`]));
  if (!ok) return undefined;
  for (const entry of linesOf(stdout)) {
    const [id = '', ...parents] = entry.split(' ');
    const before = own.get(parents[0] ?? '');
    const left = parents.map((parent) => (own.has(parent) ? own.get(parent)?.left : parent)).find(Boolean);
    const isLine = parents.length === 1 && (!before || !!before.fork);
    own.set(id, { id, before, left, fork: isLine ? left : undefined });
  }
  return tips.map((tip) => ({ tip, line: own.get(tip) }));
}

/** Where a clock was wrong, git takes commits for missing that the base has after all. It never does the reverse. */
async function findMissed({ repoRoot, base }: Search, tips: Tip[]): Promise<string[] | undefined> {
  const places = new Set(tips.map(({ line }) => line?.left ?? base));
  const start = await gitOutput(repoRoot, ['merge-base', '--octopus', base, ...places]);
  const list = ['rev-list', `${start}..${base}`, '--'];
  const { ok, stdout } = await runGit(repoRoot, list, THOROUGH);
  const inBase = new Set(linesOf(stdout));
  return ok ? tips.map(({ tip }) => tip).filter((tip) => inBase.has(tip)) : undefined;
}

/** Puts a whole branch into one commit. */
async function squash(
  { repoRoot, base, own }: Search,
  { id, before, fork }: OwnCommit,
): Promise<Pick<Candidate, 'fork' | 'line'> | undefined> {
  const isOneCommit = fork && !before;
  const start = isOneCommit ? undefined : (fork ?? (await gitOutput(repoRoot, ['merge-base', base, id])));
  if (!start) return undefined;
  // Git refuses a commit of nobody, also one that no branch will hold.
  const author = ['-c', 'user.name=Pelm', '-c', 'user.email=pelm@localhost', '-c', 'commit.gpgsign=false'];
  const commit = ['commit-tree', `${id}^{tree}`, '-p', start, '-m', 'squash-probe'];
  const squashed = await gitOutput(repoRoot, [...author, ...commit]);
  if (!squashed) return undefined;
  const line = { id: squashed };
  own.set(squashed, line);
  return { fork: start, line };
}
