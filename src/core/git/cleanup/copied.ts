import { createHash } from 'node:crypto';
import { lookWithGit } from '../look';
import { gitOutput, runGit } from '../runGit';
import { inBatches, linesOf, withInput } from './batches';
import { THOROUGH } from './ownCommits';

/** Each call reads all patches of its commits into memory. */
const PATCHES_AT_ONCE = 50;

/** A commit that the base lacks, with the one before it if the base lacks that too. */
export interface OwnCommit {
  id: string;
  before?: OwnCommit;
  /** Some commit of the base that it builds on; none where it has a history of its own. */
  left?: string;
  /** Where its line has left the base; unknown where there are merges in the line. */
  fork?: string;
}

/** A line of commits that the base may hold the like of. */
export interface Candidate {
  tip: string;
  /** It is one commit that stands for all of a branch. */
  isSquashed: boolean;
  fork: string;
  line: OwnCommit;
}

/** Those of which the base holds the like of each commit. */
export async function findCopied(
  repoRoot: string,
  base: string,
  candidates: Candidate[],
): Promise<Candidate[] | undefined> {
  const forks = new Set(candidates.map(({ fork }) => fork));
  const start = await gitOutput(repoRoot, ['merge-base', '--octopus', base, ...forks]);
  const inBase = start && (await readFileLists(repoRoot, ['--no-merges', `${start}..${base}`]));
  const ids = [...new Set(candidates.flatMap(({ line }) => idsOf(line)))];
  const own = inBase && (await readFileLists(repoRoot, ['--no-walk', '--stdin'], ids));
  if (!own) return undefined;

  // Few commits change the same files: only those are read.
  const byFiles = new Map<string | undefined, string[]>();
  for (const [id, files] of inBase) {
    const others = byFiles.get(files);
    if (others) others.push(id);
    else byFiles.set(files, [id]);
  }
  const likely = candidates.filter(({ line }) => isEach(line, (id) => byFiles.has(own.get(id))));
  const wanted = [...new Set(likely.flatMap(({ line }) => idsOf(line)))];
  const patches = await patchesOf(repoRoot, wanted);
  const asked = new Set(patches.values());
  const lists = new Set(wanted.map((id) => own.get(id)));
  const found = await patchesOf(
    repoRoot,
    [...lists].flatMap((files) => byFiles.get(files) ?? []),
  );
  const likes = [...found].filter(([, patch]) => asked.has(patch));
  if (likes.length === 0) return [];
  const builtOn = await findAncestors(
    repoRoot,
    `${start}..${base}`,
    likes.map(([id]) => id),
  );
  if (!builtOn) return undefined;
  return likely.filter(({ isSquashed, fork, line }) => {
    // What the base had before the branch left it is no copy: it may have been taken back since, and be redone here.
    const old = builtOn.get(fork) ?? 0n;
    const copies = likes.filter((_, index) => !(old & (1n << BigInt(index))));
    const known = new Set(copies.map(([, patch]) => patch));
    // A branch that has taken back its own changes would be the like of every commit without any.
    if (isSquashed) known.delete(NO_CHANGES);
    return isEach(line, (id) => known.has(patches.get(id) ?? ''));
  });
}

/** The files that each commit changes. */
async function readFileLists(
  repoRoot: string,
  which: string[],
  input: string[] = [],
): Promise<Map<string, string> | undefined> {
  const show = ['log', '--name-only', ...AS_STORED, '--format=%x00%H', ...which, '--'];
  const { ok, stdout } = await lookWithGit(repoRoot, show, withInput(input));
  return ok ? new Map(entriesOf(stdout)) : undefined;
}

/** Each commit with what git says of it. */
const entriesOf = (log: string): [string, string][] =>
  log
    .split(/\0(?=\w{40,}\n)/)
    .slice(1)
    .map((entry) => {
      const end = entry.indexOf('\n');
      return [entry.slice(0, end), entry.slice(end + 1)];
    });

function isEach(line: OwnCommit, test: (id: string) => boolean): boolean {
  for (let commit: OwnCommit | undefined = line; commit; commit = commit.before) {
    if (!test(commit.id)) return false;
  }
  return true;
}

function idsOf(line: OwnCommit): string[] {
  const ids: string[] = [];
  isEach(line, (id) => ids.push(id) > 0);
  return ids;
}

/** Which of the named commits each commit in a range builds on, itself included: a bit for each of them. */
async function findAncestors(
  repoRoot: string,
  range: string,
  named: string[],
): Promise<Map<string, bigint> | undefined> {
  const bits = new Map(named.map((id, index) => [id, 1n << BigInt(index)]));
  const list = ['rev-list', '--topo-order', '--reverse', '--parents', range, '--'];
  const { ok, stdout } = await runGit(repoRoot, list, THOROUGH);
  const ancestors = new Map<string, bigint>();
  for (const entry of linesOf(stdout)) {
    const [id = '', ...parents] = entry.split(' ');
    const inherited = parents.reduce((all, parent) => all | (ancestors.get(parent) ?? 0n), 0n);
    ancestors.set(id, inherited | (bits.get(id) ?? 0n));
  }
  return ok ? ancestors : undefined;
}

/** What each commit changes, wherever in its files that stands, as a hash. */
async function patchesOf(repoRoot: string, commits: string[]): Promise<Map<string, string>> {
  // Whoever sees no lines around a change has the same lines changed anywhere.
  const patch = ['--patch', '--unified=3', '--full-index', ...AS_STORED];
  const show = ['log', '--no-walk', '--stdin', ...patch, '--format=%x00%H'];
  const patches = new Map<string, string>();
  for (let at = 0; at < commits.length; at += PATCHES_AT_ONCE) {
    const read = await inBatches(commits.slice(at, at + PATCHES_AT_ONCE), async (batch) => {
      const { ok, stdout } = await lookWithGit(repoRoot, show, { ...withInput(batch), encoding: 'latin1' });
      return ok ? entriesOf(stdout) : undefined;
    });
    for (const [id, text] of read) patches.set(id, hash(text.replace(PLACES, '')));
  }
  return patches;
}

const AS_STORED = [
  '--no-renames',
  '--no-color',
  '--no-textconv',
  '--no-ext-diff',
  '--ignore-submodules=none',
];
/**
 * Of a binary file git shows no more than which contents it had and has. A carriage return, which may stand inside a
 * line of a file, begins no line here.
 */
const PLACES = /(?<![^\n])(?:index [^\n]*\n(?!Binary files )|@@ [^\n]*)/g;

const hash = (text: string) => createHash('sha256').update(text).digest('hex');
const NO_CHANGES = hash('');
