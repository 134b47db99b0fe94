import type { MergeKind } from '../../../shared/git/cleanGit';
import { lookWithGit } from '../look';
import { gitOutput, runGit } from '../runGit';
import { THOROUGH } from './ownCommits';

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

/** `probeSquash` also finds a branch that was merged as one commit; this leaves an unnamed commit behind. */
export async function checkMergedIntoBase(
  repoRoot: string,
  commit: string,
  base: string,
  probeSquash = false,
): Promise<MergeKind | undefined> {
  if (!commit) return undefined;
  const isAncestor = await runGit(repoRoot, ['merge-base', '--is-ancestor', commit, base]);
  if (isAncestor.ok) return 'ancestor';
  const isEquivalent =
    ((await hasNoMerges(repoRoot, commit, base)) && (await isPicked(repoRoot, commit, base))) ||
    (probeSquash && (await isSquashed(repoRoot, commit, base)));
  return isEquivalent ? 'patch_equivalent' : undefined;
}

/** `git cherry` passes over merges, and with them over what was changed to resolve conflicts. */
async function hasNoMerges(repoRoot: string, commit: string, base: string): Promise<boolean> {
  const merges = await runGit(repoRoot, ['rev-list', '--merges', '-n1', `${base}..${commit}`]);
  return merges.ok && !merges.stdout.trim();
}

/** Git's mark for commits that are alike passes over white space, which may be all that a change is about. */
async function isPicked(repoRoot: string, commit: string, base: string): Promise<boolean> {
  const list = async (...range: string[]) =>
    (await runGit(repoRoot, ['rev-list', '--no-merges', ...range], THOROUGH)).stdout
      .split('\n')
      .filter(Boolean);
  const own = await list(`${base}..${commit}`);
  const marked = await list('--cherry-mark', `${base}...${commit}`);
  if (own.length === 0 || !own.every((one) => marked.includes(`=${one}`))) return false;
  const alike = marked.filter((line) => line.startsWith('=')).map((line) => line.slice(1));
  const inBase = alike.filter((one) => !own.includes(one));
  const patches = await patchesOf(repoRoot, own);
  const known = new Set(await patchesOf(repoRoot, inBase));
  return patches.length === own.length && patches.every((patch) => known.has(patch));
}

/** What each commit changes, wherever in its files that stands. */
async function patchesOf(repoRoot: string, commits: string[]): Promise<string[]> {
  const asStored = ['--no-renames', '--no-color', '--no-textconv', '--no-ext-diff'];
  const show = ['log', '--no-walk', '--patch', ...asStored, '--format=%x00%H'];
  const { ok, stdout } = await lookWithGit(repoRoot, [...show, ...commits, '--'], THOROUGH);
  const patches = ok ? stdout.split(/\0\w{40,}\n/).slice(1) : [];
  return patches.map((patch) => patch.replace(/^(?:index|@@) .*/gm, ''));
}

/** Puts the whole branch into one commit and looks whether the base holds the like of it. */
async function isSquashed(repoRoot: string, commit: string, base: string): Promise<boolean> {
  const fork = await gitOutput(repoRoot, ['merge-base', base, commit]);
  const treeOf = (revision: string) => gitOutput(repoRoot, ['rev-parse', `${revision}^{tree}`]);
  const tree = await treeOf(commit);
  // A branch that has taken back its own changes would be the like of every commit without any.
  if (!fork || !tree || tree === (await treeOf(fork))) return false;
  // Git refuses a commit of nobody, also one that no branch will hold.
  const author = ['-c', 'user.name=Pelm', '-c', 'user.email=pelm@localhost'];
  const squashed = await gitOutput(repoRoot, [
    ...author,
    '-c',
    'commit.gpgsign=false',
    'commit-tree',
    tree,
    '-p',
    fork,
    '-m',
    'squash-probe',
  ]);
  return !!squashed && isPicked(repoRoot, squashed, base);
}
