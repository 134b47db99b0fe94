/*
 * Tries the worktree code on real repositories in temporary folders: reading git's list,
 * labelling, scanning and caching, creating and refusing. The tests change something with git or
 * directly on the disk and compare the answer, in many cases also with what git itself reports
 * afterwards. `repo` and `root` are shared by the whole file and replaced by `openRepository`, so
 * tests that use them cannot run at the same time. Branches on a server are imitated by writing
 * refs under `refs/remotes`.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import {
  afterAll,
  afterEach,
  beforeAll,
  beforeEach,
  describe,
  expect,
  onTestFinished,
  test,
  vi,
} from 'vitest';
import { getWorktreeCreateOptions } from './createOptions';
import { checkNewWorktree, createWorktree } from './createWorktree';
import { makeFolderOutside, TestRepository } from './testRepository';
import { labelWorktrees } from './worktreeLabels';
import { parseWorktreePorcelain } from './worktreeList';
import { WorktreeOverviews } from './worktreeOverviews';

let repo: TestRepository;
let root: string;

const openRepository = async () => {
  repo = await TestRepository.create();
  root = repo.root;
};
const removeRepository = () => repo.remove();

test('the worktree list is read in both of its forms', () => {
  // The blank at the end of the path is deliberate, and so is `locked` without a reason: it has to
  // give `locked: true` with a null reason.
  const record = ['worktree /a b ', 'HEAD 1234', 'branch refs/heads/feat/x', 'locked', 'prunable gone'];
  // A record without a `worktree` field has no path and must be dropped.
  const orphan = ['HEAD 99', 'branch refs/heads/lost'];
  const expected = { head: '1234', branch: 'feat/x', locked: true, lockReason: null, prunableReason: 'gone' };
  // The empty string between the records puts two NULs in a row, which is what separates records
  // in this form.
  const exact = [...record, '', ...orphan, '', ''].join('\0');
  expect(parseWorktreePorcelain(exact)).toEqual([expect.objectContaining({ path: '/a b ', ...expected })]);
  // Here an empty line separates the records, and Windows line ends must not leak into the values.
  // The blank after the path is lost, as this form does not keep it.
  const lines = [...record, '', ...orphan, ''].join('\r\n');
  expect(parseWorktreePorcelain(lines)).toEqual([expect.objectContaining({ path: '/a b', ...expected })]);
});

test('labels tell worktrees apart and leave the main one its name', () => {
  // Labels are compared without regard to case, so `app` and `App` clash in the first round. The
  // first entry may not grow, so the second takes one more folder and becomes `wt/App`; `other`
  // was unique from the start.
  expect(labelWorktrees(['/a/app', '/b/wt/App', '/b/other'])).toEqual(['app', 'wt/App', 'other']);
});

describe('overview', () => {
  beforeEach(openRepository);
  afterEach(removeRepository);

  test('each worktree with its changes and its place for the project', async () => {
    repo.write('svc/main.c', 'int main;');
    // Added before `svc` is committed, so this checkout lacks the project's subfolder.
    await repo.git('worktree', 'add', '-b', 'old', '../wt/app');
    await repo.commit('service');
    await repo.git('worktree', 'add', '--detach', '../gone');
    // Deleted behind git's back, the worktree stays registered and has to show up as not on the
    // disk.
    rmSync(join(repo.folder, 'gone'), { recursive: true });
    // A rename is one entry followed by its old path. With the untracked `svc/new.c` that makes a
    // count of 2; taking the old path for an entry would make it 3.
    await repo.git('mv', 'readme', 'moved');
    repo.write('svc/new.c', '');
    // `utimesSync` takes seconds and the overview gives milliseconds, hence the three more zeros
    // below. The time lies far ahead, so no other changed file can be newer.
    utimesSync(join(root, 'svc/new.c'), 4_000_000_000, 4_000_000_000);

    const overview = await new WorktreeOverviews().getWorktreeOverview(join(root, 'svc'));

    expect(overview).toMatchObject({ ok: true, isGitRepo: true, projectFolderExists: true });
    expect(overview.worktrees).toMatchObject([
      {
        ...{ path: root, name: 'app', branch: 'main', isMain: true, hasProjectSubfolder: true },
        ...{ uncommittedCount: 2, lastFileChangeMs: 4_000_000_000_000, lastFileChangeSampled: false },
      },
      { name: 'gone', branch: null, detached: true, existsOnDisk: false, uncommittedCount: null },
      { name: 'wt/app', branch: 'old', existsOnDisk: true, hasProjectSubfolder: false, uncommittedCount: 0 },
    ]);
    // This worktree has a `.git` file, so the time is found only if the file is followed to the
    // folder it names.
    expect(overview.worktrees[2]?.lastGitActivityMs).toBeGreaterThan(0);
  });

  test('a program that the repository names to watch its files does not run', async () => {
    // Git would run this in a shell from the checkout, and `../ran` would then appear next to it.
    await repo.git('config', 'core.fsmonitor', 'touch ../ran; false');
    await new WorktreeOverviews().getWorktreeOverview(root);
    expect(existsSync(join(repo.folder, 'ran'))).toBe(false);
  });

  test('a project behind a link finds its worktrees where it looks for them', async () => {
    repo.write('svc/main.c', '');
    await repo.commit('service');
    const link = join(repo.folder, 'link');
    // Git reports resolved paths, while the project is opened through the link. Answers have to
    // name the worktrees through the link too, or they would not match the paths that the project
    // uses.
    symlinkSync(root, link);
    const projectPath = join(link, 'svc');

    const created = await createWorktree({ projectPath, branchName: 'x' });

    const folder = join(link, '.worktrees/x');
    expect(created).toMatchObject({ worktreePath: folder, sessionCwd: join(folder, 'svc') });
    const { worktrees } = await new WorktreeOverviews().getWorktreeOverview(projectPath);
    expect(worktrees).toMatchObject([
      { path: link, name: 'app', hasProjectSubfolder: true },
      { path: folder, name: 'x', hasProjectSubfolder: true },
    ]);
    const { repoRoot, currentBranch, branches } = await getWorktreeCreateOptions(projectPath);
    expect([repoRoot, currentBranch, branches[1]]).toEqual([
      link,
      'main',
      { name: 'x', checkedOutIn: folder },
    ]);
  });

  test('the main checkout is found where its git folder lies elsewhere, as that of a submodule does', async () => {
    // This moves the git folder out and leaves a `.git` file in its place; git may then list
    // `app.git` as the main worktree.
    await repo.git('init', '--separate-git-dir', '../app.git');
    const folder = join(root, '.worktrees/x');
    const create = { projectPath: root, branchName: 'x' };
    expect(await createWorktree(create)).toMatchObject({ ok: true, sessionCwd: folder });
    // Asked from the linked worktree, `--show-toplevel` would name that worktree and not the main
    // one. The main checkout is then read from this setting, which counts from the git folder:
    // `../app` from `app.git` is `root`.
    await repo.git('config', 'core.worktree', '../app');
    for (const place of [root, folder]) {
      const { worktrees } = await new WorktreeOverviews().getWorktreeOverview(place);
      expect(worktrees.map(({ path }) => path)).toEqual([root, folder]);
    }
  });

  test('a plain folder is no failure, a missing one is', async () => {
    const overviews = new WorktreeOverviews();
    // The folder holds a repository in `app` but lies in none itself.
    expect(await overviews.getWorktreeOverview(repo.folder)).toMatchObject({ ok: true, isGitRepo: false });
    const missing = await overviews.getWorktreeOverview(join(root, 'nothing'));
    expect(missing).toMatchObject({ ok: false, error: 'Project folder does not exist' });
    expect(missing).not.toHaveProperty('projectFolderExists');
  });

  test('views share a scan until it is forced or made invalid', async () => {
    const overviews = new WorktreeOverviews();
    // The first call registers its scan before it first waits, so the second finds it running.
    // Even forced, and with a slash at the end of the path, it joins that scan and gets the very
    // same object.
    const [first, meanwhile] = await Promise.all([
      overviews.getWorktreeOverview(root),
      overviews.getWorktreeOverview(`${root}/`, true),
    ]);
    expect(meanwhile).toBe(first);
    expect(await overviews.getWorktreeOverview(root)).toBe(first);
    const forced = await overviews.getWorktreeOverview(root, true);
    expect(forced).not.toBe(first);
    // The scan is registered as soon as the call is made, so the invalidation hits it halfway. Its
    // own caller still gets the result, but it is not stored, and the next call has to scan again.
    const running = overviews.getWorktreeOverview(root, true);
    overviews.invalidateWorktreeCache();
    expect(await overviews.getWorktreeOverview(root)).not.toBe(await running);
  });
});

test('a look that comes later starts no git until something else has changed the worktrees', async () => {
  await openRepository();
  // Only the date is faked: it stands still until the test moves it, while the timers that limit
  // git's runs stay real.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(async () => {
    vi.useRealTimers();
    removeRepository();
  });
  const overviews = new WorktreeOverviews();
  const seen = async (folder: string) => {
    // 20 seconds are more than the 15 for which an answer holds unasked and less than the 5
    // minutes for which unchanged marks extend it. So the marks decide whether there is a new
    // scan.
    vi.setSystemTime(Date.now() + 20_000);
    const overview = await overviews.getWorktreeOverview(folder);
    const isKept = (await overviews.getWorktreeOverview(folder)) === overview;
    vi.setSystemTime(Date.now() + 20_000);
    // An overview carries the time of its scan. A second scan would be dated 20 seconds later, so
    // equality here means that the first answer was kept.
    expect([isKept, await overviews.getWorktreeOverview(folder)]).toEqual([true, overview]);
    return overview.worktrees.map(
      ({ branch, shortHead, existsOnDisk }) => branch ?? [shortHead, existsOnDisk],
    );
  };
  const plain = makeFolderOutside(repo.folder);
  // A folder without a repository is kept as well: its marks say `none`, which agrees with what
  // git found.
  expect([await seen(root), await seen(plain)]).toEqual([['main'], []]);
  // Each command builds on the ones before it, and the names are those expected in `root`
  // afterwards. The last one concerns the plain folder, so nothing changes for `root`.
  const changes: [command: string[], branches: unknown[]][] = [
    [['checkout', '-b', 'a'], ['a']],
    [['branch', '-m', 'b'], ['b']],
    [
      ['worktree', 'add', '-b', 'c', '../c'],
      ['b', 'c'],
    ],
    [
      ['-C', '../c', 'checkout', '-b', 'd'],
      ['b', 'd'],
    ],
    [
      ['worktree', 'move', '../c', '../moved'],
      ['b', 'd'],
    ],
    [['worktree', 'remove', '../moved'], ['b']],
    [
      ['worktree', 'add', '../e'],
      ['b', 'e'],
    ],
    [
      ['init', '-b', 'new', plain],
      ['b', 'e'],
    ],
  ];
  for (const [command, branches] of changes) {
    await repo.git(...command);
    // The command is part of the comparison so that a failure shows which change went unnoticed.
    expect([command, await seen(root)]).toEqual([command, branches]);
  }
  // Nothing in the git folder changes by this. It is noticed because the marks also cover the
  // `.git` of each linked checkout, which is now gone.
  rmSync(join(repo.folder, 'e'), { recursive: true });
  vi.setSystemTime(Date.now() + 20_000);
  const { worktrees } = await overviews.getWorktreeOverview(root);
  expect(worktrees.map(({ existsOnDisk }) => existsOnDisk)).toEqual([true, false]);
  // The name and address set for the test repository do not apply in this other one, so the commit
  // brings its own.
  await repo.git(
    '-C',
    plain,
    '-c',
    'user.name=A',
    '-c',
    'user.email=a@example.com',
    'commit',
    '--allow-empty',
    '-m',
    'first',
  );
  expect(await seen(plain)).toEqual(['new']);
});

describe('creation', () => {
  beforeEach(openRepository);
  afterEach(removeRepository);

  test('a new branch in the default folder, which the main checkout ignores from then on', async () => {
    repo.write('svc/main.c', '');
    await repo.commit('service');
    const projectPath = join(root, 'svc');
    const folder = join(root, '.worktrees/feat-login');

    // The blanks around the name are cut off, and the slash becomes a dash in the folder's name
    // but stays in the branch.
    const result = await createWorktree({ projectPath, branchName: ' feat/login ' });

    expect(result).toEqual({
      ok: true,
      worktreePath: folder,
      sessionCwd: join(folder, 'svc'),
      branch: 'feat/login',
    });
    // The new folder lies inside the main checkout and would be listed as untracked if it were not
    // excluded.
    expect(await repo.git('status', '--porcelain')).toBe('');
    await createWorktree({ projectPath, branchName: 'b', baseRef: 'HEAD~1' });
    // The last rule ends with a line break, so the final piece is empty and the two before it are
    // the rules, one for each worktree.
    const rules = readFileSync(join(root, '.git/info/exclude'), 'utf8').split('\n').slice(-3);
    expect(rules).toEqual(['/.worktrees/feat-login/', '/.worktrees/b/', '']);
    expect(await getWorktreeCreateOptions(projectPath)).toMatchObject({
      ...{ hasCommits: true, repoRoot: root, currentBranch: 'main' },
      branches: [{ name: 'b' }, { name: 'feat/login', checkedOutIn: folder }, { name: 'main' }],
    });
  });

  test('a branch from before the project folder starts at the worktree root', async () => {
    repo.write('svc/main.c', '');
    await repo.commit('service');
    const worktreePath = join(repo.folder, 'old');
    // `HEAD~1` is from before `svc`, so the session cannot start in that subfolder. The relative
    // path counts from the repository's root, not from the project: from `svc` it would end up
    // inside the checkout.
    const request = { branchName: 'old', baseRef: 'HEAD~1', worktreePath: '../old' };
    const result = await createWorktree({ projectPath: join(root, 'svc'), ...request });
    expect(result).toMatchObject({ ok: true, worktreePath, sessionCwd: worktreePath });
  });

  test('a branch is meant where a tag has the same name', async () => {
    // The tag stays on the first commit while the branch moves on to `fix`. Git itself prefers the
    // tag for a bare `v1`, so the subject of the last commit in `x` tells which one was used.
    await repo.git('tag', 'v1');
    await repo.git('checkout', '-b', 'v1');
    repo.write('fix', '');
    await repo.commit('fix');
    await repo.git('checkout', 'main');
    const { branches } = await getWorktreeCreateOptions(root);
    expect(branches.map(({ name }) => name)).toEqual(['main', 'v1']);
    expect(await createWorktree({ projectPath: root, branchName: 'x', baseRef: 'v1' })).toMatchObject({
      ok: true,
    });
    expect(await repo.git('log', '-1', '--format=%s', 'x')).toBe('fix');
  });

  test('a repository without commits cannot have worktrees yet', async () => {
    const empty = join(repo.folder, 'empty');
    mkdirSync(empty);
    await repo.git('init', empty);
    const result = await createWorktree({ projectPath: empty, branchName: 'x' });
    expect(result).toMatchObject({ ok: false, error: expect.stringContaining('no commits yet') });
    const plain = await createWorktree({ projectPath: repo.folder, branchName: 'x' });
    expect(plain).toMatchObject({ ok: false, error: 'Selected project is not inside a Git repository.' });
  });

  test('a hook that fails after the checkout does not undo it', async () => {
    // The hook runs when the files are already there. Neither the file it changes nor its exit
    // status 2 may count as a failed creation.
    repo.write('.git/hooks/post-checkout', '#!/bin/sh\necho changed > readme\nexit 2');
    chmodSync(join(root, '.git/hooks/post-checkout'), 0o755);
    expect(await createWorktree({ projectPath: root, branchName: 'x' })).toMatchObject({ ok: true });
  });

  test('a hook may take minutes; what is cut off in the middle of it is taken away again', async () => {
    // The test and the hook signal each other by files outside the checkout: `started` says that
    // the hook runs, `go-on` lets it finish.
    const at = (name: string) => join(repo.folder, name);
    const wait = `until [ -e ${at('go-on')} ]; do sleep 0.1; done`;
    repo.write('.git/hooks/post-checkout', `#!/bin/sh\ntouch ${at('started')}\n${wait}\ntouch packages`);
    chmodSync(join(root, '.git/hooks/post-checkout'), 0o755);
    const createFor = async (branchName: string, minutes: number) => {
      vi.useFakeTimers({ toFake: ['setTimeout'] });
      const creating = createWorktree({ projectPath: root, branchName });
      // The clock may jump only once the hook is running, so that a limit strikes in the middle of
      // it.
      await vi.waitUntil(() => existsSync(at('started')), 20_000);
      vi.advanceTimersByTime(minutes * 60_000);
      vi.useRealTimers();
      // Wrapped in an object because an async function that returns a promise waits for it, and
      // `go-on` could then never be written in time.
      return { creating };
    };
    const long = await createFor('long', 10);
    repo.write('../go-on', '');
    expect(await long.creating).toMatchObject({ ok: true });
    // The hook writes this last, so the creation did wait for its end.
    expect(existsSync(join(root, '.worktrees/long/packages'))).toBe(true);

    // A leftover `go-on` would let the next hook finish at once, and a leftover `started` would
    // move the clock too early.
    for (const name of ['started', 'go-on']) rmSync(at(name));
    const endless = await createFor('endless', 60);
    expect(await endless.creating).toEqual({ ok: false, error: expect.stringContaining('Timeout') });
    // Both the registration and the branch must go, or the name would stay taken.
    expect(await repo.git('worktree', 'list')).not.toContain('endless');
    expect(await repo.git('branch', '--list', 'endless')).toBe('');
  });

  test('a branch on the server keeps its name, unless the new one begins with all of its work', async () => {
    // `commit-tree` makes a commit with the parent's files without touching the checkout or a
    // branch.
    const commit = async (parent: string) =>
      repo.git('commit-tree', `${parent}^{tree}`, '-p', parent, '-m', 'hers');
    await repo.git('update-ref', 'refs/remotes/origin/feat/search', await commit('HEAD'));
    await repo.git('update-ref', 'refs/remotes/origin/merged', 'HEAD');
    const create = (branchName: string, baseRef?: string) =>
      createWorktree({ projectPath: root, branchName, baseRef });
    const error = expect.stringMatching(/“feat\/search” with other commits.*“origin\/feat\/search”/);
    expect(await create('feat/search')).toEqual({ ok: false, error });
    // Started from the server's branch, the new one contains all of its commits. `merged` below
    // points to HEAD, so the default start contains them already.
    expect(await create('feat/search', 'origin/feat/search')).toMatchObject({ ok: true });
    expect(await create('merged')).toMatchObject({ ok: true });

    await repo.git('update-ref', 'refs/remotes/origin/gone', await commit('HEAD'));
    expect(await create('gone')).toMatchObject({ ok: false });
    // The remote is this repository itself, which has no branch `gone`. With a remote that can be
    // asked, the leftover ref no longer prevents the creation.
    await repo.git('remote', 'add', 'origin', root);
    expect(await create('gone')).toMatchObject({ ok: true });
  });

  test('a checkout that failed leaves nothing behind, and can simply be tried again', async () => {
    // Kept inside `.git`, the rule applies to checkouts without being committed. The command
    // `false` fails for each file, and `required` turns that into a failed checkout.
    repo.write('.git/info/attributes', '* filter=signed-out');
    await repo.git('config', 'filter.signed-out.smudge', 'false');
    await repo.git('config', 'filter.signed-out.required', 'true');
    const request = { projectPath: root, branchName: 'x', worktreePath: '../new/place' };
    expect(await createWorktree(request)).toMatchObject({
      ok: false,
      error: expect.stringContaining('signed-out'),
    });
    // `new` was made for the sake of `new/place`, so it has to go as well.
    expect(existsSync(join(repo.folder, 'new'))).toBe(false);
    await repo.git('config', 'filter.signed-out.smudge', 'cat');
    expect(await createWorktree(request)).toMatchObject({ ok: true });
  });

  test('two windows that ask for the same branch at once get one worktree, and it is whole', async () => {
    repo.write('.git/info/attributes', '* filter=slow');
    // Half a second for each file keeps the first checkout busy while the second request arrives.
    await repo.git('config', 'filter.slow.smudge', 'sleep 0.5; cat');
    const create = () => createWorktree({ projectPath: root, branchName: 'x' });
    const results = await Promise.all([create(), create()]);
    // Either request may win, so the results are sorted, with false before true.
    expect(results.map(({ ok }) => ok).sort()).toEqual([false, true]);
    // The one that lost must not clean up files of the one that won.
    expect(readFileSync(join(root, '.worktrees/x/readme'), 'utf8')).toBe('first');
  });
});

describe('refusal', () => {
  // One repository serves all the cases, since a refusal writes nothing; the last checks of each
  // case make sure of that.
  beforeAll(async () => {
    await openRepository();
    await repo.git('branch', 'free');
    symlinkSync(root, join(repo.folder, 'link'));
  });
  afterAll(removeRepository);

  // `free/x` is refused because git cannot hold a branch `free` and another one below that name.
  // The expected texts are read as regular expressions, so the `|` in the last case allows either
  // message.
  test.each([
    [{ branchName: ' ' }, 'Enter a branch name.'],
    [{ branchName: 'HEAD' }, 'Invalid git branch name.'],
    [{ branchName: '--force' }, 'Invalid git branch name.'],
    [{ branchName: 'free' }, 'Branch "free" already exists.'],
    [{ branchName: 'free/x' }, 'Branch "free" already exists.'],
    [{ branchName: 'none', useExistingBranch: true }, 'Branch "none" was not found.'],
    [{ branchName: 'main', useExistingBranch: true }, 'Branch "main" is already checked out at '],
    [{ branchName: 'x', worktreePath: '.' }, 'Target folder already exists: '],
    [{ branchName: 'x', worktreePath: '../link' }, 'Target folder already exists: '],
    [{ branchName: 'x', baseRef: '--all' }, 'Failed to create worktree'],
    [{ branchName: 'x', baseRef: 'nowhere' }, 'does not know the base ref “nowhere”'],
    [{ branchName: 'x', baseRef: 'main@{u}' }, 'no upstream|does not know the base ref'],
  ])('refuses %o before anything is written', async (request, error) => {
    const refusal = { ok: false, error: expect.stringMatching(error) };
    // The check made beforehand and the creation itself have to refuse with the same answer.
    expect(await checkNewWorktree({ projectPath: root, ...request })).toEqual(refusal);
    expect(await createWorktree({ projectPath: root, ...request })).toEqual(refusal);
    // The output is trimmed, so without a line break it is one line: the main worktree alone.
    expect(await repo.git('worktree', 'list')).not.toContain('\n');
    expect(await repo.git('branch', '--list', 'x')).toBe('');
  });
});
