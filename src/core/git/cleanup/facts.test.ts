/*
 * Checks what the cleanup code says of branches, worktrees, lock texts and debug files, mostly by
 * building a small repository with git commands and asking about it. A new repository is made
 * before each test and removed after it, so the helpers can share it through one variable. The
 * tests of merging shape a branch and main, then ask by commit id how the branch has come into
 * main. The worktree tests build states that are easy to misjudge and compare the count of
 * changes. The order of the git commands matters throughout, as most of them act on whatever is
 * checked out at that moment.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isPathInsideOrEqual } from '../paths';
import { TestRepository } from '../testRepository';
import { detectDeadLockPid } from './lockHolder';
import { checkMergedIntoBase, findMerged, resolveBaseRef } from './merged';
import { isNewCheckoutWithoutWork } from './newCheckout';
import { getNamedRefsContaining, getRemoteBranchesContaining } from './refs';
import { listRuntimeDebugFiles } from './runtimeDebugFiles';
import { readWorktreeStatus } from './worktreeStatus';

let repo: TestRepository;

beforeEach(async () => {
  repo = await TestRepository.create();
});
afterEach(() => repo.remove());

/**
 * The name is resolved first, because the check takes a commit. The answer merges two cases: work
 * copied commit by commit and work squashed into one both come back as "patch_equivalent".
 */
const isMerged = async (branch: string, probeSquash = false) =>
  checkMergedIntoBase(repo.root, await repo.git('rev-parse', branch), 'main', probeSquash);

/** Commits on a new branch, then goes back to main. */
async function branch(name: string, files: string[]): Promise<void> {
  // The branch begins at whatever is checked out, so a test that calls this on main gets a branch
  // from where main stands then. Each file becomes a commit of its own: ['b', 'c'] gives two
  // commits.
  await repo.git('checkout', '-b', name);
  for (const file of files) {
    repo.write(file, file);
    await repo.commit(file);
  }
  await repo.git('checkout', 'main');
}

test.each([
  ['merged', ['merge', '--no-ff', 'work'], 'ancestor', 'ancestor'],
  ['picked', ['cherry-pick', 'work~1', 'work'], 'patch_equivalent', 'patch_equivalent'],
  ['squashed', ['merge', '--squash', 'work'], undefined, 'patch_equivalent'],
  ['left alone', ['status'], undefined, undefined],
])('a branch that was %s', async (_how, command, plain, probed) => {
  await branch('work', ['a', 'b']);
  // Main gets a commit first, so that picked commits have another parent, and with it other ids,
  // than those of the branch. They can then be found only by what they change.
  repo.write('other', '');
  await repo.commit('main went on');
  await repo.git(...command);
  // A squash merge only stages the changes, so main does not have them before this commit.
  if (command.includes('--squash')) await repo.commit('squashed');
  expect(await isMerged('work')).toBe(plain);
  expect(await isMerged('work', true)).toBe(probed);
});

test('a merged branch counts as merged also where commits are older than those before them', async () => {
  // Makes a commit object with the tree of HEAD and moves no branch, so parents can be chosen
  // freely. The refs are set by hand further down.
  const commit = async (...parents: string[]) => {
    const flags = parents.flatMap((parent) => ['-p', parent]);
    return repo.git('commit-tree', 'HEAD^{tree}', ...flags, '-m', 'work');
  };
  vi.stubEnv('GIT_COMMITTER_DATE', '2020-01-01T00:00:00');
  const work = await commit('HEAD');
  // Work is the second parent of this merge, and nine commits follow on top of it. The commit
  // "around" then has HEAD as its first parent: from there HEAD is one step away, but work is
  // eleven.
  let main = await commit('HEAD', work);
  for (let more = 0; more < 9; more += 1) main = await commit(main);
  const around = await commit('HEAD', main);
  vi.unstubAllEnvs();
  await repo.git('update-ref', 'refs/heads/work', work);
  for (const base of [main, around]) {
    await repo.git('update-ref', 'refs/heads/main', base);
    expect(await isMerged('work')).toBe('ancestor');
  }
});

test('work done in a merge commit keeps a branch from counting as merged', async () => {
  await branch('side', ['side']);
  await branch('work', ['a']);
  await repo.git('checkout', 'work');
  // Stopping before the commit lets one more file into the merge, which neither parent has.
  await repo.git('merge', '--no-commit', '--no-ff', 'side');
  repo.write('only-in-the-merge', '');
  await repo.commit('merge');
  await repo.git('checkout', 'main');
  repo.write('other', '');
  await repo.commit('main went on');
  // Both ordinary commits are copied to main, so only the file added in the merge is lacking. A
  // merge in the line leaves its fork unknown, which rules out comparing commit by commit.
  await repo.git('cherry-pick', 'side', 'work^1');
  expect(await isMerged('work')).toBeUndefined();
});

// Each row gives the base's text first, then the branch's. In the last one, a pattern that took a
// carriage return for the start of a line would drop "@@ 1" and "@@ 2" as if they were hunk
// headers, and the two patches would look the same.
test.each([
  ['white space', '    c()\n', 'c()\n'],
  ['a letter that is not UTF-8', '# M\xfcller\n', '# M\xf6ller\n'],
  ['what follows a lone carriage return', '#\r@@ 1\n', '#\r@@ 2\n'],
])('a branch that differs from the base in %s alone is not merged', async (_what, inBase, inBranch) => {
  const change = async (text: string) => {
    // In latin1, \xfc and \xf6 reach the disk as single bytes that are not valid UTF-8 here. Read
    // back as UTF-8, both would turn into the same replacement character and the difference would
    // be lost.
    writeFileSync(join(repo.root, 'run.py'), `if ready:\n    a()\n${text}b()\n`, 'latin1');
    await repo.commit('change');
  };
  await change('');
  await repo.git('checkout', '-b', 'work');
  await change(inBranch);
  await repo.git('checkout', 'main');
  await change(inBase);
  expect(await isMerged('work', true)).toBeUndefined();
});

test('a branch that changes the same words in another place is not merged, however little git shows around changes', async () => {
  // With no lines of context, both sides would show just "wait = 30" becoming "wait = 60", and the
  // hunk headers that tell the places apart are dropped before hashing. The patches are therefore
  // read with a fixed context of three lines, which takes in "[part 0]" or "[part 1]".
  await repo.git('config', 'diff.context', '0');
  const change = async (...waits: number[]) => {
    repo.write('settings', waits.map((wait, part) => `[part ${part}]\nwait = ${wait}\n`).join('\n'));
    await repo.commit('change');
  };
  await change(30, 30);
  await repo.git('checkout', '-b', 'work');
  await change(30, 60);
  await repo.git('checkout', 'main');
  await change(60, 30);
  expect(await isMerged('work', true)).toBeUndefined();
});

test('a branch that has taken back its work is not the like of an empty commit', async () => {
  await branch('work', ['a']);
  await repo.git('commit', '--allow-empty', '-m', 'start the checks again');
  await repo.git('checkout', 'work');
  // The branch now ends with the tree it began with, so its squashed form has an empty patch, just
  // like the empty commit on main.
  await repo.git('revert', '--no-edit', 'HEAD');
  expect(await isMerged('work', true)).toBeUndefined();
});

test('of many branches, each is judged by what the base has got since it began', async () => {
  await branch('copied', ['a']);
  await branch('squashed', ['b', 'c']);
  repo.write('other', '');
  await repo.commit('main went on');
  await repo.git('cherry-pick', 'copied');
  // Main takes the copy back, yet "copied" still counts as picked, since main got the copy after
  // that branch began. "redone" begins after both the copy and its revert, so the old copy says
  // nothing about it.
  await repo.git('revert', '--no-edit', 'HEAD');
  await repo.git('merge', '--squash', 'squashed');
  await repo.commit('squashed');
  await repo.git('checkout', '-b', 'redone');
  await repo.git('cherry-pick', 'copied');
  const names = ['main', 'copied', 'squashed', 'redone'];
  const heads = (await repo.git('rev-parse', ...names)).split('\n');
  // The last id names no commit. It must neither spoil the answers for the others nor get an
  // entry: the three entries are main, copied and squashed.
  const merged = await findMerged(repo.root, 'main', [...heads, 'f'.repeat(40)], () => true);
  expect(heads.map((head) => merged.get(head))).toEqual(['ancestor', 'picked', 'squashed', undefined]);
  expect(merged.size).toBe(3);
});

test('the base is what the remote calls its head, else the usual names', async () => {
  expect(await resolveBaseRef(repo.root)).toBe('main');
  await repo.git('update-ref', 'refs/remotes/origin/master', 'HEAD');
  // The local main still exists, but the usual names of the remote are tried before the local
  // ones.
  expect(await resolveBaseRef(repo.root)).toBe('origin/master');
  await repo.git('update-ref', 'refs/remotes/origin/trunk', 'HEAD');
  await repo.git('symbolic-ref', 'refs/remotes/origin/HEAD', 'refs/remotes/origin/trunk');
  expect(await resolveBaseRef(repo.root)).toBe('origin/trunk');
  const head = await repo.git('rev-parse', 'HEAD');
  expect(await getRemoteBranchesContaining(repo.root, head)).toEqual(['origin/master', 'origin/trunk']);
  expect(await getNamedRefsContaining(repo.root, head)).toContain('main');
});

test('a worktree inside another is a change of it, even where git ignores the folder', async () => {
  expect(await readWorktreeStatus(repo.root)).toEqual({ ok: true, dirtyCount: 0, ignored: [] });
  await repo.git('worktree', 'add', 'inner/seen');
  expect(await readWorktreeStatus(repo.root)).toMatchObject({ dirtyCount: 1 });
  repo.write('.git/info/exclude', '/hidden/\n');
  await repo.git('worktree', 'add', 'hidden');
  // The ignored worktree counts as a change and is listed as ignored too, so the two results
  // overlap.
  expect(await readWorktreeStatus(repo.root)).toEqual({ ok: true, dirtyCount: 2, ignored: ['hidden/'] });
  expect(await readWorktreeStatus(join(repo.root, 'inner/seen'))).toMatchObject({ dirtyCount: 0 });
  // A folder that cannot be read reports one change besides the failure, so its count alone does
  // not look like that of an unchanged worktree.
  expect(await readWorktreeStatus(join(repo.root, 'gone'))).toMatchObject({ ok: false, dirtyCount: 1 });
});

/** In a folder that git ignores. */
async function innerClone(name: string, ...flags: string[]): Promise<(...args: string[]) => Promise<string>> {
  repo.write('.git/info/exclude', 'ignored\n');
  await repo.git('clone', ...flags, `file://${repo.root}`, `ignored/${name}`);
  return (...args) => repo.git('-C', `ignored/${name}`, '-c', 'user.name=T', '-c', 'user.email=t@t', ...args);
}

test.each<[string, () => Promise<unknown>]>([
  ['a changed file marked --skip-worktree', () => repo.git('update-index', '--skip-worktree', 'readme')],
  [
    'a changed file marked --assume-unchanged',
    () => repo.git('update-index', '--assume-unchanged', 'readme'),
  ],
  [
    'a paused merge',
    async () => {
      await branch('work', ['a']);
      // The "ours" strategy keeps the tree as it is, so git status lists nothing and only the
      // waiting merge is left to notice.
      await repo.git('merge', '--no-ff', '--no-commit', '--strategy=ours', 'work');
    },
  ],
  [
    'a clone with a new file',
    async () => {
      await innerClone('a "clone"');
      repo.write('ignored/a "clone"/new', '');
    },
  ],
  [
    'a clone with a commit of its own',
    async () => {
      const git = await innerClone('clone');
      await git('commit', '--allow-empty', '-m', 'own');
      // HEAD steps back from the new commit, so only the clone's branch still holds it.
      await git('checkout', 'HEAD~1');
    },
  ],
  [
    'a clone in place of an ignored folder, with a commit that only a tag holds,',
    async () => {
      const git = await innerClone('');
      await git('commit', '--allow-empty', '-m', 'own');
      await git('tag', 'own');
      await git('reset', '--hard', 'HEAD~1');
    },
  ],
])('%s is a change, though git status does not tell of it', async (what, make) => {
  await make();
  // The file is changed only after it was marked; the other rows make their whole state
  // themselves.
  if (what.includes('marked')) repo.write('readme', 'mine');
  expect(await repo.git('status', '--porcelain')).toBe('');
  expect(await readWorktreeStatus(repo.root)).toMatchObject({ ok: true, dirtyCount: 1 });
});

test('a sparse checkout, a bisect that was left, and what a build has fetched are no changes', async () => {
  repo.write('left-out/file', '');
  await repo.commit('second');
  await repo.git('update-index', '--assume-unchanged', 'readme');
  // This takes left-out/file off the disk and marks its entry. Marked files that are absent are
  // not counted, and readme is marked but unchanged, so neither adds to the count.
  await repo.git('sparse-checkout', 'set', 'kept');
  await repo.git('bisect', 'start');
  await innerClone('clone');
  await repo.git('checkout', '--detach');
  await repo.git('commit', '--allow-empty', '-m', 'release');
  await repo.git('tag', 'v1');
  await repo.git('checkout', 'main');
  const git = await innerClone('at a tag', '--branch=v1', '--depth=1');
  await git('commit', '--allow-empty', '-m', 'taken back');
  // After this no branch or tag holds the extra commit, only the clone's log, and that is not
  // counted as work.
  await git('reset', '--hard', 'v1');
  await repo.git('init', 'ignored/fetched');
  // The commit is kept under a ref that is neither a branch, a tag nor a remote branch, and the
  // repository has no remote configured. Such fetched commits must not pass for the repository's
  // own.
  await repo.git('-C', 'ignored/fetched', 'fetch', '--no-tags', repo.root, 'v1:refs/west/v1');
  await repo.git('-C', 'ignored/fetched', 'fetch', repo.root, 'main');
  await repo.git('-C', 'ignored/fetched', 'checkout', 'FETCH_HEAD');
  await repo.git('init', 'ignored/empty');
  expect(await readWorktreeStatus(repo.root)).toEqual({ ok: true, dirtyCount: 0, ignored: ['ignored/'] });
});

test('a fresh checkout is new for a day, or until work is done in it', async () => {
  await repo.git('branch', 'fresh');
  const isNew = (ref: string, later = 0) =>
    isNewCheckoutWithoutWork(repo.root, ref, Date.now() / 1000 + later);
  expect(await isNew('refs/heads/fresh')).toBe(true);
  // The limit itself is outside: at a full day after the branch was made, the age is no longer
  // less than the grace period.
  expect(await isNew('refs/heads/fresh', 24 * 60 * 60)).toBe(false);
  expect(await isNew('refs/heads/main')).toBe(false);
});

test('a folder whose name begins like a worktree lies outside it', () => {
  // A name may begin with two dots without leading to the parent folder, and in the next line a
  // shared beginning of the path does not make a folder an inner one.
  expect(isPathInsideOrEqual(join(repo.root, '..src'), repo.root)).toBe(true);
  expect(isPathInsideOrEqual(`${repo.root}-2`, repo.root)).toBe(false);
});

test('debug files are what debugging writes, not folders or notes', () => {
  const folder = join(repo.root, '.agents/runtime');
  // This folder bears a name like a log file, to show that the name alone is not enough.
  mkdirSync(join(folder, 'logs.log'), { recursive: true });
  for (const name of ['notes.txt', 'trace.json']) writeFileSync(join(folder, name), '');
  expect(listRuntimeDebugFiles(repo.root)).toEqual(['trace.json']);
});

test('a lock is dead only when it names a process that is gone', () => {
  expect(detectDeadLockPid('agent (pid 2147483646)')).toBe(true);
  expect(detectDeadLockPid(`agent (PID ${process.pid})`)).toBe(false);
  // The number is the one that counted as dead above, so only the word decides: "pid" inside
  // "rapid" does not start at a word boundary.
  expect(detectDeadLockPid('rapid 2147483646')).toBe(false);
  expect(detectDeadLockPid(null)).toBe(false);
});
