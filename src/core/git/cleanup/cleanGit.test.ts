/*
 * Runs the inspection and the clean-up against real repositories, without mocking git. Each test
 * starts with a new TestRepository, puts worktrees, clones or submodules beside its project "app",
 * and brings them into states where work could be lost. It then scans, executes a request that is
 * often built from the scan, and compares rows, logs and what is left on disk. The order of the
 * git commands matters, since later ones build on the commits and branches of earlier ones.
 */
import { existsSync, mkdirSync, renameSync, rmSync, symlinkSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CleanGitInspection, CleanGitRequest } from '../../../shared/git/cleanGit';
import { runGit } from '../runGit';
import { TestRepository } from '../testRepository';
import { executeCleanGit, inspectCleanGit } from './cleanGit';

/**
 * Git refuses by default to clone a submodule from a local path.
 */
const LOCAL_CLONES = ['-c', 'protocol.file.allow=always'];
/**
 * A commit needs an identity, and the clones and repositories made here are given none of their
 * own.
 */
const SIGNED = ['-c', 'user.name=Test', '-c', 'user.email=test@example.com'];

let repo: TestRepository;

beforeEach(async () => {
  repo = await TestRepository.create();
});
// The last test stubs a variable that makes git refuse repositories; it must not outlive its test.
afterEach(() => {
  vi.unstubAllEnvs();
  return repo.remove();
});

/**
 * Names start from the folder around the project: "app" is the project itself,
 * "app/.worktrees/inside" lies within it.
 */
const at = (name: string) => join(repo.folder, name);
const gitIn = (name: string, ...args: string[]) =>
  repo.git('-C', at(name), ...SIGNED, ...LOCAL_CLONES, ...args);

/**
 * The file's name is also its content. A second commit in the same folder therefore needs another
 * name, or there would be nothing to commit. Returns the full hash.
 */
async function commitIn(name: string, file = basename(name)): Promise<string> {
  repo.write(`../${name}/${file}.txt`, file);
  await gitIn(name, 'add', `${file}.txt`);
  await gitIn(name, 'commit', '-m', file);
  return gitIn(name, 'rev-parse', 'HEAD');
}

/** A worktree beside the repository, with one commit of its own. */
async function worktree(name: string, ...flags: string[]): Promise<string> {
  // Without "--detach" or "-b", git also creates a branch called like the last part of the path.
  await repo.git('worktree', 'add', ...flags, at(name));
  return commitIn(name);
}

async function mergedWorktree(name: string, ...flags: string[]): Promise<void> {
  // The worktree starts from the project's HEAD, so this merge is a fast-forward and the branch
  // ends up at the same commit as the project's.
  await repo.git('merge', await worktree(name, ...flags));
}

/**
 * Nothing is chosen unless a test says so, so what happens comes from the parts it passes.
 */
const request = (part: Partial<CleanGitRequest>): CleanGitRequest => ({
  projectPath: repo.root,
  worktreePaths: [],
  pruneStaleWorktrees: false,
  branchNames: [],
  cleanRuntimeFiles: false,
  ...part,
});

/**
 * What a user sends who accepts the whole proposal. The heads go along so that a worktree with
 * commits made after the scan can be told from the one that was shown.
 */
function allRecommended({ worktrees, mergedBranches }: CleanGitInspection): CleanGitRequest {
  const chosen = worktrees.filter((row) => row.recommended);
  return request({
    worktreePaths: chosen.map(({ path }) => path),
    worktreeHeads: Object.fromEntries(chosen.map(({ path, head }) => [path, head])),
    branchNames: mergedBranches.filter((row) => row.recommended).map(({ name }) => name),
  });
}

test('cleaning all that is recommended loses no commit and no file', async () => {
  for (const name of [
    'merged',
    'dirty',
    'locked',
    'terminal',
    'outer',
    'gone',
    'patching',
    'staged',
    'grown',
    'develop',
  ])
    await mergedWorktree(name);
  await mergedWorktree('moved', '--detach');
  // Two commits become one on main, so neither is an ancestor of it; the merge can be recognised
  // only by content.
  await worktree('squashed');
  await commitIn('squashed', 'more');
  await repo.git('merge', '--squash', 'squashed');
  await repo.commit('squashed');
  // Main gets a copy of this worktree's ordinary commit through the cherry-pick below. What
  // remains unique is the file added while merging, which neither parent of the merge commit has.
  await worktree('resolved');
  await commitIn('app');
  await gitIn('resolved', 'merge', '--no-commit', '--no-ff', 'main');
  const unique = [await commitIn('resolved', 'only-in-the-merge')];
  await repo.git('cherry-pick', 'resolved^1');
  // "lost" is detached and its folder is deleted below, so only git's record of the worktree still
  // leads to its commit.
  unique.push(
    await worktree('unpushed'),
    await worktree('detached', '--detach'),
    await worktree('lost', '--detach'),
  );
  // Detached as well, but the tag keeps the commit when the worktree goes.
  unique.push(await worktree('tagged', '--detach'));
  await gitIn('tagged', 'tag', 'v1');
  await repo.git('worktree', 'add', at('fresh'));
  await repo.git('worktree', 'lock', at('locked'));
  // The exclude file counts for the linked worktrees too, so git's status in "outer" does not
  // mention "inner". Removing "outer" would still take the unsaved note in "inner" with it.
  repo.write('.git/info/exclude', 'inner\n');
  await repo.git('worktree', 'add', at('outer/inner'));
  const unsaved = ['dirty/note', 'outer/inner/note'];
  for (const file of unsaved) repo.write(`../${file}`, '');
  // This patch lies in git's record of the worktree, not in its folder. It survives the deletion
  // of the folder below, but would not survive pruning.
  repo.write('.git/worktrees/patching/rebase-apply/0001', 'the only copy');
  repo.write('../staged/note', 'the only copy');
  // After the folder is deleted, only the index in the worktree's record still refers to this
  // content.
  await gitIn('staged', 'add', 'note');
  for (const name of ['gone', 'patching', 'staged', 'lost']) rmSync(at(name), { recursive: true });

  const options = { activeTerminalCwds: async () => [at('terminal')] };
  const scan = await inspectCleanGit(repo.root, options);
  const rows = scan.worktrees.map((row) => [
    basename(row.path),
    `${row.syncState}${row.recommended ? ' ✓' : ''}`,
  ]);
  // A tick marks a recommended row. "gone" gets one since nothing depends on its record, while
  // "lost", "patching" and "staged" are just as missing but hold work. "develop", "terminal" and
  // "fresh" are merged, yet are left to the user.
  expect(Object.fromEntries(rows)).toEqual({
    app: 'main',
    merged: 'merged ✓',
    squashed: 'merged ✓',
    moved: 'merged ✓',
    grown: 'merged ✓',
    tagged: 'detached_safe ✓',
    gone: 'prunable ✓',
    lost: 'prunable',
    patching: 'prunable',
    staged: 'prunable',
    develop: 'merged',
    terminal: 'merged',
    fresh: 'merged',
    resolved: 'unpushed',
    unpushed: 'unpushed',
    detached: 'unpushed',
    dirty: 'dirty',
    outer: 'dirty',
    inner: 'dirty',
    locked: 'locked',
  });

  // Both change after the scan. "moved" is detached, so its new commit would go with the worktree;
  // "grown" has a branch that keeps it.
  unique.push(await commitIn('moved', 'late'), await commitIn('grown', 'late'));
  const result = await executeCleanGit({ ...allRecommended(scan), pruneStaleWorktrees: true }, options);
  // Six worktrees were recommended and "moved" is refused, which leaves five. Of the branches
  // "merged", "gone" and "grown" the last is refused, which leaves two. Pruning counts as done
  // although its own step is refused, because removing the missing "gone" dropped its record.
  expect(result).toMatchObject({ ok: false, removedWorktrees: 5, deletedBranches: 2, prunedWorktrees: true });
  expect(
    result.logs.filter(({ ok }) => !ok).map(({ target, message }) => `${basename(target)}: ${message}`),
  ).toEqual([
    'moved: Skipped: new commits since the scan.',
    `worktrees: Skipped: pruning would also forget ${at('lost')}, which holds work that is nowhere else.`,
    'grown: Skipped: grown is not merged into main.',
  ]);
  // "--all" starts from the HEADs of the worktrees too, so commits on no branch are found while
  // their worktree is registered.
  expect((await repo.git('rev-list', '--all')).split('\n')).toEqual(expect.arrayContaining(unique));
  for (const path of [...unsaved, 'terminal', 'locked']) expect(existsSync(at(path)), path).toBe(true);
});

test('what happens in a worktree while an earlier one is removed still protects it', async () => {
  for (const name of ['a', 'b', 'c']) await mergedWorktree(name);
  const steps: string[] = [];
  // The doubled "a" is handled once, so five items are counted. The terminal in "b" shows up only
  // when "a" is gone, and "c" gets its file when "b" is announced: both are noticed only if looked
  // at right before removal.
  const { logs } = await executeCleanGit(
    request({ worktreePaths: ['a', 'a', 'b', 'c', 'app', 'none'].map(at) }),
    {
      activeTerminalCwds: async () => (existsSync(at('a')) ? [] : [at('b')]),
      onProgress: ({ phase, completed, total, item }) => {
        steps.push(`${phase} ${completed}/${total}`);
        if (item === at('b')) repo.write('../c/note', '');
        // A listener that fails must not stop the work.
        throw new Error('The window is gone.');
      },
    },
  );
  expect(logs.map(({ message }) => message)).toEqual([
    'Removed clean worktree',
    'Skipped: an open Pelm terminal uses this worktree.',
    'Aborted: worktree has uncommitted or untracked changes.',
    'Skipped protected main/active project worktree.',
    'Worktree is no longer registered.',
  ]);
  // The rescan counts three worktrees (app, b, c) and four branches (main, a, b, c), as the branch
  // of the removed "a" was not chosen.
  expect([...steps.slice(0, 2), steps.at(-1)]).toEqual(['prepare 0/0', 'remove-worktrees 0/5', 'rescan 7/7']);
});

test('worktrees that were moved together with the project are not forgotten, and can be connected again', async () => {
  const names = ['app/.worktrees/inside', 'beside', 'gone', 'stayed'];
  for (const name of names) await mergedWorktree(name);
  rmSync(at('gone'), { recursive: true });
  mkdirSync(at('office'));
  // The records in the project still name the old places. "stayed" does not move, but its link
  // leads to where the project was.
  for (const name of ['app', 'beside']) renameSync(at(name), at(`office/${name}`));
  const rows = async () => {
    const { worktrees } = await inspectCleanGit(at('office/app'));
    return worktrees
      .slice(1)
      .map(({ syncState, recommended, detail }) => ({ syncState, recommended, detail }));
  };
  // Given the new path, git connects the record and the moved folder again.
  const repair = (name: string) => ['worktree', 'repair', at(`office/${name}`)];
  const moved = (name: string) => ({
    syncState: 'prunable',
    recommended: false,
    detail: expect.stringContaining(`git worktree repair "${at(`office/${name}`)}"`),
  });
  const missing = { syncState: 'prunable', recommended: true };
  const unreadable = { syncState: 'dirty', detail: expect.stringContaining('git worktree repair') };
  expect(await rows()).toMatchObject([moved('app/.worktrees/inside'), moved('beside'), missing, unreadable]);
  for (const name of names.slice(0, 2)) await runGit(at('office/app'), repair(name));
  const states = (await rows()).map(({ syncState }) => syncState);
  // "stayed" is readable again without being named, since git's repair also renews the links of
  // the other worktrees. Only "gone" remains prunable.
  expect(states.sort()).toEqual(['merged', 'merged', 'merged', 'prunable']);
});

test('worktrees of a project behind a link are named as the project is, and can be removed so', async () => {
  await mergedWorktree('beside');
  symlinkSync(repo.folder, at('link'));
  // Git reports real paths, so both rows must be translated back to the way the project was
  // opened, and the request must be understood in that form.
  const projectPath = at('link/app');
  const { worktrees } = await inspectCleanGit(projectPath);
  expect(worktrees.map(({ path }) => path)).toEqual([projectPath, at('link/beside')]);
  const chosen = { projectPath, worktreePaths: [at('link/beside')], branchNames: ['beside'] };
  expect(await executeCleanGit(request(chosen))).toMatchObject({ removedWorktrees: 1, deletedBranches: 1 });
});

test('a worktree with submodules goes only when they hold nothing of their own', async () => {
  for (const name of ['deep', 'lib']) {
    await repo.git('init', at(name));
    await commitIn(name);
  }
  for (const [outer, inner] of [
    ['lib', 'deep'],
    ['app', 'lib'],
  ] as const) {
    await gitIn(outer, 'submodule', 'add', at(inner));
    // This setting hides changes in the submodule from git's status, so they have to be looked for
    // in the submodule itself.
    await gitIn(outer, 'config', '-f', '.gitmodules', `submodule.${inner}.ignore`, 'all');
    await gitIn(outer, 'commit', '-am', 'submodule');
  }
  const names = ['plain', 'edited', 'committed', 'shelved', 'gone'];
  for (const name of names) {
    await repo.git('worktree', 'add', at(name));
    await gitIn(name, 'submodule', 'update', '--init', '--recursive');
  }
  repo.write('../edited/lib/deep/deep.txt', 'changed');
  for (const clone of ['committed/lib/deep', 'shelved/lib', 'gone/lib/deep']) {
    await gitIn(clone, 'checkout', '-b', 'work');
    await commitIn(clone, 'own');
    // Back on the commit that the outer repository records, the checkout looks unchanged; the new
    // commit is on the branch "work" alone.
    await gitIn(clone, 'checkout', 'HEAD~1');
  }
  // This empties the folder "lib", but its clone stays in the worktree's git folder, with the
  // commit on "work".
  await gitIn('shelved', 'submodule', 'deinit', 'lib');
  rmSync(at('gone'), { recursive: true });
  const { worktrees } = await inspectCleanGit(repo.root);
  expect(worktrees.find(({ path }) => path === at('gone'))).toMatchObject({
    recommended: false,
    detail: expect.stringContaining('work that is nowhere else'),
  });
  const chosen = names.filter((name) => name !== 'gone').map(at);
  const { prunedWorktrees } = await executeCleanGit(
    request({ worktreePaths: chosen, pruneStaleWorktrees: true }),
  );
  expect(prunedWorktrees).toBe(false);
  // The clean-up removed only "plain"; "gone" was deleted by the test itself.
  expect(names.filter((name) => existsSync(at(name)))).toEqual(['edited', 'committed', 'shelved']);
});

test('no clone or submodule with work of its own goes with a merged worktree', async () => {
  await repo.git('init', at('lib'));
  await commitIn('lib');
  await gitIn('app', 'submodule', 'add', at('lib'));
  // Git's status passes over ignored folders, so the clones in them have to be found by searching.
  repo.write('.gitignore', '/sdk/\n/build/\n');
  await repo.commit('a submodule');
  const idle = ['plain', 'cloned'];
  const atWork = ['buried', 'committed', 'edited', 'submodule', 'tagged'];
  for (const name of [...idle, ...atWork]) await worktree(name);
  for (const name of ['cloned', ...atWork]) {
    await gitIn(name, 'submodule', 'update', '--init');
    await repo.git('clone', at('lib'), at(`${name}/sdk`));
  }
  repo.write('../edited/sdk/new', '');
  await repo.git('clone', at('lib'), at('buried/build/deep/sdk'));
  for (const clone of ['committed/sdk', 'tagged/sdk', 'buried/build/deep/sdk', 'submodule/lib']) {
    await gitIn(clone, 'checkout', '--detach');
    await commitIn(clone, 'own');
    // In "committed" the new commit hangs on a detached HEAD alone, in the others a tag holds it.
    // Either way it exists in no other clone.
    if (clone !== 'committed/sdk') await gitIn(clone, 'tag', 'v2');
  }
  // The project will point to a submodule commit that only this worktree's clone has, although the
  // worktree itself is merged.
  await gitIn('submodule', 'commit', '-am', 'the new submodule');
  for (const name of [...idle, ...atWork]) await repo.git('merge', name);

  const scan = await inspectCleanGit(repo.root);
  const dirty = scan.worktrees.filter(({ syncState }) => syncState === 'dirty');
  expect(dirty.map(({ path, dirtyCount }) => [basename(path), dirtyCount])).toEqual(
    atWork.map((name) => [name, 1]),
  );
  expect(await executeCleanGit(allRecommended(scan))).toMatchObject({ ok: true, removedWorktrees: 2 });
});

test('the trunk of a clone stays, whatever it is called; a squashed branch goes once its upstream has', async () => {
  // With this name, only its role as the base protects the trunk, not the list of usual names.
  await repo.git('branch', '-m', 'vendor-6.1');
  await worktree('topic');
  await commitIn('topic', 'more');
  await repo.git('clone', '.', at('clone'));
  await gitIn('clone', 'checkout', 'topic');
  await gitIn('clone', 'checkout', '-b', 'mine', 'vendor-6.1');
  await gitIn('clone', 'branch', 'develop');
  // A tag of the same name makes git's short name "heads/develop"; the branch must still be
  // recognised as lasting.
  await gitIn('clone', 'tag', 'develop');
  await repo.git('merge', '--squash', 'topic');
  await repo.commit('squashed');
  // "git branch -D" would refuse, as the worktree "topic" has the branch checked out.
  await repo.git('update-ref', '-d', 'refs/heads/topic');

  expect(await inspectCleanGit(at('clone'))).toMatchObject({
    fetchedRemote: true,
    mergedBranches: [
      { name: 'topic', detail: 'Squash/patch merged into origin/vendor-6.1 · remote origin/topic deleted' },
    ],
  });
  const result = await executeCleanGit(
    request({ projectPath: at('clone'), branchNames: ['vendor-6.1', 'topic', '-D'] }),
  );
  // The trunk is refused, "topic" goes, and "-D" is refused as a name instead of reaching git as
  // an option.
  expect(result.logs.map(({ ok }) => ok)).toEqual([false, true, false]);

  await gitIn('clone', 'remote', 'set-url', 'origin', at('nowhere'));
  expect(await inspectCleanGit(at('clone'))).toMatchObject({
    ok: true,
    fetchWarning: expect.stringMatching(/^Offline/),
  });
});

test('the folder around a bare repository and its worktrees is cleaned like a checkout', async () => {
  await mergedWorktree('topic');
  await repo.git('clone', '--mirror', '.', at('around/.bare'));
  repo.write('../around/.git', 'gitdir: ./.bare');
  // As newer versions of git do here by themselves.
  const withoutLog = ['-c', 'core.logAllRefUpdates=false'];
  // Detached, so that no worktree holds the branch main and it can be moved below.
  await gitIn('around', ...withoutLog, 'worktree', 'add', '--detach', 'main', 'main');
  await gitIn('around', 'worktree', 'add', '-b', 'fresh', 'fresh');
  await gitIn('around', 'worktree', 'add', 'topic', 'topic');
  await commitIn('around/topic', 'more');
  // Main now ends at the tip of "topic", which makes that branch merged.
  await gitIn('around', 'branch', '--force', 'main', 'topic');

  const scan = await inspectCleanGit(at('around'));
  expect(scan).toMatchObject({ ok: true, repoRoot: at('around') });
  const chosen = { ...allRecommended(scan), projectPath: at('around') };
  expect(chosen).toMatchObject({ worktreePaths: [at('around/topic')], branchNames: ['topic'] });
  expect(await executeCleanGit(chosen)).toMatchObject({ ok: true, removedWorktrees: 1, deletedBranches: 1 });
  // The remote, of which this is a mirror, has no such branch.
  expect(await gitIn('around', 'branch', '--list', 'fresh')).toContain('fresh');
});

test('debug files are deleted in the project, never behind a link', async () => {
  const clean = () => executeCleanGit(request({ cleanRuntimeFiles: true }));
  repo.write('.agents/runtime/app-run.log', '');
  expect(await clean()).toMatchObject({ ok: true, cleanedRuntimeFiles: 1 });
  repo.write('../elsewhere/package.json', '');
  // Making the link works only because the first clean-up removed the folder itself, not just the
  // log in it.
  symlinkSync(at('elsewhere'), at('app/.agents/runtime'));
  expect(await clean()).toMatchObject({ logs: [], updatedInspection: { runtimeDebugFiles: [] } });
  expect(existsSync(at('elsewhere/package.json'))).toBe(true);
});

test('a folder that is missing, in no repository or not the own one says so', async () => {
  expect((await inspectCleanGit(at('none'))).error).toMatch(/does not exist/);
  expect((await executeCleanGit(request({ projectPath: repo.folder }))).error).toMatch(/not inside a Git/);
  // Git's own tests use this variable to make a repository look like somebody else's. The reason
  // must reach the user in git's words.
  vi.stubEnv('GIT_TEST_ASSUME_DIFFERENT_OWNER', '1');
  expect((await inspectCleanGit(repo.root)).error).toMatch(/dubious ownership/);
});
